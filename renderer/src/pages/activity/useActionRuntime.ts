import { useCallback, useEffect, useReducer, useRef } from 'react'
import { api, describeApiError } from '../../shared/api'
import {
  type ActionRuntime,
  actionRuntimeObservationTransition,
  NOT_OBSERVED,
  readActionRuntime,
} from '../../shared/arms/actionRuntime'
import { useSilentObservation } from '../../shared/hooks/useSilentObservation'

export type ActionRuntimeObservation = ReturnType<typeof useActionRuntime>

/**
 * Looks at what the arm does for as long as the screen is open, also while it rests: something else than this screen
 * may move it.
 */
export function useActionRuntime() {
  const [observation, apply] = useReducer(actionRuntimeObservationTransition, NOT_OBSERVED)
  const generations = useRef(0)

  /** Null when the backend did not tell. */
  const refresh = useCallback(async (): Promise<ActionRuntime | null> => {
    const generation = ++generations.current
    try {
      const snapshot = readActionRuntime(await api.getActionRuntime())
      apply({ generation, snapshot })
      return snapshot
    } catch (error) {
      console.warn('[actions] the state of the arm could not be read', error)
      apply({ generation, error: describeApiError(error) })
      return null
    }
  }, [])
  useEffect(() => void refresh(), [refresh])
  useSilentObservation(true, 1000, refresh)

  return {
    observation,
    refresh,
    /** Takes what another answer told of the runtime. */
    show: (runtime: unknown) => apply({ generation: ++generations.current, snapshot: readActionRuntime(runtime) }),
    awaitTruth: () => apply({ generation: ++generations.current, awaitingTruth: true }),
  }
}
