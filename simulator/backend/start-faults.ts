import { setTimeout as delay } from 'node:timers/promises'

/** How a start may go wrong; a test orders it through the environment, before there is anyone to talk to. */
export interface StartFaults {
  listenAfterMs?: number
  /** Lines printed while starting, each after its time. */
  progress?: [afterMs: number, line: string][]
  exit?: { afterMs: number; code: number }
  ignoresStop?: boolean
}

export async function meetStartFaults({ listenAfterMs = 0, progress = [], exit, ignoresStop }: StartFaults) {
  if (ignoresStop) process.removeAllListeners('SIGTERM').on('SIGTERM', () => {})
  for (const [afterMs, line] of progress) setTimeout(() => console.log(line), afterMs)
  if (exit) setTimeout(() => process.exit(exit.code), exit.afterMs)
  await delay(listenAfterMs)
}
