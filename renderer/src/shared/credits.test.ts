/*
 * Checks the rounding of ledger credits for display and the choice between a wallet's stated
 * balance and the sum of its parts.
 */
import { expect, test } from 'vitest'
import { billingWalletCredits, creditsText } from './credits'

test.each([
  [68493, '100'],
  [68493 * 0.015, '2'],
  [68493 * -0.015, '-2'],
  [-100, '0'],
  [68493 * 100, '10,000'],
])('%s ledger credits are shown as %s', (credits, shown) => expect(creditsText(credits)).toBe(shown))

// A blank balance falls through to the parts: 100 + 50 gives 150, and "x" is dropped.
test.each([
  [{ creditsRemaining: -500 }, -500],
  [{ creditsRemaining: 10, credits_remaining: 20 }, 10],
  [{ credits: [{ live: 1_000_000.4 }, { balance: 356_161 }] }, 1_356_161.4],
  [{ credits_remaining: '', credits: [{ live: 100 }, { balance: '50' }, 'x'] }, 150],
  [{ credits: [] }, null],
  [null, null],
])('the wallet %j holds %s', (wallet, credits) => expect(billingWalletCredits(wallet)).toBe(credits))
