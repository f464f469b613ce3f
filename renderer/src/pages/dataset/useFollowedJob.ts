import { useCallback, useRef, useState } from 'react'
import type { JsonObject } from '../../shared/api'
import { useFollowed } from '../../shared/hooks/useFollowed'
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

/** A job that the backend runs and this screen follows. */
export function useFollowedJob({
  intervalMs,
  followedId,
  read,
  onSeen,
  onFailure = showActionFailure,
}: FollowedJobOptions) {
  const [job, setJob] = useState<JsonObject | null>(null)
  const news = useRef(0)
  /** Takes what a command has answered, or what a list says. */
  const keep = useCallback((next: JsonObject | null) => {
    news.current++
    setJob(next)
  }, [])

  useFollowed({
    id: followedId(job),
    intervalMs,
    read: async (id) => asRecord(await read(id)),
    onSeen(seen) {
      setJob(seen)
      onSeen(seen)
    },
    onFailure,
    news,
  })

  return { job, keep }
}
