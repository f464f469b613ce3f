import { type MaybeRun, runId, runOwnsHardware } from '../run'

/** By run: when the operator stopped it, in milliseconds. */
type StoppedRuns = Readonly<Record<string, number>>

const USER_STOPPED_RUN_TIMESTAMPS_KEY = 'vantorel.robotics.run.userStoppedTimestamps'
export const USER_STOPPED_RUN_TTL_MS = 10 * 60 * 1000
const USER_STOPPED_RUN_MAX_ENTRIES = 50

/** A mark of the future would last as long as a clock that was set back. */
export function isStoppedRunMarkFresh(mark: unknown, now: number): boolean {
  return typeof mark === 'number' && mark <= now && now - mark < USER_STOPPED_RUN_TTL_MS
}

export function readStoppedRunTimestamps(storage: Storage): StoppedRuns {
  try {
    const stored: unknown = JSON.parse(storage.getItem(USER_STOPPED_RUN_TIMESTAMPS_KEY) ?? '{}')
    if (typeof stored !== 'object' || stored === null || Array.isArray(stored)) return {}
    return Object.fromEntries(Object.entries(stored).filter(([, mark]) => Number.isFinite(mark)))
  } catch {
    return {} // What cannot be read says nothing about any run.
  }
}

/** Keeps the newest fresh marks. */
export function writeStoppedRunTimestamps(storage: Storage, marks: StoppedRuns, now = Date.now()): void {
  const kept = Object.entries(marks)
    .filter(([, mark]) => isStoppedRunMarkFresh(mark, now))
    .sort(([, one], [, other]) => other - one)
    .slice(0, USER_STOPPED_RUN_MAX_ENTRIES)
  try {
    storage.setItem(USER_STOPPED_RUN_TIMESTAMPS_KEY, JSON.stringify(Object.fromEntries(kept)))
  } catch {
    // The page itself still knows.
  }
}

/** Never for a run of which the backend says outright that it has the arm. */
export function isUserStoppedRun(run: MaybeRun, marks = readStoppedRunTimestamps(sessionStorage)): boolean {
  return isStoppedRunMarkFresh(marks[runId(run)], Date.now()) && !runOwnsHardware(run)
}
