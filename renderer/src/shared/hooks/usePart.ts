import { useCallback, useRef, useState } from 'react'
import { ApiError } from '../api'
import { hasResourceWarning, loadOptionalResources } from '../api/tolerant'
import { type ResourceReloadResult, useResource } from './useResource'
import { useSilentObservation } from './useSilentObservation'

const REREAD_MS = 5000
const UNREAD = Symbol('unread')

interface Reading<Value> {
  /** As the backend told it last; until it has, what stands for nothing. */
  value: Value
  /** The backend has told all of it, if perhaps not lately. */
  known: boolean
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

/**
 * Reads a part of a screen's data, and reads it again by itself as long as it is not whole; what needs a signed-in account
 * is not refused again and again.
 */
export function usePart<Value>(
  name: string,
  load: () => Promise<unknown>,
  read: (answer: unknown) => Value,
  inputs: readonly (string | number | boolean)[] = [],
): Part<Value> {
  const [nothing] = useState(() => ({ value: read(undefined), known: false }))
  const last = useRef({ subject: '', ...nothing })
  const subject = JSON.stringify(inputs)
  const { status, data, reload } = useResource(async () => {
    let needsAccount = false
    const attempt = () =>
      load().catch((error: unknown) => {
        needsAccount = error instanceof ApiError && error.status === 401
        throw error
      })
    const { [name]: answer, warnings } = await loadOptionalResources({ [name]: attempt }, { [name]: UNREAD })
    const missing = hasResourceWarning(warnings, name)
    if (answer !== UNREAD) last.current = { subject, value: read(answer), known: !missing }
    // What cannot be read again has not gone, as long as it is about the same.
    const { value, known } = last.current.subject === subject ? last.current : nothing
    return { value, known, missing, warning: warnings[0]?.message ?? '', needsAccount }
  }, inputs)
  const reloadSilently = useCallback(() => reload({ silent: true }), [reload])
  const { needsAccount, ...reading } = data ?? { ...nothing, missing: false, warning: '', needsAccount: false }
  useSilentObservation(reading.warning !== '' && !needsAccount, REREAD_MS, reloadSilently)
  return { ...reading, loading: status !== 'ready', reload: reloadSilently }
}
