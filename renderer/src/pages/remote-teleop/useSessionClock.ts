import { useEffect, useState } from 'react'
import { remoteSessionList } from '../../shared/remoteSession'

/**
 * The time, and since when somebody is at the arm; a null session is nobody. The records know it better than a screen
 * that came later, but may lack it for a moment.
 */
export function useSessionClock(sessionId: string | null, records: unknown) {
  const [now, setNow] = useState(Date.now)
  const [firstSeenAt, setFirstSeenAt] = useState<number | null>(null)

  useEffect(() => {
    const clock = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(clock)
  }, [])

  useEffect(() => {
    setNow(Date.now())
    // Whoever was there goes on being there when nobody names his session any more.
    setFirstSeenAt((seenAt) => (sessionId === null ? null : (sessionId === '' && seenAt) || Date.now()))
  }, [sessionId])

  return { now, connectedAt: sessionId === null ? null : (startOf(sessionId, records) ?? firstSeenAt) }
}

/** An agent that keeps silent does not name its session; only one can be open. */
function startOf(sessionId: string, records: unknown): number | null {
  const session = remoteSessionList(records).find(
    ({ edge_session_id, ended_at }) => !ended_at && (!sessionId || edge_session_id === sessionId),
  )
  return Date.parse(session?.started_at ?? '') || null
}
