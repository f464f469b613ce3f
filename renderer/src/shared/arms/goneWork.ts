import { isDampedHoldRuntime } from './hardwareSafety'

const KEY = 'vantorel.robotics.arms.gone'
/** Absent where there is no window. */
const storage: Storage | undefined = globalThis.sessionStorage

/** The backend does not know this work, or no longer. Its lists may go on naming it. */
export function rememberGoneWork(id: string): void {
  if (id) storage?.setItem(KEY, JSON.stringify([...new Set([...goneWork(), id])]))
}

/** Never for work that says outright that it holds an arm. */
export function isGoneWork(id: string, record: unknown): boolean {
  return goneWork().includes(id) && !isDampedHoldRuntime(record)
}

function goneWork(): string[] {
  return JSON.parse(storage?.getItem(KEY) ?? '[]')
}
