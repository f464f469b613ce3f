import { asRecord, firstPresent, type JsonObject } from '../../../shared/records/record'
import { signedNumber } from './billingAmounts'
import { billingOrderListIdentity, lowerText } from './billingOrder'

/** A charge of a saved card whose outcome is not known yet, with how things stood before it. */
export interface OpenCharge {
  /** Sent again with a second try, so that a backend that minds it charges once. */
  idempotencyKey: string
  /** In the ledger's unit; null when it had not been read. */
  balance: number | null
  /** The numbers of the orders; null when they had not been read. */
  orders: string[] | null
}

/** Kept beyond the screen and the page: leaving either does not undo a charge. */
export function openChargeOf(accountId: string, packageId: string) {
  const storage = window.localStorage
  const key = `vantorel.robotics.charge.${accountId}.${packageId}`
  return {
    read(): OpenCharge | null {
      const text = storage.getItem(key)
      return text === null ? null : (JSON.parse(text) as OpenCharge)
    },
    keep: (charge: OpenCharge) => storage.setItem(key, JSON.stringify(charge)),
    settle: () => storage.removeItem(key),
  }
}

const UNPAID = ['created', 'pending_payment', 'payment_failed', 'failed', 'closed', 'cancelled', 'canceled', 'expired']

/** Whether the credits, or a new paid order, show that a charge went through after all. */
export function isCharged(
  { balance, orders }: OpenCharge,
  packageId: string,
  account: unknown,
  ordersNow: JsonObject[],
) {
  const balanceNow = signedNumber(firstPresent(asRecord(account), 'creditsRemaining', 'credits_remaining'))
  if (balance !== null && balanceNow !== null && balanceNow > balance) return true
  return ordersNow.some(
    (order) =>
      orders?.includes(billingOrderListIdentity(order)) === false &&
      firstPresent(order, 'product_key', 'productKey') === packageId &&
      !UNPAID.includes(lowerText(order, 'billing_status', 'billingStatus') || lowerText(order, 'status')),
  )
}
