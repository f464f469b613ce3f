import type { KeyboardEvent as ReactKeyboardEvent } from 'react'

/** Whether an input method is composing: its Enter and Escape belong to it, not to us. */
export function isComposingKeyboardEvent(event: KeyboardEvent | ReactKeyboardEvent): boolean {
  return ('nativeEvent' in event ? event.nativeEvent : event).isComposing
}

export function submitOnEnter(event: ReactKeyboardEvent, submit: () => unknown): void {
  if (event.key !== 'Enter' || isComposingKeyboardEvent(event)) return
  event.preventDefault()
  submit()
}
