import { useEffect, useRef } from 'react'

/**
 * Calls `observe` again and again while enabled, each time one interval after the last call has settled, so that calls
 * never overlap. Keep `observe` stable: a new one begins a new interval.
 */
export function useSilentObservation(enabled: boolean, intervalMs: number, observe: () => unknown): void {
  // Outlives a cycle, because an observation may.
  const observing = useRef(false)

  useEffect(() => {
    if (!enabled) return
    let stopped = false
    let timer = setTimeout(tick, intervalMs)

    async function tick() {
      const isFree = !observing.current
      try {
        if (isFree) {
          observing.current = true
          await observe()
        }
      } finally {
        if (isFree) observing.current = false
        if (!stopped) timer = setTimeout(tick, intervalMs)
      }
    }

    return () => {
      stopped = true
      clearTimeout(timer)
    }
  }, [enabled, intervalMs, observe])
}
