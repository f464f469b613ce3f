import { useState } from 'react'
import { ApiError, api, describeApiError } from '../../../shared/api'
import { asRecord, type JsonObject } from '../../../shared/records/record'
import {
  billingOrderDetailFromHistoryItem,
  billingOrderHasRemoteDetail,
  findBillingOrderHistoryItem,
} from './billingOrder'

export interface BillingOrderDetailState {
  orderNo: string
  status: 'loading' | 'ready' | 'error'
  /** A redemption is shown from the list; billing has no detail of it. */
  kind: 'order' | 'redemption'
  order: JsonObject
  error: string
}

/** The one order that fills the screen. An answer about another one never shows up in its place. */
export function useBillingOrderDetail(orders: JsonObject[]) {
  const [detail, setDetail] = useState<BillingOrderDetailState | null>(null)

  async function openBillingOrderDetail(orderNo: string) {
    if (!orderNo) return
    const row = findBillingOrderHistoryItem(orders, orderNo)
    const fromList = row && {
      orderNo,
      status: 'ready' as const,
      kind: 'redemption' as const,
      order: billingOrderDetailFromHistoryItem(row),
      error: '',
    }
    if (row && !billingOrderHasRemoteDetail(row)) {
      setDetail(fromList)
      return
    }
    const asked: BillingOrderDetailState = { orderNo, status: 'loading', kind: 'order', order: {}, error: '' }
    const settle = (next: BillingOrderDetailState | null) => setDetail((shown) => (shown === asked ? next : shown))
    setDetail(asked)
    try {
      const order = asRecord(await api.getBillingOrder(orderNo))
      settle({ ...asked, status: 'ready', order })
    } catch (error) {
      const isUnknown = error instanceof ApiError && error.status === 404
      settle(isUnknown ? fromList : { ...asked, status: 'error', error: describeApiError(error) })
    }
  }

  return { detail, openBillingOrderDetail, close: () => setDetail(null) }
}
