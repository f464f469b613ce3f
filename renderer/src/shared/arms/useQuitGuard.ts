import { useEffect, useId, useRef, useSyncExternalStore } from 'react'
import { holdWindow, letWindowGo, subscribeWindowHolder, windowHolder } from './quitGuard'

/**
 * Keeps the window open, and the page in it, while hardware works for this reason; null lets them go. A screen that is
 * lost in the meantime lets nothing go: it does not know how the hardware stands.
 */
export function useQuitGuard(reason: string | null): void {
  const owner = useId()
  const holds = useRef(false)
  useEffect(() => {
    if (reason !== null) holdWindow(owner, reason)
    else if (holds.current) letWindowGo(owner)
    holds.current = reason !== null
  }, [owner, reason])
}

/** Why the window is held; null when it is not. It stays held when the screen is lost that held it. */
export const useWindowHolder = () => useSyncExternalStore(subscribeWindowHolder, windowHolder)
