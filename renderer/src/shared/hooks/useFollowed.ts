import { type RefObject, useCallback, useEffect, useRef } from 'react'
import { useSilentObservation } from './useSilentObservation'

interface FollowOptions<Seen> {
  /** What is followed; empty for nothing. */
  id: string
  intervalMs: number
  read: (id: string) => Promise<Seen>
  onSeen: (seen: Seen) => unknown
  onFailure: (error: unknown) => unknown
  /** Raised with all that is learned of it by other ways, such as the answer to a command. */
  generation?: RefObject<number>
}

/**
 * Looks again and again at something that the backend does. An answer that something newer has overtaken says how it was,
 * not how it is, and is dropped.
 */
export function useFollowed<Seen>(options: FollowOptions<Seen>): void {
  const latest = useRef(options)
  useEffect(() => {
    latest.current = options
  })

  const look = useCallback(async () => {
    const { id, read, generation } = latest.current
    const generationBefore = generation?.current
    const isOvertaken = () => latest.current.id !== id || generation?.current !== generationBefore
    let seen: Seen
    try {
      seen = await read(id)
    } catch (error) {
      if (!isOvertaken()) latest.current.onFailure(error)
      return
    }
    if (!isOvertaken()) latest.current.onSeen(seen)
  }, [])
  useSilentObservation(options.id !== '', options.intervalMs, look)
}
