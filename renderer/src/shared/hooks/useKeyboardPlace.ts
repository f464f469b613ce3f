import { useEffect } from 'react'

const LOOK_MS = 100
/** A button that rests longer than this, without being at work, waits for what it has begun. */
const REST_LIMIT_MS = 2000
/** Where the keyboard goes on, in the order of preference. */
const HEADLINES = [
  'main .stop-button:not([data-leaves-keys="true"])',
  'main :is(.readout, p[tabindex="-1"])',
  'main :is(h1, h2)[tabindex="-1"]',
  'main :is(h1, h2):not(.visually-hidden)',
]

/**
 * Keeps the keyboard's place on every screen. A button that is disabled while it works gets the focus back; when it has
 * gone with its step, its dialog or its screen, the keyboard goes on from the headline of what is there now.
 */
export function useKeyboardPlace(): void {
  useEffect(() => {
    let last: HTMLElement | null = null
    let restsSince = 0

    function remember({ target }: FocusEvent) {
      last = target instanceof HTMLElement ? target : null
      restsSince = 0
    }
    /** A press beside everything leaves the last place on purpose. */
    function forget() {
      setTimeout(() => {
        if (document.activeElement === document.body) last = null
      })
    }
    function look() {
      if (!last || document.activeElement !== document.body || document.querySelector('[aria-modal="true"]')) return
      if (!last.isConnected) return focusHeadline()
      if (!last.matches(':disabled')) return last.focus({ preventScroll: true })
      if (!last.matches('button:not([aria-busy="true"])')) restsSince = 0
      else if (restsSince === 0) restsSince = performance.now()
      else if (performance.now() - restsSince > REST_LIMIT_MS) focusHeadline()
    }

    document.addEventListener('focusin', remember)
    document.addEventListener('mousedown', forget)
    const timer = setInterval(look, LOOK_MS)
    return () => {
      document.removeEventListener('focusin', remember)
      document.removeEventListener('mousedown', forget)
      clearInterval(timer)
    }
  }, [])
}

function focusHeadline() {
  const headline = HEADLINES.map((selector) => document.querySelector<HTMLElement>(selector)).find(Boolean)
  if (!headline) return // The screen is still being read.
  // Set, it makes focusable what is not.
  if (headline.tabIndex < 0) headline.tabIndex = -1
  headline.focus({ preventScroll: true })
}
