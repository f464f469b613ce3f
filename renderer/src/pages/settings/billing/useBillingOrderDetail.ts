import { useEffect, useState } from 'react'
import { ApiError, api, describeApiError } from '../../../shared/api'
import { asRecord, type JsonObject } from '../../../shared/records/record'
import {
  billingOrderDetailFromHistoryItem,
  billingOrderHasRemoteDetail,
  billingOrderState,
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

  const orderNo = detail?.kind === 'order' ? detail.orderNo : ''
  const listedState = billingOrderState(findBillingOrderHistoryItem(orders, orderNo) ?? {})
  // The list is read again when the operator comes back from paying, and what it says must not differ from this.
  useEffect(() => {
    if (!orderNo || !listedState) return
    api.getBillingOrder(orderNo).then(
      (answer) =>
        setDetail((shown) =>
          shown?.orderNo === orderNo && shown.status === 'ready' ? { ...shown, order: asRecord(answer) } : shown,
        ),
      () => {}, // What was read before stays; opening the order says why it cannot be read.
    )
  }, [orderNo, listedState])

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
