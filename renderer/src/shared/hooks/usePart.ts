import { useCallback, useRef, useState } from 'react'
import { hasResourceWarning, loadOptionalResources } from '../api/tolerant'
import { type ResourceReloadResult, useResource } from './useResource'
import { useSilentObservation } from './useSilentObservation'

const REREAD_MS = 5000

interface Reading<Value> {
  /** As the backend told it last; until it has, what stands for nothing. */
  value: Value
  /** The last reading failed, or brought only a part of it. */
  missing: boolean
  /** What the backend said of that; else empty. */
  warning: string
}

/** One of the things that a screen reads. What needs it waits for it, and nothing else does. */
export interface Part<Value> extends Reading<Value> {
  loading: boolean
  /** Reads again, and leaves the screen as it is meanwhile. */
  reload: () => Promise<ResourceReloadResult<Reading<Value>>>
}

/** Reads a part of a screen's data, and reads it again by itself as long as it is not whole. */
export function usePart<Value>(
  name: string,
  load: () => Promise<unknown>,
  read: (answer: unknown) => Value,
  inputs: readonly (string | number | boolean)[] = [],
): Part<Value> {
  const [nothing] = useState(() => read(undefined))
  const known = useRef({ subject: '', value: nothing })
  const subject = JSON.stringify(inputs)
  const { status, data, reload } = useResource(async () => {
    const { [name]: answer, warnings } = await loadOptionalResources({ [name]: load }, { [name]: null })
    // What cannot be read again has not gone, as long as it is about the same.
    if (answer !== null) known.current = { subject, value: read(answer) }
    const { value } = known.current.subject === subject ? known.current : { value: nothing }
    return { value, missing: hasResourceWarning(warnings, name), warning: warnings[0]?.message ?? '' }
  }, inputs)
  const reloadSilently = useCallback(() => reload({ silent: true }), [reload])
  const { value, missing, warning } = data ?? { value: nothing, missing: false, warning: '' }
  useSilentObservation(warning !== '', REREAD_MS, reloadSilently)
  return { value, loading: status !== 'ready', missing, warning, reload: reloadSilently }
}
