/*
 * Runs the cloud account provider in a real browser, together with its dialogs and toasts, against
 * a backend fixture. Answers are looked up by method and path, and tests swap them midway to play
 * a session that ends, a lost reply or another program's sign-in. The observer prints the session
 * and hands the context to the tests, which call it directly and then wait for the text to change.
 * Replies held back with `later` put answers in an awkward order, and most of the rules checked
 * here are about such late answers.
 */
import { StrictMode } from 'react'
import { beforeEach, describe, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { connectBackend, later, nobodyThere, refusal } from '../../pages/backend.fixture'
import { api } from '../../shared/api'
import { useActiveTaskNavigationGuard } from '../../shared/arms/activeTaskNavigation'
import { setLanguage } from '../../shared/i18n'
import { ToastPortal } from '../../shared/kit/ToastPortal'
import { AccountDialogs } from '../AccountDialogs'
import { BackendStartupProvider } from './BackendStartupContext'
import { CloudAccountProvider, useCloudAccount } from './CloudAccountContext'

/**
 * Also the prefix of the request that has the cloud validate the session; that one has its own
 * key, with the query added.
 */
const SESSION = 'GET /api/cloud/auth/me'
const LOGOUT = 'POST /api/cloud/auth/logout'
const BENEFIT = 'GET /api/account/welcome-benefit'
const CLAIM = 'POST /api/account/welcome-benefit/claim'
const ANN = { authenticated: true, user: { id: 'u1', email: 'ann@b.example' } }
const NOBODY = { authenticated: false, user: null }
const OFFER = { availability: 'available', authenticated: true, account: 'ann', can_claim: true, credits: 500 }

let backend: ReturnType<typeof connectBackend>
/**
 * Replaced on each render of the observer, so read it after waiting for the state a test needs; a
 * copy kept earlier would be out of date.
 */
let cloud: ReturnType<typeof useCloudAccount>

function Observer() {
  cloud = useCloudAccount()
  return (
    <output>
      {cloud.account || 'nobody'}, {cloud.sessionStatus}
    </output>
  )
}

/** Stands in for a screen whose task holds the arms. */
function Recording({ active }: { active: boolean }) {
  useActiveTaskNavigationGuard({ active, reason: 'recording', stop: async () => true })
  return null
}

/**
 * The tree keeps its shape whatever `recording` is, so a rerender updates the mounted provider
 * instead of starting a new one. StrictMode runs effects twice in development, which the tests
 * that count requests have to withstand.
 */
const workbench = (recording = false) => (
  <StrictMode>
    <BackendStartupProvider>
      <CloudAccountProvider>
        <Observer />
        <Recording active={recording} />
        <AccountDialogs />
        <ToastPortal />
      </CloudAccountProvider>
    </BackendStartupProvider>
  </StrictMode>
)

async function open(session: object) {
  // Must be set before rendering, since the provider reads the session as soon as it is mounted.
  backend.answers[SESSION] = session
  return render(workbench())
}

const state = (text: string) => expect.element(page.getByText(text, { exact: true })).toBeVisible()
const button = (name: string) => page.getByRole('button', { name, exact: true })

/**
 * Makes a round trip of its own, then lets a frame and a timer pass, so that replies given before
 * have had their chance to reach the screen. Without this, a check that nothing changed could pass
 * too early.
 */
async function earlierAnswersDrawn() {
  await api.getPreferences()
  await new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn)))
}

beforeEach(() => {
  setLanguage('en')
  // A fresh backend for each test, so neither answers nor the list of requests carry over. The
  // preferences are there for `earlierAnswersDrawn`.
  backend = connectBackend({ 'GET /api/preferences': {} })
})

