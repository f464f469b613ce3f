import { type RefObject, useEffect, useRef } from 'react'

/** Whether the component is still on the screen, for answers that may come after it has gone: then they change nothing. */
export function useShown(): RefObject<boolean> {
  const shown = useRef(false)
  useEffect(() => {
    shown.current = true
    return () => {
      shown.current = false
    }
  }, [])
  return shown
}
