/*
 * Builds a billing history on top of an empty one: two orders for the same product and a gift.
 * Their times are counted back from one reading of the clock, so they keep their distances
 * whenever the world is made.
 */
import { newBilling } from '../account/billing'
import { findProduct } from '../account/billing-catalog'
import { ledgerPrice } from '../account/cloud-gpus'
import type { Billing, Grant, Order } from '../world/world'

const DAY_MS = 24 * 3600 * 1000

/** What the account has bought, called off and been given before. */
export function pastBilling(): Billing {
  const now = Date.now()
  const order = (order_no: string, product_key: string, days: number, state: 'fulfilled' | 'closed'): Order => {
    // The key must be in the catalogue, or reading its price throws.
    const product = findProduct(product_key)!
    const created_at = now - days * DAY_MS
    // A fulfilled order was paid a minute after it was made, while a closed one has neither a
    // payment nor a fulfilment time.
    const paid_at = state === 'fulfilled' ? created_at + 60_000 : null
    return {
      order_no,
      product_key,
      payment_method: 'braintree',
      currency: 'USD',
      amount_minor: product.dollars,
      credits: ledgerPrice(product.credits),
      state,
      created_at,
      paid_at,
      fulfilled_at: paid_at,
      credits_expire_at: null,
      idempotency_key: order_no,
      checkout_token: order_no,
    }
  }
  // Given 40 days ago and valid for another 20, so it is still usable in a new world.
  const gift: Grant = {
    id: '5f0c1a52-8f5e-4f0e-9a43-0b7f0d3b6a10',
    source: 'redemption',
    reference: 'SIMULATED-GIFT',
    credits: ledgerPrice(300),
    granted_at: now - 40 * DAY_MS,
    expires_at: new Date(now + 20 * DAY_MS).toISOString(),
    expired: false,
    idempotency_key: '',
  }
  return {
    ...newBilling(),
    orders: [
      order('SRSIMULATED0002', 'credits_starter', 9, 'closed'),
      order('SRSIMULATED0001', 'credits_starter', 60, 'fulfilled'),
    ],
    grants: [gift],
  }
}
