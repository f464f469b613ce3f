/*
 * Turns raw orders into list rows and picks the rows that the history shows.
 * buildBillingDetailRows translates each order once, with its texts, tone, times and permitted
 * actions, and sorts the result; visibleBillingOrderRows then filters and sorts those rows without
 * looking at the orders again. A row therefore carries two times: the one displayed and filtered
 * by, and one for sorting that may fall back to the creation time. Refunds are dated and signed
 * differently from other orders throughout.
 */
import { signedNumber } from '../../../shared/credits'
import type { Translator } from '../../../shared/i18n'
import { firstPresent, type JsonObject } from '../../../shared/records/record'
import { str } from '../../../shared/records/settingsRecord'
import { amountMinor, formatMoneyMinor, formatSignedCredits, moneyUsd } from './billingAmounts'
import {
  billingOrderListIdentity,
  billingOrderNameFallback,
  billingOrderPackageName,
  billingOrderStatusLabel,
  billingOrderType,
  billingOrderTypeLabel,
  billingPaymentAmount,
  isRefund,
  lowerText,
} from './billingOrder'
import { billingPaymentChannelLabel, productizedBillingPaymentMethod } from './billingPayment'

export type BillingOrderTone = 'neutral' | 'pending' | 'success' | 'warning' | 'error'
export type BillingOrderRow = ReturnType<typeof orderRow>

const UNPAID = ['created', 'pending_payment', 'payment_failed']
const PAID = ['paid', 'fulfilling', 'fulfilled', 'fulfillment_failed', 'partially_refunded', 'refunded']
const CALLED_OFF = ['closed', 'cancelled', 'canceled']

/** Newest first; orders without a time come last. */
export function buildBillingDetailRows(
  orders: JsonObject[],
  t: Translator,
  formatDateTime: (value: unknown) => string,
): BillingOrderRow[] {
  const sortTime = ({ sortTimestampMs }: BillingOrderRow) => sortTimestampMs ?? Number.NEGATIVE_INFINITY
  // Mapping gives a fresh array, so the sort leaves the caller's list alone. Equal times are
  // answered with 0 first, because two missing times would subtract to NaN; the stable sort then
  // keeps their given order.
  return orders
    .map((order, index) => orderRow(order, index, t, formatDateTime))
    .sort((one, other) => (sortTime(one) === sortTime(other) ? 0 : sortTime(other) - sortTime(one)))
}

function orderRow(order: JsonObject, index: number, t: Translator, formatDateTime: (value: unknown) => string) {
  const orderNo = billingOrderListIdentity(order)
  const status = lowerText(order, 'status')
  const billingStatus = lowerText(order, 'billing_status', 'billingStatus')
  // While billing reviews an order its row reads pending, even if the general status is failed.
  // The actions are still decided by "review" itself, which allows none by default.
  const rawStatus = billingStatus === 'review' ? 'pending' : status
  const refund = isRefund(order)
  const paymentMethod = lowerText(order, 'payment_method', 'paymentMethod')
  const createdAt = firstPresent(order, 'created_at', 'createdAt')
  // A refund is dated by when it was refunded, completed or requested, in that order. Its creation
  // time is not displayed and serves only for sorting.
  const paidAt = refund
    ? firstPresent(order, 'refunded_at', 'refundedAt', 'completed_at', 'completedAt', 'requested_at', 'requestedAt')
    : createdAt
  const paymentTimestampMs = orderTimestamp(paidAt)
  // The index keeps the keys of unnumbered orders apart; it is the position in the incoming list,
  // before sorting.
  return {
    key: orderNo || `billing-order-${index}`,
    orderNo,
    title: billingOrderPackageName(order, billingOrderNameFallback(order, t)),
    amount: orderAmount(order, t),
    credits: orderCredits(order, t),
    paymentChannel: billingPaymentChannelLabel(paymentMethod, t),
    paymentTime: paidAt == null ? t('common.unknown') : formatDateTime(paidAt),
    paymentTimestampMs,
    sortTimestampMs: paymentTimestampMs ?? orderTimestamp(createdAt),
    rawStatus,
    billingStatus,
    orderType: billingOrderType(order),
    typeLabel: billingOrderTypeLabel(order, t),
    status: billingOrderStatusLabel(rawStatus, t),
    statusTone: orderStatusTone(rawStatus),
    ...orderActions(order, orderNo, paymentMethod, billingStatus || status),
  }
}

function orderActions(order: JsonObject, orderNo: string, paymentMethod: string, status: string) {
  // Only a real boolean counts. Null lets ?? fall back to the rule drawn from the status, while an
  // explicit false is kept and switches the action off.
  const flag = (...keys: string[]) => {
    const value = firstPresent(order, ...keys)
    return typeof value === 'boolean' ? value : null
  }
  const payable = Boolean(orderNo) && productizedBillingPaymentMethod(paymentMethod) !== null
  const unpaid = UNPAID.includes(status)
  const throughWeChat = ['wxpay', 'wxapp'].includes(paymentMethod)
  const invoice = flag('can_invoice', 'canInvoice', 'invoice_available', 'invoiceAvailable')
  // An order that was called off gets no invoice even if can_invoice is true. An unpaid order with
  // an unknown payment method can be cancelled by default, but not continued or retried, since
  // those two also need it to be payable.
  return {
    canInvoice: !CALLED_OFF.includes(status) && (invoice ?? (unpaid && !throughWeChat)),
    canReceipt: PAID.includes(status) && !throughWeChat,
    canContinue: payable && unpaid,
    canCancel: Boolean(orderNo) && (flag('cancelable', 'can_cancel', 'canCancel') ?? unpaid),
    canRetry:
      payable && (flag('retryable', 'can_retry', 'canRetry') ?? (status === 'created' || status === 'payment_failed')),
  }
}

