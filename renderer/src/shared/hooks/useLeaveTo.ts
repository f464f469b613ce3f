import { useCallback, useEffect, useRef } from 'react'

/** Opens another screen at the end of work that took a while. An operator who has gone elsewhere meanwhile stays there. */
export function useLeaveTo(): (hash: string) => void {
  const shown = useRef(false)
  useEffect(() => {
    shown.current = true
    return () => {
      shown.current = false
    }
  }, [])
  return useCallback((hash: string) => {
    if (shown.current) window.location.hash = hash
  }, [])
}
