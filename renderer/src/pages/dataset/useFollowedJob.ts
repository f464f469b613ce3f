import { useCallback, useEffect, useRef, useState } from 'react'
import type { JsonObject } from '../../shared/api'
import { useSilentObservation } from '../../shared/hooks/useSilentObservation'
import { asRecord } from '../../shared/records/record'
import { showActionFailure } from './dataActionFeedback'

interface FollowedJobOptions {
  intervalMs: number
  /** The id under which this job is to be followed; empty for none. */
  followedId: (job: JsonObject | null) => string
  read: (id: string) => Promise<unknown>
  /** Told of each look at the job. */
  onSeen: (job: JsonObject) => void
  onFailure?: (error: unknown) => void
}

/**
 * A job that the backend runs and this screen looks at now and then. An answer that something newer has overtaken is
 * dropped.
 */
export function useFollowedJob({
  intervalMs,
  followedId,
  read,
  onSeen,
  onFailure = showActionFailure,
}: FollowedJobOptions) {
  const [job, setJob] = useState<JsonObject | null>(null)
  // Counted outside the drawing cycle, so that an answer knows whether it comes too late.
  const news = useRef(0)
  const id = followedId(job)
  const latest = useRef({ id, read, onSeen, onFailure })
  useEffect(() => {
    latest.current = { id, read, onSeen, onFailure }
  })

  /** Takes what a command has answered, or what a list says. */
  const keep = useCallback((next: JsonObject | null) => {
    news.current++
    setJob(next)
  }, [])

  const observe = useCallback(async () => {
    const { id, read } = latest.current
    const newsBefore = news.current
    const isOvertaken = () => latest.current.id !== id || news.current !== newsBefore
    try {
      const seen = asRecord(await read(id))
      if (isOvertaken()) return
      setJob(seen)
      latest.current.onSeen(seen)
    } catch (error) {
      if (!isOvertaken()) latest.current.onFailure(error)
    }
  }, [])
  useSilentObservation(id !== '', intervalMs, observe)

  return { job, keep }
}
