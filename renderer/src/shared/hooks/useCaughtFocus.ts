import { type RefObject, useEffect, useRef } from 'react'

/**
 * For the heading or the state word of a screen, which needs a `tabIndex` of -1: the keyboard goes on from there when a
 * new step has taken away what had the focus. Nothing in use ever loses it.
 */
export function useCaughtFocus<Target extends HTMLElement>(step: unknown): RefObject<Target | null> {
  const target = useRef<Target>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new step may have taken the focus away.
  useEffect(() => {
    // A dialog that closes with the same step gives the focus back first.
    const timer = setTimeout(() => {
      if (document.activeElement === document.body) target.current?.focus({ preventScroll: true })
    })
    return () => clearTimeout(timer)
  }, [step])
  return target
}
