/*
 * Keeps orders, credit grants and subscriptions in the world's billing state and turns them into
 * the records that are sent out. placeOrder adds an unpaid order; once it is marked as paid,
 * settleBilling fulfils it and books its credits through grantCredits, which changes the balance
 * and the list of grants together. No timer runs here: what is due follows from the time passed
 * in, so a state is only as current as the last call of settleBilling. Orders, grants and
 * subscriptions are added at the front, newest first.
 */
import { randomBytes, randomUUID } from 'node:crypto'
import { BackendError } from '../world/backend-error'
import type { Billing, Grant, Order, World } from '../world/world'
import { findProduct, textIn } from './billing-catalog'
import { ledgerPrice } from './cloud-gpus'

export const newBilling = (): Billing => ({
  orders: [],
  grants: [],
  subscriptions: [],
  payment_methods: [
    { payment_method_id: 'card_simulated_1', label: 'Simulated card 1', is_default: true },
    { payment_method_id: 'card_simulated_2', label: 'Simulated card 2', is_default: false },
  ],
  invoice_profile: {},
  usage_settings: { allow_extra_usage: null, version: 1 },
})

const FULFILLMENT_MS = 1500
const PAYABLE_MS = 24 * 3600 * 1000

/** Gives paid orders their credits, and takes back what has expired. */
export function settleBilling({ billing, account }: World, now: number) {
  for (const order of billing.orders) {
    // The 24 hours count from the creation of the order, so a failed payment does not extend them.
    // A paid order can no longer expire.
    if (isUnpaid(order) && now >= order.created_at + PAYABLE_MS) order.state = 'expired'
    // Paid at 10 000, an order waits at 11 499 and is fulfilled at 11 500. A paid order must have
    // paid_at set, as null would count as 0 here.
    if (order.state !== 'paid' || now < order.paid_at! + FULFILLMENT_MS) continue
    // The new state makes the next call skip this order, so its credits are granted once.
    order.state = 'fulfilled'
    // Taken from the payment and not from now, so that a late call records the same moment as a
    // punctual one.
    order.fulfilled_at = order.paid_at! + FULFILLMENT_MS
    const grant = { source: 'order', reference: order.order_no, credits: order.credits } as const
    grantCredits({ billing, account }, order.fulfilled_at, { ...grant, expires_at: order.credits_expire_at })
    if (findProduct(order.product_key)?.type === 'subscription') {
      billing.subscriptions.unshift({
        subscription_id: `subscription_${randomUUID()}`,
        product_key: order.product_key,
        status: 'active',
        started_at: order.fulfilled_at,
      })
    }
  }
  // Runs after the orders, so a grant made just above whose time is already over is taken back in
  // the same call.
  for (const grant of billing.grants) {
    if (grant.expired || !grant.expires_at || now < Date.parse(grant.expires_at)) continue
    grant.expired = true
    // Credits already spent are not claimed back: with a grant of 500 and 300 left, 300 are taken.
    // A balance below zero stays as it is.
    account.credits_remaining -= Math.max(0, Math.min(grant.credits, account.credits_remaining))
  }
}

export function grantCredits(
  { billing, account }: Pick<World, 'billing' | 'account'>,
  now: number,
  grant: Pick<Grant, 'source' | 'reference' | 'credits' | 'expires_at'> & { idempotency_key?: string },
) {
  account.credits_remaining += grant.credits
  // The grant is spread last, so a key that the caller passes replaces the default.
  billing.grants.unshift({ id: randomUUID(), granted_at: now, expired: false, idempotency_key: '', ...grant })
  return billing.grants[0]!
}

/**
 * A failed payment leaves the order open for another try.
 */
export const isUnpaid = ({ state }: Order) => state === 'pending_payment' || state === 'payment_failed'

type NewOrder = Pick<Order, 'product_key' | 'payment_method' | 'amount_minor' | 'credits' | 'idempotency_key'> &
  Partial<Order>

