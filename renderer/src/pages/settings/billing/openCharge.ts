import { firstPresent, type JsonObject } from '../../../shared/records/record'

/** A charge of a saved card whose outcome is not known yet. */
export interface OpenCharge {
  /** Sent again with a second try, so that a backend that minds it charges once. */
  idempotencyKey: string
  /** When it was under way, in milliseconds of the clock. */
  startedAt: number
  endedAt: number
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

/** Billing may write whole seconds. */
const ROUNDING_MS = 1000

/**
 * The order that a charge has made. Only one for the same package from that very time counts: credits may rise, and
 * orders come, for many other reasons.
 */
export function findOrderOfCharge({ startedAt, endedAt }: OpenCharge, packageId: string, orders: JsonObject[]) {
  return orders.find((order) => {
    const createdAt = new Date(firstPresent(order, 'created_at', 'createdAt') as string | number).getTime()
    return (
      firstPresent(order, 'product_key', 'productKey') === packageId &&
      createdAt > startedAt - ROUNDING_MS &&
      createdAt < endedAt + ROUNDING_MS
    )
  })
}
