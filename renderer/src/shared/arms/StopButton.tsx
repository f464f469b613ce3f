import { LoaderCircle, Square } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { Button } from '../kit/Button'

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
  const button = useRef<HTMLButtonElement>(null)
  useEffect(() => {
    // The button that started the machine has gone with the focus; the keyboard is now at the stop.
    if (!leavesKeysFree && document.activeElement === document.body) button.current?.focus({ preventScroll: true })
  }, [leavesKeysFree])

  return (
    <Button
      ref={button}
      variant="danger"
      className="stop-button stop-button--in-reach"
      icon={stopping ? <LoaderCircle className="spinner" aria-hidden /> : <Square fill="currentColor" aria-hidden />}
      aria-busy={stopping}
      onClick={() => onStop()}
    >
      {label}
    </Button>
  )
}
