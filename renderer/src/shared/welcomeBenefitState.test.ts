/*
 * Follows a raw benefit report through its normalised state to what the screen may offer. The
 * table covers single reports; the last test covers a local claim meeting a later report.
 */
import { expect, test } from 'vitest'
import {
  claimedWelcomeBenefitFromSuccess,
  isWelcomeBenefitClaimable,
  isWelcomeBenefitClaimed,
  isWelcomeBenefitEntryVisible,
  preferSuccessfulWelcomeClaim,
  providerUnavailableWelcomeBenefitState,
  welcomeBenefitState,
} from './welcomeBenefitState'

/**
 * Padded name and textual credits are deliberate: they must come out as "ada" and 500.
 */
const offer = { availability: 'available', authenticated: true, account: ' ada ', can_claim: true, credits: '500' }

// Each row changes one aspect of the offer. With can_claim false the account counts as claimed
// even though eligible is true. Only the exact word "unavailable" keeps the entry visible without
// an offer; "soon" hides it.
test.each([
  ['an offer', offer, 'claimable', true],
  ['an offer that may not be claimed', { ...offer, can_claim: false, eligible: true }, 'claimed', false],
  ['an offer without valid credits', { ...offer, credits: 12.5 }, 'neither', false],
  ['an offer with blank credits', { ...offer, credits: ' ' }, 'neither', false],
  ['an offer to nobody', { ...offer, account: ' ' }, 'neither', false],
  ['a service that is down', { ...offer, availability: 'unavailable' }, 'neither', true],
  ['a word that nobody knows', { ...offer, availability: 'soon' }, 'neither', false],
  ['no record', null, 'neither', false],
])('%s', (_, report, standing, entryVisible) => {
  const state = welcomeBenefitState(report)
  const actual = isWelcomeBenefitClaimable(state) ? 'claimable' : isWelcomeBenefitClaimed(state) ? 'claimed' : 'neither'
  expect([actual, isWelcomeBenefitEntryVisible(state)]).toEqual([standing, entryVisible])
})

test('a claim that succeeded outlives a report that lags, but not one that knows better', () => {
  const offered = welcomeBenefitState(offer)
  const claimed = claimedWelcomeBenefitFromSuccess(offered)
  expect(claimed).toMatchObject({ claimed: true, eligible: false, account: 'ada', credits: 500 })
  // The report still says claimable, so the confirmed claim wins, as the same object.
  expect(preferSuccessfulWelcomeClaim(claimed, offered)).toBe(claimed)
  const unavailable = providerUnavailableWelcomeBenefitState(offered)
  // An unavailable provider is not a claimable offer, so the newer state replaces the claim.
  expect(preferSuccessfulWelcomeClaim(claimed, unavailable)).toBe(unavailable)
})
