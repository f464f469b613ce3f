/*
 * Turns billing's answers about an order into the one flat record that the checkout screen
 * follows, and describes what is being bought. pendingCheckoutFromPayload merges an answer with a
 * fallback, often the record known before, so that a sparse answer doesn't wipe out a title, a
 * payment page or an amount. The checkout hook then passes the record to requirePaymentSurface
 * before it leads the operator to a payment, and both rely on isPayable to leave orders alone that
 * need no payment now. Nothing here keeps state or calls billing.
 */
import { signedNumber } from '../../../shared/credits'
import type { TranslationKey } from '../../../shared/i18n'
import { asRecord, firstPresent, type JsonObject } from '../../../shared/records/record'
import { str } from '../../../shared/records/settingsRecord'
import { type BillingCheckoutUiStatus, projectBillingCheckoutUiStatus } from './billingCheckoutPoll'
import { billingPaymentAmount, isSubscription } from './billingOrder'
import { type BillingPaymentMethod, productizedBillingPaymentMethod } from './billingPayment'
import type { CreditPackage, Price } from './creditPackage'

/** The one unfinished order that the screen follows. */
export interface PendingBillingCheckout {
  orderNo: string
  productKey: string
  paymentMethod: BillingPaymentMethod
  /** The page to pay on; empty for an order that is paid by a code. */
  checkoutUrl: string
  /** What the code to pay with says. */
  wxPayQr: string
  /**
   * The checkout hook sets polling_paused when its automatic checks stop. isPayable is false for
   * it.
   */
  status: BillingCheckoutUiStatus | 'polling_paused'
  title: string
  /** What is charged, in `currency`. */
  amountMinor: number | null
  currency: string
  /** In the ledger's unit. */
  creditDelta: number | null
  canCancel: boolean
  canRetry: boolean
}

/**
 * The satisfies check makes a status without a text a compile error, while the keys keep their
 * literal types.
 */
export const checkoutStatusKeys = {
  awaiting_payment: 'settings.checkout.awaitingPayment',
  reviewing: 'settings.checkout.reviewing',
  paid: 'settings.checkout.fulfillmentPending',
  payment_failed: 'settings.checkout.paymentFailed',
  fulfilled: 'settings.checkout.fulfilled',
  failed: 'settings.checkout.failed',
  polling_paused: 'settings.checkout.pollingPaused',
} satisfies Record<PendingBillingCheckout['status'], TranslationKey>

/** What is being bought. */
export interface BillingCheckoutTarget extends Price {
  kind: 'package' | 'subscription'
  productKey: string
  label: string
  /** In the ledger's unit; null when an order was taken up again. */
  credits: number | null
  /** The operator says when the credits expire. */
  asksForExpiry: boolean
}

/**
 * The package's id becomes the productKey, which the order is later placed with.
 */
export function checkoutTargetForPackage(
  { id, credits, amountMinor, amountUsdMinor, currency, price }: CreditPackage,
  label: string,
  asksForExpiry: boolean,
): BillingCheckoutTarget {
  return {
    kind: 'package',
    productKey: id,
    label,
    credits,
    amountMinor,
    amountUsdMinor,
    currency,
    price,
    asksForExpiry,
  }
}

/**
 * An order that is not in the list counts as a package. Only the amount in the order's own
 * currency is known here, so the dollar amount and the price stay null.
 */
export const checkoutTargetForOrder = (
  { productKey, title, amountMinor, currency }: PendingBillingCheckout,
  listed: JsonObject | null,
): BillingCheckoutTarget => ({
  kind: listed && isSubscription(listed) ? 'subscription' : 'package',
  productKey,
  label: title,
  credits: null,
  amountMinor,
  amountUsdMinor: null,
  currency,
  price: null,
  asksForExpiry: false,
})

/**
 * The number may be empty for an order that is just being placed; the answer must then bring one.
 */
type Fallback = Pick<PendingBillingCheckout, 'orderNo' | 'title'> & Partial<PendingBillingCheckout>

