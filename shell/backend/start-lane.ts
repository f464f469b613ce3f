interface Start<Outcome> {
  cancel: AbortController
  leftLane: boolean
  successor: Promise<Outcome> | null
}

/**
 * Keeps starts of the one backend apart: each has the lane for itself, the next one waits.
 * A start may leave the lane early, when only its result is still open; a newer start then decides for both.
 */
export function createStartLane<Outcome>({ succeeded }: { succeeded: (outcome: Outcome) => boolean }) {
  const underWay = new Set<Start<Outcome>>()
  let newest: Start<Outcome> | null = null
  let laneFree: Promise<void> = Promise.resolve()

  async function perform(
    start: Start<Outcome>,
    work: (signal: AbortSignal, leaveLane: () => void) => Promise<Outcome>,
  ): Promise<Outcome> {
    const turn = laneFree
    let release = () => {}
    laneFree = new Promise((resolve) => {
      release = resolve
    })
    const leaveLane = () => {
      start.leftLane = true
      if (start.successor) start.cancel.abort()
      release()
    }
    underWay.add(start)
    let outcome: Outcome
    try {
      await turn
      outcome = await work(start.cancel.signal, leaveLane)
    } finally {
      leaveLane()
      underWay.delete(start)
    }
    return succeeded(outcome) || !start.successor ? outcome : start.successor
  }

  return {
    get busy() {
      return [...underWay].some((start) => !start.leftLane)
    },

    /** The signal tells the work that nobody wants the start any more. */
    run(work: (signal: AbortSignal, leaveLane: () => void) => Promise<Outcome>): Promise<Outcome> {
      const start: Start<Outcome> = { cancel: new AbortController(), leftLane: false, successor: null }
      const outcome = perform(start, work)
      if (newest) {
        newest.successor = outcome
        if (newest.leftLane) newest.cancel.abort()
      }
      newest = start
      return outcome
    },

    /** Cancels every start that was asked for so far. Resolves when the lane is free. */
    cancelAll(): Promise<void> {
      for (const start of underWay) start.cancel.abort()
      return laneFree
    },
  }
}
