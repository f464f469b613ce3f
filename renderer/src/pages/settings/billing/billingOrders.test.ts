/*
 * Checks what an operator reads about past orders and used credits: list rows, history filters,
 * order details, usage rows and the expiry hint. Orders are given as bare records with just the
 * fields a case needs, and the expected values are the finished English texts. Several tests build
 * the list row and the detail view from the same record, because the two have to agree on signs,
 * amounts and status.
 */
import { describe, expect, test } from 'vitest'
import { setLanguage, t } from '../../../shared/i18n'
import { billingOrderHasRemoteDetail } from './billingOrder'
import { buildBillingOrderDetail } from './billingOrderDetailViewModel'
import { type BillingHistoryFilter, buildBillingDetailRows, visibleBillingOrderRows } from './billingOrderRows'
import { buildBillingUsageDetailRows, creditsExpiryHint } from './billingUsage'

// The expected texts are English, and the rows of the history are built while the tests are being
// collected, so the language has to be set before that.
setLanguage('en')

/**
 * Times pass through as plain text, which lets a case use a word such as "then" and expect it
 * unchanged.
 */
const rowsOf = (...orders: object[]) =>
  buildBillingDetailRows(orders as Record<string, unknown>[], t, (value) => String(value))

const NO_ACTIONS = { canContinue: false, canRetry: false, canCancel: false, canInvoice: false, canReceipt: false }

// The first case shows review overriding failed and blocking the actions. Of 700 and 100 minor
// units, the USD order shows its dollar amount, $1.00, and the CNY order ¥7.00; without a
// currency, 700 cannot be shown at all. The closed order gets no invoice although its own flag
// allows one.
test.each([
  {
    order: { status: 'failed', billing_status: 'review', payment_method: 'braintree' },
    row: { status: 'Pending', statusTone: 'pending', ...NO_ACTIONS },
  },
  {
    order: {
      ...{ type: 'refund', credit_delta: 68493, refunded_amount_minor: 1000, currency: 'CNY' },
      ...{ refunded_at: 'then', created_at: 'before' },
    },
    row: { credits: '-100 credits', amount: '-CNY ¥10.00', paymentTime: 'then', typeLabel: 'Refund' },
  },
  { order: { type: 'refund' }, row: { amount: '—', credits: '—', paymentTime: '—' } },
  { order: { currency: 'USD', amount_minor: 700, amount_usd_minor: 100 }, row: { amount: 'USD $1.00' } },
  { order: { currency: 'CNY', amount_minor: 700, amount_usd_minor: 100 }, row: { amount: 'CNY ¥7.00' } },
  { order: { amount_minor: 700 }, row: { amount: '—' } },
  { order: { status: 'pending_payment', payment_method: 'wxpay' }, row: { canContinue: true, canInvoice: false } },
  { order: { status: 'pending_payment', payment_method: 'braintree' }, row: { canContinue: true, canInvoice: true } },
  {
    order: { status: 'pending_payment', payment_method: 'paypal' },
    row: { paymentChannel: 'paypal', canCancel: true, canContinue: false, canRetry: false },
  },
  { order: { status: 'fulfilled', payment_method: 'braintree' }, row: { ...NO_ACTIONS, canReceipt: true } },
  { order: { status: 'fulfilled', payment_method: 'wxapp' }, row: NO_ACTIONS },
  { order: { status: 'closed', payment_method: 'braintree', can_invoice: true }, row: NO_ACTIONS },
  {
    order: { order_no: '', status: 'created', payment_method: 'wxpay' },
    row: { key: 'billing-order-0', canContinue: false, canRetry: false, canCancel: false },
  },
  { order: { status: 'canceled' }, row: { status: '—', statusTone: 'neutral' } },
])('$order is listed as $row', ({ order, row }) => {
  // A1 is the order number unless a case brings its own. The case with an empty one shows the
  // fallback key and the loss of the actions that need a number.
  expect(rowsOf({ order_no: 'A1', ...order })[0]).toMatchObject(row)
})

describe('the history', () => {
  const NOW = Date.parse('2025-03-08T00:00:00Z')
  // With a limit of seven days, "old" lies one millisecond outside and "edge" exactly on the
  // boundary. "edge" and "twin" share an instant, which shows that equal times keep their given
  // order in both directions.
  const rows = rowsOf(
    { order_no: 'timeless', status: 'strange' },
    { order_no: 'old', status: 'review', created_at: '2025-02-28T23:59:59.999Z' },
    { order_no: 'edge', status: 'completed', created_at: '2025-03-01T00:00:00Z' },
    { order_no: 'twin', status: 'pending_payment', created_at: '2025-03-01T00:00:00Z' },
    { order_no: 'new', status: 'canceled', created_at: '2025-03-07T00:00:00Z' },
  )
  const ALL: BillingHistoryFilter = { status: 'all', time: 'all', newestFirst: true }

  // The group "pending" takes in both pending_payment and review, and "cancelled" also covers the
  // spelling "canceled".
  test.each([
    { change: {}, shown: 'new edge twin old timeless' },
    { change: { newestFirst: false }, shown: 'timeless old edge twin new' },
    { change: { time: '7d' }, shown: 'new edge twin' },
    { change: { status: 'pending' }, shown: 'twin old' },
    { change: { status: 'cancelled' }, shown: 'new' },
  ] as const)('with $change shows $shown', ({ change, shown }) => {
    const visible = visibleBillingOrderRows(rows, { ...ALL, ...change }, NOW)
    expect(visible.map(({ orderNo }) => orderNo).join(' ')).toBe(shown)
  })
})

