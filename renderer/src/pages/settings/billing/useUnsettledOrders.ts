import { useEffect, useEffectEvent, useRef } from 'react'
import { useReturnToWindow } from '../../../shared/hooks/useReturnToWindow'
import type { JsonObject } from '../../../shared/records/record'
import { billingOrderState } from './billingOrder'

const UNPAID = ['created', 'pending_payment', 'payment_failed', 'pending']
/** Paid, and on the way to the balance. */
const UNDER_WAY = ['paid', 'fulfilling', 'review']
const LOOK_INTERVAL_MS = 3000
const LOOKS = 10

/**
 * Reads again when the operator comes back from paying elsewhere, until the credits have arrived, and once more then: the
 * balance may have been read just before.
 */
export function useUnsettledOrders(orders: JsonObject[], reload: () => void) {
  const isUnderWay = orders.some((order) => UNDER_WAY.includes(billingOrderState(order)))
  const isUnsettled = isUnderWay || orders.some((order) => UNPAID.includes(billingOrderState(order)))
  const looks = useRef(0)
  const readAgain = useEffectEvent(reload)

  const wasUnsettled = useRef(false)
  useEffect(() => {
    if (wasUnsettled.current && !isUnsettled) readAgain()
    wasUnsettled.current = isUnsettled
  }, [isUnsettled])

  useReturnToWindow(() => {
    if (!isUnsettled) return
    looks.current = 0
    reload()
  })

  // biome-ignore lint/correctness/useExhaustiveDependencies: each new list is a reason to wait for the next one.
  useEffect(() => {
    if (!isUnderWay || looks.current >= LOOKS) return
    const timer = setTimeout(() => {
      looks.current++
      readAgain()
    }, LOOK_INTERVAL_MS)
    return () => clearTimeout(timer)
  }, [isUnderWay, orders])
}
