import { type MouseEvent, useEffect, useEffectEvent } from 'react'
import { isComposingKeyboardEvent } from '../../shared/kit/keyboard'
import { collectionRecordingCanAdvance, collectionRecordingCanRerecord } from './activeRecordingViewModel'
import type { RecordingWork } from './useRecordingWork'

/** The operator's hands are on the arm: one key goes on, one repeats, one stops. */
export function useRecordingKeys({ state, activeId, held, starting, stop, control }: RecordingWork) {
  const press = useEffectEvent((event: KeyboardEvent) => {
    const target = event.target instanceof HTMLElement ? event.target : document.body
    const isTyping = target.isContentEditable || target.matches('input, textarea, select')
    if (held || isTyping || isComposingKeyboardEvent(event)) return
    if (event.key === 'Escape') {
      event.preventDefault()
      if (!event.repeat) void stop()
      return
    }
    if (!state.active || target.closest('button, a, [aria-modal]')) return
    const isAdvance = event.key === 'ArrowRight' || event.key === ' '
    if (isAdvance ? !collectionRecordingCanAdvance(state.active) : event.key !== 'ArrowLeft') return
    if (!isAdvance && !collectionRecordingCanRerecord(state.active)) return
    event.preventDefault()
    // A key that is held down would run through the phases.
    if (!event.repeat) void control(isAdvance ? 'advance' : 'rerecord')
  })

  const listening = starting || activeId !== ''
  useEffect(() => {
    if (!listening) return
    const listener = (event: KeyboardEvent) => press(event)
    // Before any dialog: its own Escape must not take the stop away.
    window.addEventListener('keydown', listener, true)
    return () => window.removeEventListener('keydown', listener, true)
  }, [listening])
}

/** For buttons beside the keys: one with the focus would take them for itself after a click. */
export const leaveFocus = (event: MouseEvent) => event.preventDefault()
