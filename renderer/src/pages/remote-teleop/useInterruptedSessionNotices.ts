import { type RefObject, useEffect, useEffectEvent, useRef } from 'react'
import type { RemoteTeleopSession } from '../../shared/api'
import { t } from '../../shared/i18n'
import { pushToast } from '../../shared/kit/toast'
import { remoteSessionList } from '../../shared/remoteSession'
import { interruptionText, isHardwareLoss, newlyInterruptedSessions } from './interruptedSessions'

/** The record of a session tells why the service stopped, but may come a little later. */
const INTERRUPTED_CAUSE_GRACE_MS = 5000

/**
 * Tells once why a session broke off, or at least that the service went off by itself. `closedHere` is set while the
 * screen itself turns it off.
 */
export function useInterruptedSessionNotices(
  records: unknown,
  serviceOn: boolean | null,
  closedHere: RefObject<boolean>,
): void {
  const previous = useRef<RemoteTeleopSession[]>([])
  const announced = useRef(new Set<string>())
  /** Whether this time of the open service has had its notice. */
  const hasTold = useRef(false)
  const wasOn = useRef<boolean | null>(null)

  const tell = useEffectEvent((endReason: string) => {
    const serviceStays = serviceOn === true && !isHardwareLoss(endReason)
    hasTold.current = !serviceStays
    pushToast(interruptionText(endReason, serviceStays, t), 'error')
  })

  useEffect(() => {
    if (!records) return
    const current = remoteSessionList(records)
    const interrupted = newlyInterruptedSessions(previous.current, current, announced.current)
    previous.current = current
    for (const session of interrupted) {
      announced.current.add(session.session_id)
      // An agent that had to be ended leaves a record of a fault, but the operator wanted it so.
      if (!closedHere.current) tell(session.end_reason)
    }
  }, [records, closedHere])

  useEffect(() => {
    const wentOff = wasOn.current === true && serviceOn === false
    const byItself = wentOff && !closedHere.current
    wasOn.current = serviceOn
    if (serviceOn) {
      hasTold.current = false
      closedHere.current = false
    }
    if (!byItself) return
    const grace = setTimeout(() => {
      if (!hasTold.current) tell('')
    }, INTERRUPTED_CAUSE_GRACE_MS)
    return () => clearTimeout(grace)
  }, [serviceOn, closedHere])
}
