/*
 * Shows the question that holds back a navigation while a task runs. The navigation store supplies
 * the guard and the pending action; confirming asks the store to stop the task and leave,
 * cancelling drops the pending action.
 */
import { useState } from 'react'
import {
  cancelPendingActiveTaskNavigation,
  stopActiveTaskAndLeave,
  useActiveTaskNavigation,
} from '../shared/arms/activeTaskNavigation'
import { useT } from '../shared/i18n'
import { ConfirmDialog } from '../shared/kit/ConfirmDialog'

/** Asks before a running task is left: it is stopped first, or the operator stays. */
export function ActiveTaskNavigationModal() {
  // Three things must hold: a task is guarded, someone wants to leave it, and its stop is not
  // already waiting for a release. In that last state the action stays pending without a dialog.
  const { guard, pendingAction, awaitingRelease } = useActiveTaskNavigation()
  // By owner, so that no other task inherits what this one's stop came to.
  return (
    guard &&
    pendingAction &&
    !awaitingRelease && <StopTaskDialog key={guard.owner} task={guard.reason} bodyKey={guard.bodyKey} />
  )
}

interface StopTaskDialogProps {
  task: string
  bodyKey?: 'navigationGuard.body' | 'navigationGuard.bodyService'
}

function StopTaskDialog({ task, bodyKey = 'navigationGuard.body' }: StopTaskDialogProps) {
  const t = useT()
  const [busy, setBusy] = useState(false)
  const [stopFailed, setStopFailed] = useState(false)

  // The earlier failure is cleared first, so its message is not shown during a new attempt. A
  // falsy result brings it back and leaves the dialog open for another try.
  async function stopAndLeave() {
    setBusy(true)
    setStopFailed(false)
    setStopFailed(!(await stopActiveTaskAndLeave()))
    setBusy(false)
  }

  return (
    <ConfirmDialog
      title={t('navigationGuard.title')}
      hint={t('navigationGuard.hint')}
      onClose={cancelPendingActiveTaskNavigation}
      busy={busy}
      confirmTone="danger"
      stops
      confirmLabel={t(busy ? 'navigationGuard.stopping' : 'navigationGuard.confirm')}
      onConfirm={stopAndLeave}
    >
      <p>{t(bodyKey, { task })}</p>
      {stopFailed && (
        <p className="notice" data-tone="bad" role="alert">
          {t('navigationGuard.stopFailed')}
        </p>
      )}
    </ConfirmDialog>
  )
}
