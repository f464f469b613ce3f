import { api } from '../../../shared/api'
import type { JsonObject } from '../../../shared/records/record'
import { billingOrderListIdentity } from './billingOrder'
import { billingRows } from './useBillingDetails'

/** What has come to the history since it was read, newest first; nothing when it had not been read. */
export async function newBillingRecords(known: JsonObject[] | null): Promise<JsonObject[]> {
  if (!known) return []
  const ids = known.map(billingOrderListIdentity)
  return billingRows(await api.getBillingOrders()).filter((order) => !ids.includes(billingOrderListIdentity(order)))
}
