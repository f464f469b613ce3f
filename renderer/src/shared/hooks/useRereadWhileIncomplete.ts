import { useCallback } from 'react'
import type { Resource } from './useResource'
import { useSilentObservation } from './useSilentObservation'

const LOOK_MS = 5000

/** For a screen that shows what it has while a part of its data could not be read, and offers no other try itself. */
export function useRereadWhileIncomplete(isIncomplete: boolean, reload: Resource<unknown>['reload']): void {
  const look = useCallback(() => reload({ silent: true }), [reload])
  useSilentObservation(isIncomplete, LOOK_MS, look)
}
