import { useEffect, useRef } from 'react'

/** Whether somebody still waits for long work. Its dialog sets it; whoever has left the screen waits no more. */
export function useIsAwaited() {
  const isAwaited = useRef(false)
  useEffect(
    () => () => {
      isAwaited.current = false
    },
    [],
  )
  return isAwaited
}
