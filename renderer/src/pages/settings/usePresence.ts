import { useEffect, useRef } from 'react'

/** Whether the component is still on the screen. */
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
