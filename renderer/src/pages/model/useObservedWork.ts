import { useCallback, useRef, useState } from 'react'
import { describeApiError } from '../../shared/api'
import { useFollowed } from '../../shared/hooks/useFollowed'

export const OBSERVATION_INTERVAL_MS = 2500

interface ObservedWorkOptions<Seen> {
  /** What is watched; empty for nothing. */
  watchedId: string
  read: (id: string) => Promise<Seen>
  onSeen: (seen: Seen) => void
}

type Outcome<Value> = { ok: true; value: Value } | { ok: false; message: string }

/** Follows a piece of background work between the operator's own requests about it. */
export function useObservedWork<Seen>({ watchedId, read, onSeen }: ObservedWorkOptions<Seen>) {
  const [error, setError] = useState('')
  const generation = useRef(0)
  const requestPending = useRef(false)
  useFollowed({
    id: watchedId,
    intervalMs: OBSERVATION_INTERVAL_MS,
    read,
    onSeen(seen) {
      // What the operator has asked for decides.
      if (requestPending.current) return
      setError('')
      onSeen(seen)
    },
    onFailure: (failure) => requestPending.current || setError(describeApiError(failure)),
    generation,
  })

  /** Makes everything that is under way count no more. */
  const invalidate = useCallback(() => {
    generation.current++
    requestPending.current = false
    setError('')
  }, [])

  /** Sends a request of the operator; null when it was overtaken. That it failed counts all the same. */
  async function request<Value>(send: () => Promise<Value>): Promise<Outcome<Value> | null> {
    invalidate()
    const begun = generation.current
    requestPending.current = true
    const outcome: Outcome<Value> = await send().then(
      (value) => ({ ok: true, value }),
      (failure) => ({ ok: false, message: describeApiError(failure) }),
    )
    if (generation.current === begun) invalidate()
    else if (outcome.ok) return null
    return outcome
  }

  return { error, invalidate, request }
}
