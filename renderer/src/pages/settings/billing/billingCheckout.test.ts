/*
 * Pins down the rules by which a checkout is followed: how an answer becomes one status, how an
 * order is read from it, which expiry is accepted, when the next question is asked and which
 * agreement page is chosen. The table tests pass in plain values and compare the result. The two
 * polling tests share a helper that holds a visibility flag, and they move the fake clock by hand,
 * so their counts rest on the exact delays of the poller.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { validateBillingCheckoutExpiry } from './billingCheckoutExpiry'
import {
  type BillingCheckoutPollResult,
  projectBillingCheckoutUiStatus,
  startBillingCheckoutStatusPoll,
} from './billingCheckoutPoll'
import { membershipAgreementUrl } from './membershipAgreementUrl'
import { pendingCheckoutFromPayload } from './pendingCheckout'

// The clock stands at local midnight on 1 February 2025, which puts 2025-01-31T23:59 one minute in
// the past for the expiry table below.
beforeEach(() => void vi.useFakeTimers({ now: new Date(2025, 1, 1) }))
afterEach(() => void vi.useRealTimers())

// Fields at the top of the answer cover those of a nested order, even with null: the null
// billing_status hides the nested "paid", so the plain status decides and gives payment_failed.
// "completed" fulfils an order only as a plain status, not as a billing status.
test.each([
  [{ billing_status: 'granted' }, 'fulfilled'],
  [{ status: 'completed' }, 'fulfilled'],
  [{ billing_status: 'completed' }, 'awaiting_payment'],
  [{ billing_status: 'refunded', status: 'completed' }, 'failed'],
  [{ billing_status: 'review' }, 'reviewing'],
  [{ status: 'canceled' }, 'failed'],
  [{ order: { billing_status: 'paid' } }, 'paid'],
  [{ billing_status: 'paid', order: { billing_status: 'fulfilled' } }, 'paid'],
  [{ billing_status: null, status: 'payment_failed', order: { billing_status: 'paid' } }, 'payment_failed'],
  [{}, 'awaiting_payment'],
])('an answer of %o means %s', (answer, status) => {
  expect(projectBillingCheckoutUiStatus(answer)).toBe(status)
})

test.each([
  [{ checkout: { order: { order_no: 'A' }, checkout_url: 'u' } }, { orderNo: 'A', checkoutUrl: 'u' }],
  // An amount in dollars is not hidden by what was known in yuan.
  [
    { order_no: 'A', quote: { pay_amount_usd_minor: 199, pay_currency: 'USD' } },
    { amountMinor: 199, currency: 'USD' },
  ],
  [
    { order_no: 'A', status: 'pending_payment', cancelable: false },
    { canCancel: true, canRetry: false },
  ],
  [{ order_no: 'A', credit_delta: -1 }, { creditDelta: 5 }],
  [{ order_no: 'A' }, { amountMinor: 700, currency: 'CNY' }],
])('the answer %o is read as %o', (answer, expected) => {
  // The amounts here differ from those in the rows, so an expected 700 or 5 can only come from
  // what was known: a credit_delta of -1 leaves the 5 in place.
  const known = {
    orderNo: '',
    title: '',
    paymentMethod: 'wxpay',
    amountMinor: 700,
    currency: 'CNY',
    creditDelta: 5,
  } as const
  expect(pendingCheckoutFromPayload(answer, known)).toMatchObject(expected)
})

test('an order without a number, or of a channel that is not ours, is not followed', () => {
  expect(pendingCheckoutFromPayload({}, { orderNo: '', title: '', paymentMethod: 'wxpay' })).toBeNull()
  expect(pendingCheckoutFromPayload({ order_no: 'A', payment_method: 'wxapp' }, { orderNo: '', title: '' })).toBeNull()
})

// P0DT0H has the right shape but no digit above zero, and 30 February does not read back as typed.
// The accepted date is expected through local Date parts, so the row holds in whatever time zone
// the tests run.
test.each([
  ['duration', 'P30D', { expires_in: 'P30D' }],
  ['duration', 'P1DT2H', { expires_in: 'P1DT2H' }],
  ...['p30d', 'P', 'PT', 'P1DT'].map((value) => ['duration', value, 'duration_invalid'] as const),
  ['duration', 'P0DT0H', 'duration_invalid'],
  ['date_time', '2025-02-30T10:00', 'date_time_invalid'],
  ['date_time', '2025-01-31T23:59', 'date_time_invalid'],
  ['date_time', '2025-03-01T10:00', { expires_at: new Date(2025, 2, 1, 10).toISOString() }],
  ['date_time', ' ', 'required'],
  ['', 'P30D', 'required'],
] as const)('the expiry %s "%s" gives %o', (mode, value, expected) => {
  const result = validateBillingCheckoutExpiry({ mode, value })
  expect(result.valid ? result.payload : result.reason).toEqual(expected)
})

function startPoll(answer: () => Promise<BillingCheckoutPollResult> = async () => 'pending') {
  let visible = true
  const poll = vi.fn(answer)
  const onAttemptLimitReached = vi.fn()
  const poller = startBillingCheckoutStatusPoll({ poll, onAttemptLimitReached, isVisible: () => visible })
  // The flag changes before the signal goes out, because notifyForeground asks isVisible and would
  // otherwise return without asking anything.
  const show = (now: boolean) => {
    visible = now
    if (now) poller.notifyForeground()
    else poller.notifyBackground()
  }
  return { poll, onAttemptLimitReached, poller, show }
}

test('twenty questions, quick ones first, and as many again for whoever comes back', async () => {
  const { poll, onAttemptLimitReached, show } = startPoll(() => Promise.reject(new Error('lost')))
  expect(poll).toHaveBeenCalledTimes(1)
  // The first question went out at once. The delay is 1500 ms while fewer than 8 attempts are
  // made, so seven waits bring the count to 8, and twelve waits of 3000 ms then bring it to 20.
  await vi.advanceTimersByTimeAsync(7 * 1500)
  expect(poll).toHaveBeenCalledTimes(8)
  await vi.advanceTimersByTimeAsync(12 * 3000)
  expect(poll).toHaveBeenCalledTimes(20)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(onAttemptLimitReached).toHaveBeenCalledTimes(1)
  // Coming back resets the count. A full round takes 10.5 s + 36 s = 46.5 s, so 100 s is enough
  // for it and also shows that it ends after 20 more.
  show(false)
  show(true)
  await vi.advanceTimersByTimeAsync(100_000)
  expect(poll).toHaveBeenCalledTimes(40)
})

test('nothing is asked behind the operator’s back, and one question at a time', async () => {
  const answers: ((result: BillingCheckoutPollResult) => void)[] = []
  const { poll, show } = startPoll(() => new Promise((resolve) => answers.push(resolve)))
  // Signals during an open question are folded into one queued restart, which asks again without a
  // delay once the answer is in.
  show(true)
  show(true)
  expect(poll).toHaveBeenCalledTimes(1)
  answers[0]!('pending')
  await vi.advanceTimersByTimeAsync(0)
  expect(poll).toHaveBeenCalledTimes(2)
  show(false)
  answers[1]!('pending')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(poll).toHaveBeenCalledTimes(2)
  show(true)
  // A terminal answer stops the poller for good, so the last foreground signal asks nothing.
  answers[2]!('terminal')
  await vi.advanceTimersByTimeAsync(60_000)
  show(true)
  expect(poll).toHaveBeenCalledTimes(3)
})

test.each([
  [' ZH-Hant ', 'zh'],
  ['zh', 'zh'],
  ['ja', 'en'],
  ['fr', 'en'],
])('the agreement for "%s" is the one in %s', (language, page) => {
  expect(membershipAgreementUrl(language)).toMatch(`/legal/${page}/membership`)
})
