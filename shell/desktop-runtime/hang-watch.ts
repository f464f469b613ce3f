const PING_MS = 5_000
const MISSES_UNTIL_HUNG = 3

interface Dependencies {
  /** Settles, in whatever way, as soon as the page can run a script. */
  ask(): Promise<unknown>
  /** A page that waits for the operator's answer, or has crashed, does not hang. */
  mayBeSilent(): boolean
  /** `recovered` is aborted when the page answers again or is gone. */
  hung(recovered: AbortSignal): void
}

/** Notices a page that is busy with itself: its close button and everything drawn on it are dead. */
export function watchForHangs({ ask, mayBeSilent, hung }: Dependencies) {
  let misses = 0
  let hang: AbortController | null = null

  function answered() {
    misses = 0
    hang?.abort()
    hang = null
  }

  const timer = setInterval(() => {
    if (mayBeSilent()) return
    if (misses === 0) ask().then(answered, answered)
    misses += 1
    if (misses <= MISSES_UNTIL_HUNG || hang) return
    hang = new AbortController()
    hung(hang.signal)
  }, PING_MS)

  return {
    stop() {
      clearInterval(timer)
      answered()
    },
  }
}
