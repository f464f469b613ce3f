import { useEffect, useRef } from 'react'
import { returnFocus } from '../../shared/kit/openDialogs'

const isUsable = (element: HTMLElement) => element.isConnected && !element.matches(':disabled')

/**
 * Keeps the keyboard's place on the screen. A button that is disabled while it works, or goes with its step, takes the
 * focus along: it gets it back, or else the state or heading of what is there now has it.
 */
export function useKeptFocus(busy: boolean) {
  const last = useRef<HTMLElement | null>(null)

  // After every drawing: the work that a button began may take it away long after the press.
  useEffect(() => {
    if (busy || !last.current || document.activeElement !== document.body) return
    returnFocus(isUsable(last.current) ? last.current : null)
  })

  return {
    onFocus: ({ target }: { target: HTMLElement }) => {
      last.current = target
    },
    onBlur: ({ target }: { target: HTMLElement }) => {
      if (!isUsable(target)) return
      // Left on purpose, by a click beside it, unless it is only about to go.
      setTimeout(() => {
        if (last.current === target && isUsable(target)) last.current = null
      })
    },
  }
}
