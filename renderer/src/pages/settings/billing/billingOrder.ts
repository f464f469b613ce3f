/*
 * Reads order records whose fields may be spelled in snake case or camel case, and derives from
 * them the type, name, status text, charged amount and identity that lists and detail pages show.
 * Where several keys are passed to a lookup, their order is the order of preference. The identity
 * matters beyond display: it helps decide whether an order counts as granted, and through that
 * whether billing can be asked for its details or the history item has to serve as the detail.
 */
import type { TranslationKey, Translator } from '../../../shared/i18n'
import { asRecord, firstPresent, type JsonObject } from '../../../shared/records/record'
import { str } from '../../../shared/records/settingsRecord'
import { amountMinor, currencyCode } from './billingAmounts'
import { parseProductMeta, productDescriptionSource } from './creditPackage'

const REDEMPTION_TYPES = ['redemption', 'redeem', 'benefit_redemption']
const REFUND_TYPES = ['refund', 'refund_order', 'credit_refund']

/**
 * What is missing becomes an empty string, so callers can fall through with || or compare without
 * a null check.
 */
export const lowerText = (record: JsonObject, ...keys: string[]) => str(firstPresent(record, ...keys), '').toLowerCase()

/** How an order stands for billing itself. */
export const billingOrderState = (order: JsonObject) =>
  lowerText(order, 'billing_status', 'billingStatus') || lowerText(order, 'status')

export const billingOrderType = (order: JsonObject) => lowerText(order, 'type', 'order_type', 'orderType')
const productType = (order: JsonObject) => lowerText(order, 'product_type', 'productType')

export const isRefund = (order: JsonObject) =>
  REFUND_TYPES.includes(billingOrderType(order)) || productType(order) === 'refund'

export const isSubscription = (order: JsonObject) => productType(order) === 'subscription'

export function billingOrderPackageName(order: JsonObject, fallback = ''): string {
  // Where both spellings of the snapshot carry the same key, product_snapshot wins because it is
  // spread last.
  const snapshot = { ...asRecord(order.productSnapshot), ...asRecord(order.product_snapshot) }
  // The order's own names come before those of the snapshot, and both count only when the product
  // description yields no display name.
  const names = [order, snapshot].flatMap(({ display_name, displayName }) => [display_name, displayName])
  return (
    parseProductMeta(productDescriptionSource(order, snapshot)).displayName ||
    names.map((name) => str(name, '')).find(Boolean) ||
    fallback
  )
}

export const billingOrderNameFallback = (order: JsonObject, t: Translator) =>
  t(REDEMPTION_TYPES.includes(billingOrderType(order)) ? 'settings.orders.redemptionName' : 'common.unknown')

const TYPE_LABELS: { types: string[]; product: string; label: TranslationKey }[] = [
  { types: REFUND_TYPES, product: 'refund', label: 'settings.orders.refundType' },
  { types: REDEMPTION_TYPES, product: '', label: 'settings.orders.redemptionType' },
  {
    types: ['topup', 'recharge', 'credit_topup', 'credit-grant', 'grant'],
    product: 'grant',
    label: 'settings.orders.rechargeType',
  },
  { types: ['subscription', 'plan', 'upgrade'], product: 'subscription', label: 'settings.tab.subscriptions' },
  { types: ['invoice', 'invoicing'], product: 'invoice', label: 'settings.tab.invoices' },
]

export function billingOrderTypeLabel(order: JsonObject, t: Translator): string {
  const type = billingOrderType(order)
  const soldAs = productType(order)
  // The first matching entry wins, so a refund of a subscription is labelled as a refund. An empty
  // product must not be compared: it would equal the missing product type of an order and label
  // that order a redemption.
  const known = TYPE_LABELS.find(({ types, product }) => types.includes(type) || (product && product === soldAs))
  return known ? t(known.label as string) : type || soldAs || t('common.unknown')
}

