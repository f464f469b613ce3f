import { useEffect, useRef, useState } from 'react'
import {
  isStoppedRunMarkFresh,
  isUserStoppedRun,
  readStoppedRunTimestamps,
  USER_STOPPED_RUN_TTL_MS,
  writeStoppedRunTimestamps,
} from '../../shared/arms/stoppedRuns'
import type { MaybeRun } from '../../shared/run'

export type StoppedRunMarks = ReturnType<typeof useStoppedRuns>

/** Remembers what the operator has stopped, since a cloud may go on calling it "running" while it clears up. */
export function useStoppedRuns() {
  const [marks, setMarks] = useState(() => readStoppedRunTimestamps(sessionStorage))
  const latest = useRef(marks)

  useEffect(() => {
    writeStoppedRunTimestamps(sessionStorage, marks)
    const expiries = Object.values(marks)
      .filter((mark) => isStoppedRunMarkFresh(mark, Date.now()))
      .map((mark) => mark + USER_STOPPED_RUN_TTL_MS)
    if (expiries.length === 0) return
    // Nothing else draws the screen again once a run is over.
    const timer = setTimeout(
      () => {
        const fresh = Object.entries(latest.current).filter(([, mark]) => isStoppedRunMarkFresh(mark, Date.now()))
        latest.current = Object.fromEntries(fresh)
        setMarks(latest.current)
      },
      Math.min(...expiries) - Date.now() + 1000,
    )
    return () => clearTimeout(timer)
  }, [marks])

  return {
    remember(id: string) {
      latest.current = { ...latest.current, [id]: Date.now() }
      // At once: the operator may be leaving the screen with this very stop.
      writeStoppedRunTimestamps(sessionStorage, latest.current)
      setMarks(latest.current)
    },
    isStopped: (run: MaybeRun) => isUserStoppedRun(run, marks),
  }
}