describe('the session', () => {
  test('that the backend keeps shows at once, and the cloud is asked once whether it holds', async () => {
    const slow = later()
    backend.answers[`${SESSION}?validate_remote=true`] = slow.answer
    await open(ANN)
    // The cloud's answer is still held back here, so this account can only come from the first,
    // local read.
    await state('ann@b.example, ready')
    slow.give(NOBODY)
    await state('nobody, ready')
    // The exact list also shows that neither the double mount nor the cloud's "nobody" leads to
    // another read.
    expect(backend.requests.filter((request) => request.startsWith(SESSION))).toEqual([
      SESSION,
      `${SESSION}?validate_remote=true`,
    ])
  })

  test('that the backend keeps counts while the cloud cannot confirm it', async () => {
    backend.answers[`${SESSION}?validate_remote=true`] = refusal(1041)
    await open(ANN)
    await state('ann@b.example, ready')
  })

  test('that could not be read is read again soon', async () => {
    await open(refusal(1041))
    await state('nobody, error')
    backend.answers[SESSION] = ANN
    // Nothing in the test prompts the second read; the longer timeout leaves room for the
    // provider's own retry.
    await expect.element(page.getByText('ann@b.example, ready'), { timeout: 8000 }).toBeVisible()
  })

  test('ends with the sign-out, also when the cloud can no longer be asked', async () => {
    await open(ANN)
    await state('ann@b.example, ready')
    cloud.openLogout()
    backend.answers[LOGOUT] = {}
    // Leaves the read after the sign-out without an answer: the status becomes an error, but the
    // account must be gone all the same.
    backend.answers[SESSION] = undefined
    await button('Log out').click()
    await state('Logged out')
    await state('nobody, error')
    await expect.element(button('Log out')).not.toBeInTheDocument()
    expect(cloud.accountRevision).toBe(1)
  })

  test('ends with a sign-out whose answer was lost', async () => {
    await open(ANN)
    await state('ann@b.example, ready')
    cloud.openLogout()
    // Runs when the request arrives: the backend ends the session, and then the reply is lost.
    // Only reading the session again can tell that the sign-out worked.
    backend.answers[LOGOUT] = () => {
      backend.answers[SESSION] = NOBODY
      return nobodyThere()
    }
    await button('Log out').click()
    await state('Logged out')
    await state('nobody, ready')
  })

  test('goes on when the sign-out is refused', async () => {
    await open(ANN)
    await state('ann@b.example, ready')
    cloud.openLogout()
    backend.answers[LOGOUT] = refusal(1041)
    await button('Log out').click()
    await expect.element(page.getByRole('alert')).toBeVisible()
    // The dialog stays open with its button usable again, so the operator can retry.
    await expect.element(button('Log out')).toBeEnabled()
    await state('ann@b.example, ready')
  })

  test('that the backend calls gone ends once, however many requests say so', async () => {
    await open(ANN)
    await state('ann@b.example, ready')
    cloud.openLogout()
    backend.answers['GET /api/account'] = refusal(3101, 'cloud.auth.required')
    backend.answers['GET /api/account/billing/wallet'] = refusal(3101, 'cloud.auth.required')
    // Both calls reject, hence `allSettled`. Two refusals must still make one end of session, with
    // the revision raised no further than 1 and the open sign-out dialog closed.
    await Promise.allSettled([api.getAccount(), api.getBillingWallet()])
    await state('nobody, ready')
    await expect.element(button('Log out')).not.toBeInTheDocument()
    expect(cloud.accountRevision).toBe(1)
    await state('Sign in to the cloud account first.')
  })

  test('is not brought back by an answer from before the sign-out', async () => {
    await open(ANN)
    await state('ann@b.example, ready')
    const slow = later()
    backend.answers[SESSION] = slow.answer
    const oldRead = cloud.refreshAfterAuth('login')
    // Waits until the old read is under way; otherwise it might pick up the answer that is set for
    // the sign-out below.
    await expect.poll(() => backend.requests.at(-1)).toBe(SESSION)
    backend.answers[LOGOUT] = {}
    backend.answers[SESSION] = NOBODY
    await cloud.logout()
    await state('nobody, ready')
    slow.give(ANN)
    // The late reply names Ann, but the sign-out has overtaken it, so the read reports no sign-in.
    expect(await oldRead).toBe(false)
    await state('nobody, ready')
  })

  test('is found when the operator comes back from the browser, and no late refusal of the last one ends it', async () => {
    await open(ANN)
    await state('ann@b.example, ready')
    const slow = later()
    backend.answers['GET /api/account/billing/orders'] = slow.answer
    // Sent during the first session and refused only during the second, which it must not end.
    const lateRead = api.getBillingOrders()
    backend.answers['GET /api/account'] = refusal(3101, 'cloud.auth.required')
    await expect(api.getAccount()).rejects.toThrow()
    await state('nobody, ready')
    // The backend still answers with Ann's session, so the read that the returning focus sets off
    // finds her again.
    window.dispatchEvent(new Event('focus'))
    await state('ann@b.example, ready')
    // `refusal` makes an answer function; it is called here because `give` takes the reply itself.
    slow.give(refusal(3101, 'cloud.auth.required')())
    await expect(lateRead).rejects.toThrow()
    await earlierAnswersDrawn()
    await state('ann@b.example, ready')
  })

  test('of another account, which another program has signed in, is taken over when the operator comes back', async () => {
    await open(ANN)
    await state('ann@b.example, ready')
    // This reply never comes. If the call after the change of account were to join the pending
    // one, it would hang instead of bringing Bob's profile.
    backend.answers['GET /api/account'] = later().answer
    void api.getAccount()
    backend.answers[SESSION] = { authenticated: true, user: { id: 'bob', email: 'bob@b.example' } }
    window.dispatchEvent(new Event('focus'))
    await state('bob@b.example, ready')
    expect(cloud.accountRevision).toBe(1)
    backend.answers['GET /api/account'] = { profile: { username: 'Bob' } }
    expect(await api.getAccount(), 'not what was asked for the former one').toEqual({ profile: { username: 'Bob' } })
  })

  test('is not ended by an answer from before the sign-in', async () => {
    const slow = later()
    backend.answers[`${SESSION}?validate_remote=true`] = slow.answer
    await open(NOBODY)
    // The validation has to be on its way before the sign-in, so that its "nobody" is out of date
    // when it arrives.
    await expect.poll(() => backend.requests).toContain(`${SESSION}?validate_remote=true`)
    backend.answers[SESSION] = ANN
    expect(await cloud.refreshAfterAuth('login')).toBe(true)
    expect(backend.trackAnalyticsEvent).toHaveBeenCalledExactlyOnceWith(
      'login_success',
      expect.objectContaining({ login_method: 'login' }),
    )
    slow.give(NOBODY)
    await earlierAnswersDrawn()
    await state('ann@b.example, ready')
  })
})

