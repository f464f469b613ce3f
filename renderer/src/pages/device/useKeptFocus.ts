import { useEffect, useRef } from 'react'

/**
 * Keeps the keyboard's place on the screen. A button that is disabled while it works, or goes with its step, takes the
 * focus along: it gets it back, or else the heading of what is there now has it.
 */
export function useKeptFocus(step: string, busy: boolean) {
  const screen = useRef<HTMLDivElement>(null)
  const last = useRef<HTMLElement | null>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new step may have taken the focus away.
  useEffect(() => {
    if (busy || !last.current || document.activeElement !== document.body) return
    const isThere = last.current.isConnected && !last.current.matches(':disabled')
    const next = isThere ? last.current : screen.current?.querySelector<HTMLElement>('h2')
    next?.focus({ preventScroll: true })
  }, [step, busy])

  return {
    ref: screen,
    onFocus: ({ target }: { target: HTMLElement }) => {
      last.current = target
    },
  }
}
