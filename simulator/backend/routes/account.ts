/*
 * Serves the operator's account: profile, password and a welcome reward that can be claimed once.
 * The handlers work directly on world.account, and those behind signedIn run through that wrapper
 * first. Changes to the profile and the reward answer with the freshly read state, so a client
 * needs no second request.
 */
import { randomBytes, scryptSync, timingSafeEqual } from 'node:crypto'
import { ledgerPrice } from '../account/cloud-gpus'
import { answerJson } from '../http/answers'
import type { Call, Route } from '../http/operation'
import { oneOf, optionalText } from '../http/request-body'
import { BackendError, invalidRequest } from '../world/backend-error'
import type { World } from '../world/world'
import { signedIn } from './cloud'

export const accountRoutes: Route[] = [
  ['GET', '/api/account', signedIn(getAccount)],
  ['PATCH', '/api/account/profile', signedIn(updateProfile)],
  ['POST', '/api/account/password', signedIn(changePassword)],
  ['GET', '/api/account/welcome-benefit', signedIn(({ world }) => welcomeBenefit(world))],
  ['POST', '/api/account/welcome-benefit/claim', signedIn(claimWelcomeBenefit)],
  // Asked by the page directly, and answered without an envelope: the region service is no part of the backend.
  ['GET', '/timezone', ({ world }) => answerJson({ country: world.account.country })],
]

const WELCOME_CREDITS = 500
/**
 * Other fields in the body are ignored, so the email or the credits cannot be changed through the
 * profile.
 */
const EDITABLE = ['username', 'occupation', 'workplace', 'region', 'locality', 'website'] as const

function getAccount({ world }: Call) {
  // Names what must not appear in the profile; everything else in the account is sent. A new
  // private field has to be listed here as well, or it goes out with the reply.
  const {
    credits_remaining,
    credits_used,
    total_hours,
    welcome_claimed_at,
    password_hash: _,
    ...profile
  } = world.account
  return {
    profile: { ...profile, account: profile.email, phone: '' },
    capabilities: { password: true, creditTopup: true, paymentMethods: true, invoiceProfile: true },
    billing_provider: 'billing_bff',
    payment_methods: world.billing.payment_methods,
    payment_options: [
      { id: 'wxpay', available: true, currency: 'CNY' },
      { id: 'braintree', available: true, currency: 'USD' },
    ],
    credits_remaining,
    credits_used,
    total_hours,
  }
}

function updateProfile(call: Call) {
  const { account } = call.world
  // A field for which optionalText gives null or undefined keeps its present value.
  for (const field of EDITABLE) account[field] = optionalText(call.body, field) ?? account[field]
  return getAccount(call)
}

/** Until the operator has chosen a password, any text counts as the current one. */
function changePassword({ world: { account }, body }: Call) {
  const current = String(body.old_password ?? '')
  const next = String(body.new_password ?? '')
  if (!current || next.length < 6) throw invalidRequest('Both passwords are needed, the new one with 6 characters.')
  // Without a stored password the split yields an empty salt and no hash, so the comparison below
  // is skipped.
  const [salt, hash] = (account.password_hash ?? '').split(':')
  // timingSafeEqual throws on buffers of different length. Both sides have 32 bytes as long as
  // passwordHash keeps its length, so changing that would break stored passwords.
  if (salt && hash && !timingSafeEqual(passwordHash(current, salt), Buffer.from(hash, 'hex'))) {
    throw new BackendError('account.password.wrong', 'The current password is not correct.')
  }
  const newSalt = randomBytes(16).toString('hex')
  // Stored as salt and hash in hex, joined by a colon, which hex never contains. The salt is
  // hashed as its hex text, here and in the check.
  account.password_hash = `${newSalt}:${passwordHash(next, newSalt).toString('hex')}`
  return {}
}

const passwordHash = (password: string, salt: string) => scryptSync(password, salt, 32)

function welcomeBenefit({ account }: World) {
  const claimed = account.welcome_claimed_at !== null
  return {
    availability: 'available',
    authenticated: true,
    account: account.email,
    claimed,
    can_claim: !claimed,
    eligible: !claimed,
    credits: WELCOME_CREDITS,
    claimed_at: account.welcome_claimed_at,
  }
}

function claimWelcomeBenefit({ world, body, now }: Call) {
  // Refuses other currencies; the choice does not affect the amount.
  oneOf(body, 'currency', ['CNY', 'USD'])
  // The claim time doubles as the mark that the reward is spent, so it is checked before any
  // credits are added.
  if (world.account.welcome_claimed_at) {
    throw new BackendError('account.billing.benefit_already_claimed', 'This account has already claimed its reward.')
  }
  world.account.welcome_claimed_at = new Date(now).toISOString()
  // The balance grows by what ledgerPrice makes of the amount, while the reply shows the plain
  // 500.
  world.account.credits_remaining += ledgerPrice(WELCOME_CREDITS)
  return welcomeBenefit(world)
}