describe('the welcome benefit', () => {
  // Looked up anew at each use, and by the title of a claimable offer; the dialog for an
  // unavailable provider has another title and would not match.
  const dialog = page.getByRole('dialog', { name: 'Welcome! Claim your new-user reward.' })

  test('is claimed once, and a report that still lags does not offer it again', async () => {
    backend.answers[BENEFIT] = OFFER
    // Even the reply to the claim still says that it can be claimed, as does the report read
    // afterwards. The provider has to remember the claim against both.
    backend.answers[CLAIM] = { ...OFFER }
    await open(ANN)
    await button('Claim now').click()
    await state('500 credits have been added to your account.')
    await expect.element(dialog).not.toBeInTheDocument()
    await expect.poll(() => backend.requests.filter((request) => request === BENEFIT).length).toBe(2)
    expect(cloud.welcomeBenefit?.claimed).toBe(true)
  })

  test('is known to be claimed although the answer was lost', async () => {
    backend.answers[BENEFIT] = OFFER
    // The claim takes effect before its reply is lost, so the next report is what proves it, and
    // the success message still appears.
    backend.answers[CLAIM] = () => {
      backend.answers[BENEFIT] = { ...OFFER, claimed: true, can_claim: false }
      return nobodyThere()
    }
    await open(ANN)
    await button('Claim now').click()
    await state('500 credits have been added to your account.')
  })

  // The first code closes the dialog and counts as claimed; the second keeps it open with the
  // error and leaves the offer unclaimed. Neither may announce added credits.
  test.each([
    { code: 1219, told: null },
    { code: 1201, told: 'The billing service is temporarily unavailable. Try again later.' },
  ])('claimed with the answer $code tells $told', async ({ code, told }) => {
    backend.answers[BENEFIT] = OFFER
    backend.answers[CLAIM] = refusal(code)
    await open(ANN)
    await button('Claim now').click()
    if (told) await expect.element(dialog.getByRole('alert')).toHaveTextContent(told)
    else await expect.element(dialog).not.toBeInTheDocument()
    expect(cloud.welcomeBenefit?.claimed).toBe(told === null)
    await expect.element(page.getByText('credits have been added')).not.toBeInTheDocument()
  })

  test('whose claim was met is claimed, although the answer was lost', async () => {
    backend.answers[BENEFIT] = OFFER
    backend.answers[CLAIM] = () => {
      backend.answers[BENEFIT] = { ...OFFER, can_claim: false, claimed: true }
      return nobodyThere()
    }
    await open(ANN)
    await button('Claim now').click()
    await expect.element(dialog).not.toBeInTheDocument()
    expect(cloud.welcomeBenefit?.claimed).toBe(true)
  })

  test('does not offer itself over a running task, but afterwards', async () => {
    backend.answers[BENEFIT] = OFFER
    backend.answers[SESSION] = ANN
    const screen = await render(workbench(true))
    // Waits for the offer to arrive first; without that, the missing dialog would prove nothing.
    await expect.poll(() => cloud.welcomeBenefit).not.toBeNull()
    await expect.element(dialog).not.toBeInTheDocument()
    await screen.rerender(workbench(false))
    await expect.element(dialog).toBeVisible()
    await button('Later').click()
    await expect.element(dialog).not.toBeInTheDocument()
  })

  test('waits until no field is in use, and is not claimed by the next key', async () => {
    backend.answers[BENEFIT] = OFFER
    // Stands outside the rendered tree, as the check concerns whatever field in the document has
    // the focus.
    const field = document.body.appendChild(document.createElement('input'))
    field.focus()
    await open(ANN)
    await expect.poll(() => cloud.welcomeBenefit).not.toBeNull()
    // Gives the dialog time to open wrongly before its absence is checked.
    await new Promise((resolve) => setTimeout(resolve, 1200))
    await expect.element(dialog).not.toBeInTheDocument()
    field.remove()
    await expect.element(dialog).toBeVisible()
    // Space and Enter straight after the dialog appears, as from someone still typing, must not
    // press the claim button.
    await userEvent.keyboard(' {Enter}')
    expect(backend.requests).not.toContain(CLAIM)
    await button('Later').click()
  })

  test('that cannot be had now opens only on request', async () => {
    backend.answers[BENEFIT] = refusal(1201)
    await open(ANN)
    await expect.poll(() => cloud.welcomeBenefit?.providerUnavailable).toBe(true)
    // Looks for a dialog of any name, since this one would not bear the title used above.
    await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
    cloud.openWelcomeReminder()
    await expect.element(button('Claim now')).toBeDisabled()
  })

  test('of one account is not given to the next', async () => {
    const slow = later()
    backend.answers[BENEFIT] = OFFER
    backend.answers[CLAIM] = slow.answer
    backend.answers[LOGOUT] = {}
    await open(ANN)
    await button('Claim now').click()
    backend.answers[SESSION] = NOBODY
    await cloud.logout()
    await state('nobody, ready')
    // The claim succeeds only after its account has signed out: no message, no benefit and no busy
    // mark may be left for whoever comes next.
    slow.give({ ...OFFER, can_claim: false })
    await earlierAnswersDrawn()
    await expect.element(page.getByText('500 credits have been added')).not.toBeInTheDocument()
    expect(cloud.welcomeBenefit).toBeNull()
    expect(cloud.welcomeBusy).toBe(false)
  })
})
