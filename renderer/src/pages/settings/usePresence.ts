import { useEffect, useRef } from 'react'

/**
 * Whether the component is still on the screen. Work that stops the backend outlives it: the screen is made anew when
 * the backend returns, and the outcome then needs another place.
 */
export function usePresence() {
  const present = useRef(false)
  useEffect(() => {
    present.current = true
    return () => {
      present.current = false
    }
  }, [])
  return present
}
