import { LoaderCircle, Square } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { useT } from '../i18n'
import { Button } from '../kit/Button'
import { useUnconfirmedStop } from './armStop'

const FOCUS_LOOK_MS = 100
const FOCUS_LIMIT_MS = 3000

interface StopButtonProps {
  label: string
  /** A stop is under way. The button stays within reach: a stop that got lost is simply asked for again. */
  stopping: boolean
  onStop: () => unknown
  /** For a screen whose own keys command the machine: a focused button would take the space bar for itself. */
  leavesKeysFree?: boolean
}

/** Stops a machine that moves. It is never disabled, and lies above every dialog that opens in the meantime. */
export function StopButton({ label, stopping, onStop, leavesKeysFree = false }: StopButtonProps) {
  const t = useT()
  const unconfirmed = useUnconfirmedStop()
  const button = useRef<HTMLButtonElement>(null)
  useEffect(() => {
    if (leavesKeysFree) return
    const asked = performance.now()
    const timer = setInterval(takeFocus, FOCUS_LOOK_MS)
    takeFocus()

    /** What started the machine takes the focus along when it goes, which may be a moment later. */
    function takeFocus() {
      const isLost = document.activeElement === document.body
      if (isLost) button.current?.focus({ preventScroll: true })
      if (isLost || performance.now() - asked > FOCUS_LIMIT_MS) clearInterval(timer)
    }
    return () => clearInterval(timer)
  }, [leavesKeysFree])

  return (
    <span className="stop-place" data-label={label} data-doubt={t('arm.stop.unconfirmed')}>
      <Button
        ref={button}
        variant="danger"
        className="stop-button stop-button--in-reach"
        icon={stopping ? <LoaderCircle className="spinner" aria-hidden /> : <Square fill="currentColor" aria-hidden />}
        aria-busy={stopping}
        aria-label={label}
        aria-description={unconfirmed ? t('arm.stop.unconfirmed') : undefined}
        onClick={() => onStop()}
      >
        <span data-doubt={t('arm.stop.unconfirmed')}>
          {label}
          {/* Until the backend has confirmed a stop, or the arm is seen to end, nobody may rely on it. */}
          {unconfirmed && <small>{t('arm.stop.unconfirmed')}</small>}
        </span>
      </Button>
    </span>
  )
}
