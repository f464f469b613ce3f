const TICK_MS = 1_000

interface Dependencies {
  /** Settles, in whatever way, as soon as the page can run a script. */
  ask(): Promise<unknown>
  /** A page that waits for the operator's answer, or has crashed, does not hang. */
  mayBeSilent(): boolean
  /** How long a page may keep silent now. */
  patienceMs(): number
  /**
   * Settles when the operator has decided; should the page keep silent after that, he is asked again. `recovered` is
   * aborted when the page answers again or is gone.
   */
  hung(recovered: AbortSignal): Promise<unknown>
}

/** Notices a page that is busy with itself: its close button and everything drawn on it are dead. */
export function watchForHangs({ ask, mayBeSilent, patienceMs, hung }: Dependencies) {
  let asked = false
  // Counted, not measured: a computer that slept has kept everybody silent.
  let silentMs = 0
  let hang: AbortController | null = null

  function answered() {
    asked = false
    silentMs = 0
    hang?.abort()
    hang = null
  }

  async function tell() {
    const told = new AbortController()
    hang = told
    await hung(told.signal).catch(() => {}) // Without a box there is still the next one.
    if (hang !== told) return
    hang = null
    silentMs = 0
  }

  const timer = setInterval(() => {
    if (mayBeSilent() || hang) return
    if (asked) {
      silentMs += TICK_MS
      if (silentMs >= patienceMs()) void tell()
    } else {
      asked = true
      ask().then(answered, answered)
    }
  }, TICK_MS)

  return {
    stop() {
      clearInterval(timer)
      answered()
    },
  }
}
