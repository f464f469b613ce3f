import { setTimeout as delay } from 'node:timers/promises'
import type { Control } from './control'

/** How a start may go wrong; a test orders it through the environment, before there is anyone to talk to. */
export interface StartFaults {
  listenAfterMs?: number
  /** Lines printed while starting, each after its time. */
  progress?: [afterMs: number, line: string][]
  exit?: { afterMs: number; code: number }
  ignoresStop?: boolean
  /** Faults that wait for the first requests, as they can be ordered later too. */
  operations?: Record<string, unknown>[]
}

export async function meetStartFaults(
  { listenAfterMs = 0, progress = [], exit, ignoresStop, operations = [] }: StartFaults,
  control: Control,
) {
  for (const operation of operations) control.orderFault(operation)
  if (ignoresStop) process.removeAllListeners('SIGTERM').on('SIGTERM', () => {})
  for (const [afterMs, line] of progress) setTimeout(() => console.log(line), afterMs)
  if (exit) setTimeout(() => process.exit(exit.code), exit.afterMs)
  await delay(listenAfterMs)
}
