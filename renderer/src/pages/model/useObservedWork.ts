import { useCallback, useEffect, useRef, useState } from 'react'
import { describeApiError } from '../../shared/api'
import { useSilentObservation } from '../../shared/hooks/useSilentObservation'

export const OBSERVATION_INTERVAL_MS = 2500

interface ObservedWorkOptions<Seen> {
  /** What is watched; empty for nothing. */
  watchedId: string
  read: (id: string) => Promise<Seen>
  onSeen: (seen: Seen) => void
}

type Outcome<Value> = { ok: true; value: Value } | { ok: false; message: string }

/**
 * Looks at a piece of background work now and then, between the operator's own requests about it. Whatever something
 * newer has overtaken is dropped.
 */
export function useObservedWork<Seen>({ watchedId, read, onSeen }: ObservedWorkOptions<Seen>) {
  const [error, setError] = useState('')
  // Kept outside the drawing cycle, so that an answer knows at once whether it comes too late.
  const generation = useRef(0)
  const requestPending = useRef(false)
  const latest = useRef({ watchedId, read, onSeen })
  useEffect(() => {
    latest.current = { watchedId, read, onSeen }
  })

  const observe = useCallback(async () => {
    if (requestPending.current) return
    const { watchedId, read } = latest.current
    const begun = generation.current
    const isOvertaken = () => generation.current !== begun || latest.current.watchedId !== watchedId
    try {
      const seen = await read(watchedId)
      if (isOvertaken()) return
      setError('')
      latest.current.onSeen(seen)
    } catch (failure) {
      if (!isOvertaken()) setError(describeApiError(failure))
    }
  }, [])
  useSilentObservation(watchedId !== '', OBSERVATION_INTERVAL_MS, observe)

  /** Makes everything that is under way count no more. */
  const invalidate = useCallback(() => {
    generation.current++
    requestPending.current = false
    setError('')
  }, [])

  /** Sends a request of the operator; null when it was overtaken. */
  async function request<Value>(send: () => Promise<Value>): Promise<Outcome<Value> | null> {
    invalidate()
    const begun = generation.current
    requestPending.current = true
    const outcome: Outcome<Value> = await send().then(
      (value) => ({ ok: true, value }),
      (failure) => ({ ok: false, message: describeApiError(failure) }),
    )
    if (generation.current !== begun) return null
    requestPending.current = false
    return outcome
  }

  return { error, invalidate, request }
}