/** The same key gives the same order, however often it is sent. */
export function placeOrder({ billing }: World, now: number, order: NewOrder): Order {
  // Only the key is compared, so a repeat gets the first order even if it asks for another product
  // or that order is over.
  const known = billing.orders.find(({ idempotency_key }) => idempotency_key === order.idempotency_key)
  if (known) return known
  billing.orders.unshift({
    order_no: `SR${new Date(now).toISOString().slice(0, 10).replaceAll('-', '')}${randomBytes(4).toString('hex').toUpperCase()}`,
    currency: order.payment_method === 'wxpay' ? 'CNY' : 'USD',
    state: 'pending_payment',
    created_at: now,
    paid_at: null,
    fulfilled_at: null,
    credits_expire_at: null,
    checkout_token: randomUUID(),
    ...order,
  })
  return billing.orders[0]!
}

export function findOrder({ billing }: World, orderNo: string | undefined): Order {
  const order = billing.orders.find(({ order_no }) => order_no === orderNo)
  if (!order) throw new BackendError('account.billing.resource_not_found', 'There is no such order.')
  return order
}

/** Only an unpaid order can be paid, tried again or called off. */
export function unpaidOrder(world: World, orderNo: string | undefined): Order {
  const order = findOrder(world, orderNo)
  if (isUnpaid(order)) return order
  throw new BackendError('account.billing.order_state_changed', 'The order is no longer open.', {
    status: 409,
    code: 1214,
  })
}

const time = (value: number | null) => (value === null ? null : new Date(value).toISOString())

export function orderRecord(order: Order, language: string) {
  const product = findProduct(order.product_key)
  // Only these two states are renamed for status; others pass unchanged, and billing_status keeps
  // the state as stored.
  const shown = { fulfilled: 'completed', closed: 'cancelled' } as const
  return {
    order_no: order.order_no,
    type: product?.type === 'subscription' ? 'subscription' : 'topup',
    product_type: product?.type ?? 'grant',
    product_key: order.product_key,
    display_name: product ? textIn(product.name, language) : '',
    status: shown[order.state as keyof typeof shown] ?? order.state,
    billing_status: order.state,
    payment_method: order.payment_method,
    ...(order.currency === 'USD' ? { amount_usd_minor: order.amount_minor } : { amount_minor: order.amount_minor }),
    payment_currency: order.currency,
    currency: order.currency,
    credit_delta: order.credits,
    created_at: time(order.created_at),
    paid_at: time(order.paid_at),
    fulfilled_at: time(order.fulfilled_at),
  }
}

/** As for an order, with the way to pay it. */
export function checkoutRecord(order: Order, language: string, origin: string) {
  const page = `${origin}/simulated-checkout/${order.checkout_token}`
  // Once the order is not unpaid, the last spread adds nothing and the record has no payment page.
  return {
    ...orderRecord(order, language),
    cancelable: isUnpaid(order),
    retryable: isUnpaid(order),
    ...(isUnpaid(order) && (order.payment_method === 'wxpay' ? { wx_pay_qr: page } : { checkout_url: page })),
  }
}

export function redemptionRecord(grant: Grant) {
  return {
    id: grant.id,
    type: 'redemption',
    status: 'granted',
    code: grant.reference,
    credit_delta: grant.credits,
    created_at: time(grant.granted_at),
    granted_at: time(grant.granted_at),
  }
}

/**
 * The status relies on the flag that settleBilling sets, not on a comparison of expires_at with
 * the clock.
 */
export function grantRecord(grant: Grant) {
  return {
    grant_id: grant.id,
    status: grant.expired ? 'expired' : 'active',
    amount: grant.credits,
    granted_at: time(grant.granted_at),
    expires_at: grant.expires_at,
  }
}

/**
 * Credits are stored in ledger units: 500 as shown are 500 × 684.93 = 342465.
 */
export const SIMULATED_CODES = [
  { code: 'SIMULATED-500', credits: ledgerPrice(500), days: 30, over: false },
  { code: 'SIMULATED-EXPIRED', credits: ledgerPrice(500), days: 30, over: true },
] as const