/** What the order gave, or what its refund took back. */
export function orderCredits(order: JsonObject, t: Translator): string {
  const credits = signedNumber(firstPresent(order, 'credit_delta', 'creditDelta'))
  // Math.abs makes a refund negative whichever sign it came with, so 68493 and -68493 both read as
  // a deduction.
  return formatSignedCredits(isRefund(order) && credits ? -Math.abs(credits) : credits, '+', t)
}

export function orderAmount(order: JsonObject, t: Translator): string {
  const refund = isRefund(order)
  const { minor, currency } = billingPaymentAmount(order)
  const refunded = refund ? amountMinor(firstPresent(order, 'refunded_amount_minor', 'refundedAmountMinor')) : null
  const amount = refunded ?? minor
  // Minor units mean nothing without a currency, so an order that lacks either falls back to its
  // price or amount field.
  const text =
    amount !== null && currency
      ? formatMoneyMinor(amount, currency, t)
      : moneyUsd(firstPresent(order, 'price', 'amount'), t)
  // The text for an unknown amount must not get a minus sign. A refund of 1000 minor units in CNY
  // reads "-CNY ¥10.00".
  return refund && text !== t('common.unknown') ? `-${text}` : text
}

function orderTimestamp(value: unknown): number | null {
  // A number is taken as milliseconds. Anything that is neither number nor text is parsed as an
  // empty string, which gives NaN and so null.
  const time = typeof value === 'number' ? value : Date.parse(typeof value === 'string' ? value.trim() : '')
  return Number.isFinite(time) ? time : null
}

function orderStatusTone(status: string): BillingOrderTone {
  if (['completed', 'fulfilled'].includes(status)) return 'success'
  if (['pending', 'paid', 'fulfilling', 'review'].includes(status)) return 'pending'
  const failures = ['failed', 'payment_failed', 'fulfillment_failed', 'refunded', 'partially_refunded']
  return failures.includes(status) ? 'error' : 'neutral'
}

const STATUS_GROUPS = {
  pending: [
    ...['pending', 'created', 'pending_payment', 'review', 'paid', 'fulfilling', 'pending_review'],
    ...['refund_pending', 'refunding', 'refund_processing'],
  ],
  completed: ['completed', 'fulfilled', 'granted', 'refunded', 'partially_refunded', 'refund_succeeded'],
  expired: ['expired'],
  cancelled: ['cancelled', 'canceled', 'closed'],
  failed: ['failed', 'payment_failed', 'fulfillment_failed', 'refund_failed', 'error', 'exception', 'abnormal'],
}

type BillingHistoryStatusGroup = keyof typeof STATUS_GROUPS

/**
 * A status in none of the groups gives null and is therefore listed only under the filter "all".
 */
export function billingHistoryStatusGroup(status: unknown): BillingHistoryStatusGroup | null {
  const word = str(status, '').toLowerCase()
  const groups = Object.keys(STATUS_GROUPS) as BillingHistoryStatusGroup[]
  return groups.find((group) => STATUS_GROUPS[group].includes(word)) ?? null
}

export type BillingHistoryStatusFilter = 'all' | BillingHistoryStatusGroup
export type BillingHistoryTimeFilter = 'all' | '7d' | '30d' | '90d'

export interface BillingHistoryFilter {
  status: BillingHistoryStatusFilter
  time: BillingHistoryTimeFilter
  newestFirst: boolean
}

const DAY_MS = 24 * 60 * 60 * 1000

export function visibleBillingOrderRows(
  rows: BillingOrderRow[],
  { status, time, newestFirst }: BillingHistoryFilter,
  nowMs: number,
): BillingOrderRow[] {
  // "7d" parses to 7, so at 8 March 00:00 UTC the limit is 1 March 00:00 UTC, itself included.
  // "all" gives NaN, which has no effect because the filter checks for "all" first.
  const oldest = nowMs - Number.parseInt(time, 10) * DAY_MS
  // A missing time counts as 0, so such a row comes last with the newest first and first the other
  // way round.
  const sortTime = ({ sortTimestampMs }: BillingOrderRow) => sortTimestampMs ?? 0
  // The period looks at the payment time, so a refund with only a creation time drops out of a
  // limited period. The filters return new arrays, which keeps the sort from reordering the
  // caller's rows.
  return rows
    .filter(({ rawStatus }) => status === 'all' || billingHistoryStatusGroup(rawStatus) === status)
    .filter(({ paymentTimestampMs }) => time === 'all' || (paymentTimestampMs && paymentTimestampMs >= oldest))
    .sort((one, other) => (newestFirst ? sortTime(other) - sortTime(one) : sortTime(one) - sortTime(other)))
}
