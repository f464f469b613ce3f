import { LoaderCircle, Square } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { useT } from '../i18n'
import { Button } from '../kit/Button'
import { DOUBLE_CLICK_MS, useUnconfirmedStop } from './armStop'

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
  const pressedAt = useRef(Number.NEGATIVE_INFINITY)

  function press() {
    // The stop may be confirmed between the two clicks of a double click.
    if (performance.now() - pressedAt.current < DOUBLE_CLICK_MS) return
    pressedAt.current = performance.now()
    onStop()
  }

  useEffect(() => {
    // The button that started the machine has gone with the focus; the keyboard is now at the stop.
    if (!leavesKeysFree && document.activeElement === document.body) button.current?.focus({ preventScroll: true })
  }, [leavesKeysFree])

  return (
    <span className="stop-place" data-label={label} data-doubt={t('arm.stop.unconfirmed')}>
      <Button
        ref={button}
        variant="danger"
        className="stop-button stop-button--in-reach"
        icon={stopping ? <LoaderCircle className="spinner" aria-hidden /> : <Square fill="currentColor" aria-hidden />}
        aria-busy={stopping}
        data-leaves-keys={leavesKeysFree}
        aria-label={label}
        aria-description={unconfirmed ? t('arm.stop.unconfirmed') : undefined}
        onClick={press}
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
