import { useEffect, useRef } from 'react'

/** For the button of a dialog's next step: a button that is disabled while it works, or goes, takes the focus along. */
export function useNextStepFocus(state: unknown) {
  const button = useRef<HTMLButtonElement>(null)
  const last = useRef(state)
  useEffect(() => {
    if (last.current !== state && document.activeElement === document.body) button.current?.focus()
    last.current = state
  }, [state])
  return button
}
