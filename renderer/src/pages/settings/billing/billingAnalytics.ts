/*
 * Reports the placing of an order and its end as a pair, with the set of open orders as the link
 * between them. An order that is still open is not reported as placed again.
 */
import { trackAnalyticsEvent } from '../../../shared/desktop/analytics'

/** Orders that were reported as placed and not yet as ended. They outlive the screen, not the page. */
const openOrders = new Set<string>()

const trimmed = (value: unknown) => (typeof value === 'string' ? value.trim() : '')

export function trackServicePurchase(orderId: unknown, sku: unknown): void {
  const order_id = trimmed(orderId)
  const product = trimmed(sku)
  if (!order_id || !product || openOrders.has(order_id)) return
  openOrders.add(order_id)
  trackAnalyticsEvent('service_purchase', { order_id, sku: product })
}

export const trackServicePurchaseSuccess = (orderId: unknown) => closeOrder('service_purchase_success', orderId)
export const trackCancelOrder = (orderId: unknown) => closeOrder('cancel_order', orderId)

function closeOrder(event: 'service_purchase_success' | 'cancel_order', orderId: unknown) {
  const order_id = trimmed(orderId)
  // delete returns true only if the id was in the set, so a second end, or one without a reported
  // start, sends nothing.
  if (openOrders.delete(order_id)) trackAnalyticsEvent(event, { order_id })
}
