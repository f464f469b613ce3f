import { useCallback, useEffect, useEffectEvent, useRef } from 'react'
import { useReturnToWindow } from '../../../shared/hooks/useReturnToWindow'
import { useSilentObservation } from '../../../shared/hooks/useSilentObservation'
import { billingOrderState } from './billingOrder'
import type { BillingList } from './useBillingDetails'

/** To be paid, or paid and on the way to the balance. */
const UNSETTLED = [...['created', 'pending_payment', 'payment_failed', 'pending'], ...['paid', 'fulfilling', 'review']]
const LOOK_INTERVAL_MS = 5000

interface Dependencies {
  /** Billing is what the operator sees. */
  active: boolean
  orders: BillingList
  reloadOrders: () => Promise<unknown>
  /** Reads the orders, and the balance that they move. */
  reload: () => void
}

/** An order may be paid in the browser or by a phone: looks at the list as long as one is open, and then at the balance. */
export function useUnsettledOrders({ active, orders: { rows, available }, reloadOrders, reload }: Dependencies) {
  const states = available ? rows.map(billingOrderState) : null
  const isUnsettled = states?.some((state) => UNSETTLED.includes(state)) ?? false

  const look = useCallback(async () => {
    if (document.visibilityState === 'visible') await reloadOrders()
  }, [reloadOrders])
  useSilentObservation(active && isUnsettled, LOOK_INTERVAL_MS, look)
  useReturnToWindow(() => {
    if (isUnsettled) reload()
  })

  const known = useRef<string | null>(null)
  const news = states?.join() ?? null
  const readAgain = useEffectEvent(reload)
  useEffect(() => {
    if (news === null) return
    if (known.current !== null && known.current !== news) readAgain()
    known.current = news
  }, [news])
}
