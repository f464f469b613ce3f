import { type ErrorNoticeData, isRecord, stringValue } from './api'

/** The one-time grant of credits to a new cloud account. */
export interface WelcomeBenefitState {
  availability: 'available' | 'unavailable'
  /** The billing provider behind the benefit does not answer for this signed-in account. */
  providerUnavailable: boolean
  authenticated: boolean
  account: string
  eligible: boolean
  /** Also true when the account may no longer claim. */
  claimed: boolean
  /** Null when missing or invalid; then the benefit is neither claimable nor claimed. */
  credits: number | null
  claimedAt: string | null
}

type MaybeState = WelcomeBenefitState | null | undefined
/** What must be known to name the account that a benefit belongs to. */
type SignedIn = Pick<WelcomeBenefitState, 'authenticated' | 'account'>

export function welcomeBenefitState(report: unknown): WelcomeBenefitState {
  const fields = isRecord(report) ? report : {}
  const authenticated = fields.authenticated === true
  const account = stringValue(fields.account)
  // The permission is the truth about the entitlement, whatever `eligible` says.
  const mayClaim = fields.can_claim ?? fields.canClaim
  const claimed = fields.claimed === true || mayClaim === false
  return {
    availability: fields.availability === 'available' ? 'available' : 'unavailable',
    providerUnavailable: fields.availability === 'unavailable' && authenticated && account !== '',
    authenticated,
    account,
    eligible: !claimed && (fields.eligible === true || mayClaim === true),
    claimed,
    credits: wholeCredits(fields.credits),
    claimedAt: stringValue(fields.claimedAt ?? fields.claimed_at) || null,
  }
}

export function isWelcomeBenefitClaimable(state: MaybeState): boolean {
  return isOffered(state) && state.eligible && !state.claimed
}

export function isWelcomeBenefitClaimed(state: MaybeState): boolean {
  return isOffered(state) && state.claimed && !state.eligible
}

export function isWelcomeBenefitEntryVisible(state: MaybeState): boolean {
  return isSignedIn(state) && (isWelcomeBenefitClaimable(state) || state.providerUnavailable)
}

export function isWelcomeBenefitProviderUnavailableError(notice: ErrorNoticeData): boolean {
  return notice.code === 1201 || notice.errorName === 'account.billing.unavailable'
}

export function isWelcomeBenefitAlreadyClaimedError(notice: ErrorNoticeData): boolean {
  return notice.code === 1219 || notice.errorName === 'account.billing.benefit_already_claimed'
}

export function providerUnavailableWelcomeBenefitState(state: SignedIn | null | undefined): WelcomeBenefitState | null {
  if (!isSignedIn(state)) return null
  return {
    availability: 'unavailable',
    providerUnavailable: true,
    authenticated: true,
    account: state.account.trim(),
    eligible: false,
    claimed: false,
    credits: null,
    claimedAt: null,
  }
}

/** What a successful claim leaves behind, even when the report still lags. */
export function claimedWelcomeBenefitFromSuccess(state: MaybeState): WelcomeBenefitState | null {
  if (!isSignedIn(state) || wholeCredits(state.credits) === null) return null
  return {
    availability: 'available',
    providerUnavailable: false,
    authenticated: true,
    account: state.account.trim(),
    eligible: false,
    claimed: true,
    credits: state.credits,
    claimedAt: state.claimedAt,
  }
}

/** Keeps a claim that was confirmed here against a report from before it. */
export function preferSuccessfulWelcomeClaim<Fetched extends MaybeState>(
  claimed: MaybeState,
  fetched: Fetched,
): WelcomeBenefitState | Fetched {
  return claimed && isWelcomeBenefitClaimed(claimed) && isWelcomeBenefitClaimable(fetched) ? claimed : fetched
}

function isSignedIn<State extends SignedIn>(state: State | null | undefined): state is State {
  return Boolean(state?.authenticated && state.account.trim())
}

function isOffered(state: MaybeState): state is WelcomeBenefitState {
  return isSignedIn(state) && state.availability === 'available' && wholeCredits(state.credits) !== null
}

function wholeCredits(value: unknown): number | null {
  const credits = typeof value === 'string' && value.trim() ? Number(value) : value
  return Number.isSafeInteger(credits) && (credits as number) >= 0 ? (credits as number) : null
}