// Type and status alone do not settle it: a redemption whose number starts with SR has details,
// while a granted G-77, a bare UUID and an order without any identity have none.
test.each([
  [{ order_no: 'SR20240101A1', type: 'redemption' }, true],
  [{ order_no: 'G-77', status: 'granted' }, false],
  [{ order_no: 'A123', type: 'topup' }, true],
  [{ id: '5f0c1a52-8f5e-4f0e-9a43-0b7f0d3b6a10' }, false],
  [{}, false],
])('billing knows the details of %o: %s', (order, expected) => {
  expect(billingOrderHasRemoteDetail(order)).toBe(expected)
})

test('a refund takes credits and money back, in its row and in its details', () => {
  const order = { type: 'refund', credit_delta: 68493, refunded_amount_minor: 199, payment_currency: 'USD' }
  const [row] = buildBillingDetailRows([order], t, String)
  // The second group holds the amount and the credits, in that order, and must read the same as
  // the row.
  const shown = buildBillingOrderDetail({ kind: 'order', order }, t).groups[1]!.rows.map(([, value]) => value)
  expect(shown).toEqual(['-USD $1.99', '-100 credits'])
  expect(shown).toEqual([row!.amount, row!.credits])
  // Billing may know no detail of it, and the list's row stands in.
  const listed = buildBillingOrderDetail({ kind: 'redemption', order }, t).groups[1]!.rows[0]
  expect(listed).toEqual(['Credit change', '-100 credits'])
})

test.each([
  { order: { type: 'refund', refund_no: 'R1' }, time: ['Refund time', '—'] },
  { order: { type: 'topup', order_no: 'A1' }, time: ['Fulfillment time', '—'] },
  { order: { type: 'redemption' }, time: ['Fulfillment time', expect.stringMatching('2025')] },
])('without details, the time at which $order.type came into being counts only for a code', ({ order, time }) => {
  // Each order has a creation time but no fulfillment or refund time, so a date can only appear
  // where the creation time is allowed to stand in.
  const listed = { ...order, created_at: '2025-03-01T10:00:00Z' }
  expect(buildBillingOrderDetail({ kind: 'redemption', order: listed }, t).groups[1]!.rows[1]).toEqual(time)
})

test('a redeemed code shows what it gave and when, and no payment', () => {
  // The blank fulfilled_at has to be passed over for granted_at, and the credits are found under
  // credits because there is no credit_delta.
  const order = { status: 'granted', fulfilled_at: ' ', granted_at: '2025-03-01T10:00:00Z', credits: 68493 }
  const { groups, tone } = buildBillingOrderDetail({ kind: 'redemption', order }, t)
  expect(groups).toHaveLength(2)
  expect(groups[1]?.rows.map(([, value]) => value)).toEqual(['+100 credits', expect.stringMatching('1')])
  expect(tone).toBe('success')
  // Review is shown in the details as well, although the general status says failed.
  expect(
    buildBillingOrderDetail({ kind: 'order', order: { billing_status: 'review', status: 'failed' } }, t),
  ).toMatchObject({
    status: 'Under review',
    tone: 'pending',
  })
})

// In these cases 68493 raw units read as 100 credits and 6849.3 as 10. Some values show only in
// aggregated rows: 1.5 hours become 90 minutes there and a dash otherwise. A duration of 61
// seconds is expected as 2 minutes, so a begun minute counts in full.
test.each([
  {
    record: { consumed_credits: 68493, arrears_credits: 6849.3 },
    row: { deduction: '-100 credits (incl. 10 credits arrears)' },
  },
  { record: { consumed_credits: 68493 }, row: { deduction: '—' } },
  { record: { consumed_credits: 68493 }, aggregated: true, row: { deduction: '-100 credits' } },
  { record: { actual_credits: 0, created_at: 'began', finished_at: 'ended' }, row: { date: 'ended' } },
  { record: { state: 'running', created_at: 'began', updated_at: 'now' }, row: { date: 'began' } },
  { record: { actual_duration_seconds: 61 }, row: { duration: '2 minutes' } },
  { record: { hours: 1.5 }, row: { duration: '—' } },
  { record: { hours: 1.5 }, aggregated: true, row: { duration: '90 minutes' } },
  { record: { service: 'TRAINING', credits_per_hour: 68493 }, row: { service: 'Training', rate: '100 credits/hour' } },
  { record: { account_label: 'Personal' }, row: { source: 'Personal credits' } },
])('the usage $record reads $row', ({ record, aggregated = false, row }) => {
  expect(buildBillingUsageDetailRows([record], t, String, { aggregated })[0]).toMatchObject(row)
})

test('the hint names what is lost first, and never more than there is', () => {
  const now = Date.parse('2025-03-01T00:00:00Z')
  const grant = (expires_at: string, amount = 136_986, status = 'active') => ({ status, amount, expires_at })
  // The first four grants must be passed over: one expires at this very moment, one is empty, one
  // is no longer active and one expires a month later than the last. The list is unsorted, so
  // taking the first usable grant would name May instead of April.
  const grants = [
    grant('2025-03-01T00:00:00Z'),
    grant('2025-03-02T12:00:00Z', 0),
    grant('2025-03-03T12:00:00Z', 5, 'expired'),
    grant('2025-05-01T12:00:00Z', 1),
    grant('2025-04-01T12:00:00Z'),
  ]
  // The balance exceeds the grant here, so the whole grant of 136986 is named as 200 credits.
  // Below, a balance of 68493 caps the hint at 100.
  expect(creditsExpiryHint(1_000_000, grants, now, t)).toBe('200 credits expires on 2025-04-01')
  expect(creditsExpiryHint(68493, grants, now, t)).toBe('100 credits expires on 2025-04-01')
  // With nothing left, a negative balance or an unknown one, there is nothing to lose and the hint
  // is empty.
  for (const balance of [0, -5, null]) expect(creditsExpiryHint(balance, grants, now, t)).toBe('')
})
