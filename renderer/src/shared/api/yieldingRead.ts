import { delay } from './delay'

/** The browser sends a question ahead of a stop, and so needs a free connection twice. */
const MAKE_WAY_MS = 500
/** A backend may do one thing at a time, and a stop that is sent again waits for all that was asked before it. */
const LONGEST_WAY_MS = 10_000

/** A read without an answer by then may hang. */
const SLOW_MS = 1500
/** Two more connections go to the pictures of the cameras, and the last one tells how the arms are. */
const SLOW_READS_AT_ONCE = 3
/** What looks at moving arms has less time, and what scans devices has more: neither is ever sent again for others. */
const CAN_GIVE_WAY_MS = { least: 10_000, most: 30_000 }
const TURN_MS = 20

/** Aborted when a stop needs the connections of the reads under way: the browser has six, and answers may hang. */
let readsUnderWay = new AbortController()
let stopIsOpen = false
/** Each with its way to give its connection up, the slowest first. */
const slowReads = new Set<AbortController>()

/**
 * For each try of a stop: every read gives its connection up. Short ones, which look at the arms, are sent again soon, and
 * the others when the stop is confirmed.
 */
export function makeWay() {
  stopIsOpen = true
  readsUnderWay.abort()
  readsUnderWay = new AbortController()
}

/** For a stop that needs no further try. */
export function endMakingWay() {
  stopIsOpen = false
}

/**
 * Gives its connection up to a stop, or to other reads when too many hang, and is then sent again. Only a stop gives it
 * new time, as everything is read at once after it, and never more than as much again: a stop may be sent for minutes.
 */
export async function yieldingRead<Answer>(
  limitMs: number,
  send: (attempt: { signal: AbortSignal; limitMs: number }) => Promise<Answer>,
): Promise<Answer> {
  const regularEnd = performance.now() + limitMs
  let end = regularEnd
  const isLookAtArms = limitMs < CAN_GIVE_WAY_MS.least
  const canGiveWay = !isLookAtArms && limitMs <= CAN_GIVE_WAY_MS.most
  for (;;) {
    const place = new AbortController()
    const stop = readsUnderWay.signal
    const signal = AbortSignal.any([stop, place.signal])
    const slow = canGiveWay ? setTimeout(() => becomeSlow(place), SLOW_MS) : undefined
    try {
      return await send({ signal, limitMs: end - performance.now() })
    } catch (error) {
      if (!signal.aborted) throw error
    } finally {
      clearTimeout(slow)
      slowReads.delete(place)
    }
    while (place.signal.aborted && slowReads.size >= SLOW_READS_AT_ONCE && performance.now() < end) await delay(TURN_MS)
    if (stop.aborted) {
      const latest = Math.min(performance.now() + LONGEST_WAY_MS, regularEnd + limitMs)
      await delay(MAKE_WAY_MS)
      while (stopIsOpen && !isLookAtArms && performance.now() < latest) await delay(TURN_MS)
      end = Math.min(performance.now(), regularEnd) + limitMs
    }
  }
}

function becomeSlow(place: AbortController) {
  slowReads.add(place)
  const [slowest] = slowReads
  if (slowReads.size > SLOW_READS_AT_ONCE) slowest!.abort()
}
