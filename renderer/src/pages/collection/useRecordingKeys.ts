import { type MouseEvent, useEffect, useEffectEvent } from 'react'
import { isComposingKeyboardEvent } from '../../shared/kit/keyboard'
import { collectionRecordingCanAdvance, collectionRecordingCanRerecord } from './activeRecordingViewModel'
import type { RecordingWork } from './useRecordingWork'

/** What lies above the stage has the first Escape; the next one stops. */
const ABOVE_THE_STAGE = '[aria-modal="true"], [aria-expanded="true"]'

/** The operator's hands are on the arm: one key goes on, one repeats, one stops. */
export function useRecordingKeys({ state, activeId, unseenId, held, starting, stop, control }: RecordingWork) {
  const press = useEffectEvent((event: KeyboardEvent) => {
    const target = event.target instanceof HTMLElement ? event.target : document.body
    const isTyping = target.isContentEditable || target.matches('input, textarea, select')
    if (held || isTyping || isComposingKeyboardEvent(event) || document.querySelector(ABOVE_THE_STAGE)) return
    if (event.key === 'Escape') {
      event.preventDefault()
      if (!event.repeat) void stop()
      return
    }
    // Together with these, the keys belong to the browser or to an input method.
    if (event.ctrlKey || event.altKey || event.metaKey || event.shiftKey) return
    if (!state.active || target.closest('button, a')) return
    const isAdvance = event.key === 'ArrowRight' || event.key === ' '
    if (isAdvance ? !collectionRecordingCanAdvance(state.active) : event.key !== 'ArrowLeft') return
    if (!isAdvance && !collectionRecordingCanRerecord(state.active)) return
    event.preventDefault()
    // A key that is held down would run through the phases.
    if (!event.repeat) void control(isAdvance ? 'advance' : 'rerecord')
  })

  const listening = starting || activeId !== '' || unseenId !== ''
  useEffect(() => {
    if (!listening) return
    const listener = (event: KeyboardEvent) => press(event)
    // Before what lies above the stage: closing it must not make it look as if it had never been there.
    window.addEventListener('keydown', listener, true)
    return () => window.removeEventListener('keydown', listener, true)
  }, [listening])
}

/** For buttons beside the keys: one with the focus would take them for itself after a click. */
export const leaveFocus = (event: MouseEvent) => event.preventDefault()