/** Reads any answer about an order. Null without a number, or for a channel that cannot be paid through here. */
export function pendingCheckoutFromPayload(answer: unknown, fallback: Fallback): PendingBillingCheckout | null {
  const payload = asRecord(answer)
  // Answers come nested or flat. For { checkout: { order } } these are three records; for a bare {
  // order_no: 'A1' } payload, checkout and order are all the same one.
  const checkout = asRecord(payload.checkout ?? payload)
  const order = asRecord(checkout.order ?? payload.order ?? checkout)
  const quote = asRecord(payload.quote)
  // The sequence of the records is their rank: a later record counts only where the earlier ones
  // give undefined.
  const first = (records: JsonObject[], ...keys: string[]) =>
    records.map((record) => firstPresent(record, ...keys)).find((value) => value !== undefined)
  const text = (records: JsonObject[], ...keys: string[]) => str(first(records, ...keys), '')

  const everywhere = [order, checkout, payload]
  const orderNo = text(everywhere, 'order_no', 'orderNo') || fallback.orderNo
  // Without a method that can be paid here, the fallback's is taken; if that is missing too, the
  // result is null.
  const method = first([order, checkout], 'payment_method', 'paymentMethod')
  const paymentMethod = productizedBillingPaymentMethod(method) ?? fallback.paymentMethod
  if (!orderNo || !paymentMethod) return null

  // Kept apart from the projected status because it decides which actions are offered.
  // billing_status goes before status. With neither, pending_payment is assumed, which allows
  // cancelling but not retrying.
  const actionStatus = (
    text(everywhere, 'billing_status', 'billingStatus') || str(first(everywhere, 'status'), 'pending_payment')
  ).toLowerCase()
  const priced = [order, checkout, quote]
  // Brings the spellings and places of an amount under the names that billingPaymentAmount gets.
  // The quote's pay_ fields are asked last, after the plain names in order, checkout and quote.
  const charged = billingPaymentAmount({
    amount_minor: first(priced, 'amount_minor', 'amountMinor'),
    amount_usd_minor:
      first(priced, 'amount_usd_minor', 'amountUsdMinor') ??
      firstPresent(quote, 'pay_amount_usd_minor', 'payAmountUsdMinor'),
    payment_currency:
      first(priced, 'payment_currency', 'paymentCurrency') ?? firstPresent(quote, 'pay_currency', 'payCurrency'),
    currency: first(priced, 'currency') ?? fallback.currency,
  })
  // Used below only if it is a whole number of zero or more. A negative, fractional or missing
  // value gives way to the fallback's, or to null; 0 is kept.
  const creditDelta = signedNumber(first([order, quote], 'credit_delta', 'creditDelta'))
  // Only a real true on the order counts, not 'true' or 1. It adds to what actionStatus allows.
  const isTrue = (...keys: string[]) => keys.some((key) => order[key] === true)
  return {
    orderNo,
    productKey: text([order, checkout, quote, payload], 'product_key', 'productKey') || (fallback.productKey ?? ''),
    paymentMethod,
    checkoutUrl: text([checkout, payload], 'checkout_url', 'checkoutUrl') || (fallback.checkoutUrl ?? ''),
    wxPayQr: text([checkout, payload], 'wx_pay_qr', 'wxPayQr') || (fallback.wxPayQr ?? ''),
    status: projectBillingCheckoutUiStatus(answer),
    title: text([order], 'display_name', 'displayName', 'product_name', 'productName') || fallback.title,
    // An amount and its currency stay together.
    ...(charged.minor === null
      ? { amountMinor: fallback.amountMinor ?? null, currency: fallback.currency ?? charged.currency }
      : { amountMinor: charged.minor, currency: charged.currency }),
    creditDelta: Number.isSafeInteger(creditDelta) && creditDelta! >= 0 ? creditDelta : (fallback.creditDelta ?? null),
    canCancel:
      isTrue('cancelable', 'can_cancel', 'canCancel') ||
      ['created', 'pending_payment', 'payment_failed'].includes(actionStatus),
    canRetry: isTrue('retryable', 'can_retry', 'canRetry') || ['created', 'payment_failed'].includes(actionStatus),
  }
}

/** Nobody is led to a payment of something that is paid already. */
export const isPayable = ({ status }: PendingBillingCheckout) =>
  status === 'awaiting_payment' || status === 'payment_failed'

/**
 * Throws when an order that awaits payment has no page or code to pay with, so it has to run
 * before the order is shown. Orders in any other status pass unchecked.
 */
export function requirePaymentSurface(checkout: PendingBillingCheckout): void {
  if (!isPayable(checkout)) return
  if (checkout.paymentMethod === 'braintree' && !checkout.checkoutUrl) {
    throw new Error('Billing checkout did not return a secure payment URL.')
  }
  if (checkout.paymentMethod === 'wxpay' && !checkout.wxPayQr) {
    throw new Error('Billing checkout did not return a WeChat payment QR code.')
  }
}
