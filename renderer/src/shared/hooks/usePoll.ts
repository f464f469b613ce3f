import { useEffect, useEffectEvent, useState } from 'react'

interface PollOptions {
  intervalMs: number
  /** So many failures in a row end it, until it is asked to go on. */
  failureLimit?: number
  /** What is asked about. Another subject begins anew, without an answer; null asks nothing. */
  subject?: string | null
}

interface State<Answer> {
  subject: string | null
  answer: Answer | null
  stopped: boolean
}

/**
 * Reads at once and then at fixed times, also while earlier reads are still under way: something that hangs is noticed
 * that way. Keeps the last answer when a read fails.
 */
export function usePoll<Answer>(read: () => Promise<Answer>, options: PollOptions) {
  const { intervalMs, failureLimit = Number.POSITIVE_INFINITY, subject = '' } = options
  const [round, setRound] = useState(0)
  const [state, setState] = useState<State<Answer>>({ subject, answer: null, stopped: false })
  const { answer, stopped } = state.subject === subject ? state : { answer: null, stopped: false }
  const readNow = useEffectEvent(read)

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new round begins anew.
  useEffect(() => {
    if (subject === null || stopped) return
    let ended = false
    let asked = 0
    let heard = 0
    let failures = 0

    async function ask() {
      const turn = ++asked
      const result = await readNow().then(
        (value) => ({ value }),
        () => null,
      )
      // Answers can overtake each other; only the newest tells how things are.
      if (ended || turn < heard) return
      heard = turn
      failures = result ? 0 : failures + 1
      if (result) setState({ subject, answer: result.value, stopped: false })
      else if (failures >= failureLimit) {
        setState((last) => ({ subject, answer: last.subject === subject ? last.answer : null, stopped: true }))
      }
    }

    void ask()
    const timer = setInterval(ask, intervalMs)
    return () => {
      ended = true
      clearInterval(timer)
    }
  }, [subject, stopped, round, intervalMs, failureLimit])

  return {
    answer,
    stopped,
    /** Reads anew. What was asked before no longer counts; `forget` also drops the last answer. */
    restart({ forget = false } = {}) {
      setState((last) => ({ ...last, answer: forget ? null : last.answer, stopped: false }))
      setRound((last) => last + 1)
    },
  }
}
