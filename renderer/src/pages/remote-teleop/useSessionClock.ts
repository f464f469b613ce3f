import { useEffect, useState } from 'react'

/** The time, and since when somebody is at the arm; a null session is nobody. */
export function useSessionClock(sessionId: string | null) {
  const [now, setNow] = useState(Date.now)
  const [connectedAt, setConnectedAt] = useState<number | null>(null)

  useEffect(() => {
    const clock = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(clock)
  }, [])

  useEffect(() => {
    setNow(Date.now())
    setConnectedAt(sessionId === null ? null : Date.now())
  }, [sessionId])

  return { now, connectedAt }
}
