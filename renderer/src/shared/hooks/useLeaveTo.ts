import { useCallback } from 'react'
import { useShown } from './useShown'

/** Opens another screen at the end of work that took a while. An operator who has gone elsewhere meanwhile stays there. */
export function useLeaveTo(): (hash: string) => void {
  const shown = useShown()
  return useCallback(
    (hash: string) => {
      if (shown.current) window.location.hash = hash
    },
    [shown],
  )
}
