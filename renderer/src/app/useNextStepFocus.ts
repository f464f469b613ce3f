import { useEffect, useRef } from 'react'

/** For the button of a dialog's next step: a button that is disabled while it works, or goes, takes the focus along. */
export function useNextStepFocus(state: unknown) {
  const button = useRef<HTMLButtonElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new state may have taken the focus away.
  useEffect(() => {
    if (document.activeElement === document.body) button.current?.focus()
  }, [state])
  return button
}