const STATUS_LABELS = new Map<string, TranslationKey>([
  ['pending', 'settings.orders.status.pending'],
  ['completed', 'settings.orders.status.completed'],
  ['expired', 'settings.orders.status.expired'],
  ['failed', 'settings.orders.status.failed'],
  ['cancelled', 'settings.orders.status.cancelled'],
  ['created', 'settings.orders.status.created'],
  ['pending_payment', 'settings.orders.status.pendingPayment'],
  ['review', 'settings.orders.status.review'],
  ['paid', 'settings.orders.status.paid'],
  ['fulfilling', 'settings.orders.status.fulfilling'],
  ['fulfilled', 'settings.orders.status.fulfilled'],
  ['payment_failed', 'settings.orders.status.paymentFailed'],
  ['fulfillment_failed', 'settings.orders.status.fulfillmentFailed'],
  ['closed', 'settings.orders.status.closed'],
  ['refunded', 'settings.orders.status.refunded'],
  ['partially_refunded', 'settings.orders.status.partiallyRefunded'],
  ['granted', 'settings.orders.status.completed'],
])

export function billingOrderStatusLabel(status: unknown, t: Translator): string {
  const key: string = STATUS_LABELS.get(str(status, '').toLowerCase()) ?? 'common.unknown'
  return t(key)
}

/** The status that an order's own page shows. */
export function billingOrderDisplayStatus(order: JsonObject): string {
  if (lowerText(order, 'billing_status', 'billingStatus') === 'review') return 'review'
  // The general status comes first here and the billing status only fills in, the reverse of
  // billingOrderState.
  return str(firstPresent(order, 'status', 'billing_status', 'billingStatus'), '')
}

/** What was charged, in the currency that was charged. */
export function billingPaymentAmount(order: JsonObject): { minor: number | null; currency: string } {
  const currency = currencyCode(firstPresent(order, 'payment_currency', 'paymentCurrency', 'currency'))
  const generic = amountMinor(
    firstPresent(order, 'amount_minor', 'amountMinor', 'payment_amount_minor', 'paymentAmountMinor'),
  )
  const dollars = amountMinor(
    firstPresent(order, 'amount_usd_minor', 'amountUsdMinor', 'payment_amount_usd_minor', 'paymentAmountUsdMinor'),
  )
  // With amount_minor 700 and amount_usd_minor 100, a USD order was charged 100 and a CNY order
  // 700. The generic amount stands in when a USD order has no dollar amount, but dollars do not
  // stand in for another currency.
  return { minor: currency === 'USD' ? (dollars ?? generic) : generic, currency }
}

export const billingOrderListIdentity = (order: JsonObject) =>
  str(firstPresent(order, 'order_no', 'orderNo', 'refund_no', 'refundNo', 'id'), '')

export function findBillingOrderHistoryItem(orders: JsonObject[], orderNo: string): JsonObject | null {
  const wanted = orderNo.trim()
  // A blank number finds nothing. Without the check on wanted it would match the first order that
  // has no identity.
  return (wanted && orders.find((order) => billingOrderListIdentity(order) === wanted)) || null
}

/**
 * An identity in the form of a UUID counts as no order number, just like an empty one.
 */
const isUnnumbered = (identity: string) => !identity || /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i.test(identity)

/** Nothing was ordered: it came into being with its credits. */
export const isGranted = (order: JsonObject) =>
  isUnnumbered(billingOrderListIdentity(order)) ||
  REDEMPTION_TYPES.includes(billingOrderType(order)) ||
  [lowerText(order, 'billing_status', 'billingStatus'), lowerText(order, 'status')].includes('granted')

/** Redeemed codes and grants are known by the id of their grant, which billing does not find as an order. */
export function billingOrderHasRemoteDetail(order: JsonObject): boolean {
  const identity = billingOrderListIdentity(order)
  // SR20240101A1 of type redemption is granted, yet its prefix lets it through, while G-77 with
  // status granted is kept out. An unnumbered order is refused before either check.
  return !isUnnumbered(identity) && (!isGranted(order) || /^SR[a-z\d]/i.test(identity))
}

export function billingOrderDetailFromHistoryItem(order: JsonObject): JsonObject {
  const identity = billingOrderListIdentity(order)
  const code = str(firstPresent(order, 'code', 'redemption_code', 'redemptionCode', 'benefit_code', 'benefitCode'), '')
  // Both spellings of the number are written, so later readers find the same identity even if it
  // came from refund_no or id. The code is added only if one of its spellings held text.
  return { ...order, kind: 'redemption', order_no: identity, orderNo: identity, ...(code && { code }) }
}
