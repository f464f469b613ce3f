import type { KeyboardEvent as ReactKeyboardEvent } from 'react'
import { isInUnreadDialog } from './openDialogs'

/** Whether an input method is composing: its Enter and Escape belong to it, not to us. */
export function isComposingKeyboardEvent(event: KeyboardEvent | ReactKeyboardEvent): boolean {
  return ('nativeEvent' in event ? event.nativeEvent : event).isComposing
}

/** An Enter that is held down, or pressed twice at once, does not go on to answer the question that it opened. */
export function submitOnEnter(event: ReactKeyboardEvent, submit: () => unknown): void {
  if (event.key !== 'Enter' || isComposingKeyboardEvent(event)) return
  event.preventDefault()
  if (!event.repeat && !isInUnreadDialog(event.currentTarget)) submit()
}

/** The same for buttons, links and forms: the browser presses or sends them again and again while Enter is held down. */
export function pressOnceWhileEnterIsHeld(): void {
  window.addEventListener('keydown', (event) => {
    const isWriting = event.target instanceof HTMLTextAreaElement
    if (event.key === 'Enter' && event.repeat && !isWriting) event.preventDefault()
  })
}
