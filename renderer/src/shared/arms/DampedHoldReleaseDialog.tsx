import { Check } from 'lucide-react'
import { useEffect, useId, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { api } from '../api'
import { isK330DmFollower, isK330RsFollower } from '../device/profiles'
import { setupRobotType } from '../device/setup'
import { useResource } from '../hooks/useResource'
import { useT } from '../i18n'
import { DeliberateButton } from '../kit/Button'
import { useDialogFocus } from '../kit/openDialogs'
import { asRecord } from '../records/record'
import { useReleaseBeforeLeaving } from './activeTaskNavigation'

/** Somebody holds the arm: a release without an answer is soon offered again. */
const LATE_MS = 5000

interface DampedHoldReleaseDialogProps {
  title: string
  body: string
  confirmLabel: string
  busy: boolean
  /** Null while nobody knows what to release. */
  onConfirm: (() => unknown) | null
}

/** Asks to let go of an arm that holds itself. There is no way around it: only the confirmed release ends it. */
export function DampedHoldReleaseDialog({ title, body, confirmLabel, busy, onConfirm }: DampedHoldReleaseDialogProps) {
  const t = useT()
  const titleId = useId()
  const bodyId = useId()
  const container = useRef<HTMLDivElement>(null)
  useDialogFocus(container)
  const robotType = setupRobotType(asRecord(useResource(api.getSetup, []).data))
  const isOnCan = isK330RsFollower(robotType) || isK330DmFollower(robotType)
  useReleaseBeforeLeaving()
  const isLate = useIsLate(busy)

  return createPortal(
    <div className="dialog-backdrop">
      <div
        ref={container}
        className="dialog"
        role="alertdialog"
        aria-modal
        aria-labelledby={titleId}
        aria-describedby={bodyId}
        tabIndex={-1}
      >
        <div className="dialog__header">
          <small>{t('device.teleop.dampedHold.eyebrow')}</small>
          {/* Not the button: whoever presses the stop's key once more must not let the arm drop. */}
          <h2 id={titleId} tabIndex={-1} data-autofocus>
            {title}
          </h2>
        </div>
        <div className="dialog__body">
          <p id={bodyId}>{body}</p>
          {isOnCan && <small>{t('device.teleop.dampedHold.detail')}</small>}
        </div>
        <div className="dialog__footer">
          <DeliberateButton
            variant="primary"
            icon={<Check aria-hidden />}
            busy={busy && !isLate}
            disabled={onConfirm === null}
            onClick={() => onConfirm?.()}
          >
            {confirmLabel}
          </DeliberateButton>
        </div>
      </div>
    </div>,
    document.body,
  )
}

function useIsLate(busy: boolean): boolean {
  const [isLate, setIsLate] = useState(false)
  useEffect(() => {
    if (!busy) return
    const timer = setTimeout(() => setIsLate(true), LATE_MS)
    return () => {
      clearTimeout(timer)
      setIsLate(false)
    }
  }, [busy])
  return isLate
}
