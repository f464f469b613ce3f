import { firstPresent, type JsonObject } from '../../../shared/records/record'
import { billingOrderListIdentity, isRefund } from './billingOrder'

/** A charge of a saved card whose outcome is not known yet. */
export interface OpenCharge {
  /** Sent again with a second try, so that a backend that minds it charges once. */
  idempotencyKey: string
  /** The orders of the package from before the charge; missing when billing could not tell them. */
  ordersBefore?: string[]
}

/** Kept beyond the screen and the page: leaving either does not undo a charge. */
export function openChargeOf(accountId: string, packageId: string) {
  const storage = window.localStorage
  const key = `vantorel.robotics.charge.${accountId}.${packageId}`
  return {
    key,
    read(): OpenCharge | null {
      const text = storage.getItem(key)
      return text === null ? null : (JSON.parse(text) as OpenCharge)
    },
    keep: (charge: OpenCharge) => storage.setItem(key, JSON.stringify(charge)),
    settle: () => storage.removeItem(key),
  }
}

export const ordersOfPackage = (orders: JsonObject[], packageId: string) =>
  orders.filter((order) => firstPresent(order, 'product_key', 'productKey') === packageId && !isRefund(order))

/** What the charge has made. Without word of the orders before it, no order can be told to be its own. */
export const ordersOfCharge = ({ ordersBefore }: OpenCharge, packageOrders: JsonObject[]) =>
  ordersBefore ? packageOrders.filter((order) => !ordersBefore.includes(billingOrderListIdentity(order))) : []
