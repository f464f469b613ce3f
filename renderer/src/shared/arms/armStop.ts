import { useSyncExternalStore } from 'react'
import { describeApiErrorNotice, isUnanswered } from '../api'
import { delay } from '../api/delay'
import { createListeners } from '../api/listeners'
import { endMakingWay } from '../api/yieldingRead'
import { t } from '../i18n'
import { dismissToast, pushErrorToast } from '../kit/toast'
import { type ActiveTaskStopResult, settleTaskStop } from './activeTaskNavigation'
import { type ArmsScreen, armsAreBusyElsewhere, askWhetherAtWork } from './armsQuestion'
import type { ArmsWork } from './armsWork'
import { isHardwareReleasedRuntime } from './hardwareSafety'

const RETRY_MS = 300
/** The second click of a double click is no second stop: it could end the way home. */
export const DOUBLE_CLICK_MS = 600
/** So long may an answer take before the operator is told that there is none yet. */
const SOON_MS = 1000
/** Where looks hang as well, an arm that may still move does not wait for them. */
const KNOW_LIMIT_MS = 1000
/** So long somebody who wants to leave waits for the confirmation. */
const CONFIRM_LIMIT_MS = 12_000
/** A large arm may need some seconds to go home. */
const REST_LIMIT_MS = 20_000
const LOOK_INTERVAL_MS = 200
/** A start of which nothing is heard holds the operator no longer, and what was answered shows by then. */
export const START_LIMIT_MS = 10_000
/** What begins later than this is not that start. */
const LATECOMER_MS = 60_000
const LATECOMER_LOOK_MS = 1000

const REFUSAL_TOAST_KEY = 'arms:stop'

interface OpenStop {
  result: Promise<unknown>
  press: () => void
  abandon: () => void
}

/** By the work that they are to end. They outlive the screen that has sent them. */
const openStops = new Map<string, OpenStop>()
const unconfirmed = new Set<string>()
const changes = createListeners<[]>()
/** Work that did not come to rest in the time that it was waited for, and has had no stop since that began. */
let stuckWork = ''
let latestStopAt = 0

/**
 * Sends a stop until the backend has confirmed it, or until the work is seen to end: one that got lost leaves the arm
 * moving, and one too many may be a harder one, or end the way home. Asked again for the same work, it sends at once.
 *
 * Null when there was nothing left to stop; undefined when only the stop's effect was seen, not its answer.
 */
export function insistOnStop<Answer>(
  work: string,
  send: () => Promise<Answer>,
  isEnding: () => Promise<boolean>,
): Promise<Answer | null | undefined> {
  const open = openStops.get(work)
  if (open) open.press()
  else openStops.set(work, openStop(work, send, isEnding))
  return openStops.get(work)!.result as Promise<Answer | null | undefined>
}

function openStop<Answer>(work: string, send: () => Promise<Answer>, isEnding: () => Promise<boolean>): OpenStop {
  let settle = (_answer: Answer | null | undefined) => {}
  const result = new Promise<Answer | null | undefined>((resolve) => {
    settle = resolve
  })
  stuckWork = ''
  latestStopAt = performance.now()
  let isOpen = true
  let attempts = 0
  let sentAt = 0
  const late = setTimeout(() => setUnconfirmed(work, true), SOON_MS)

  function close() {
    isOpen = false
    clearTimeout(late)
    openStops.delete(work)
    if (openStops.size === 0) endMakingWay()
    setUnconfirmed(work, false)
    dismissToast(REFUSAL_TOAST_KEY)
  }

  function finish(answer: Answer | null | undefined) {
    if (isOpen) close()
    settle(answer)
  }

  async function attempt() {
    const own = ++attempts
    sentAt = performance.now()
    try {
      finish(await settleTaskStop(send))
    } catch (error) {
      if (!isOpen || own !== attempts) return
      setUnconfirmed(work, true)
      if (!isUnanswered(error)) pushErrorToast(describeApiErrorNotice(error), { key: REFUSAL_TOAST_KEY })
      await delay(RETRY_MS)
      void repeat()
    }
  }

  async function repeat() {
    const attemptsBefore = attempts
    const isKnownToEnd = await Promise.race([isEnding().catch(() => false), delay(KNOW_LIMIT_MS).then(() => false)])
    if (isKnownToEnd) finish(undefined)
    else if (isOpen && attempts === attemptsBefore) void attempt()
  }

  void attempt()
  return {
    result,
    press() {
      if (performance.now() - sentAt < DOUBLE_CLICK_MS) return
      sentAt = performance.now()
      void repeat()
    },
    abandon: close,
  }
}

interface ArmsStart<Answer> {
  /** The screen whose work it is. */
  screen: ArmsScreen
  /** What must be done before; a stop in the meantime ends it there. */
  prepare?: () => Promise<unknown>
  send: () => Promise<Answer>
  /** Stops what the answer names, which the backend may not list yet. */
  stop: (answer: Answer) => Promise<unknown>
}

/** The arms do one thing at a time, so an earlier start counts no more. */
let latestStart: { stop: () => void } | null = null

/**
 * Sets the arms in motion, and gives the answer; null when `stopStart` was called and nothing has begun until then, so
 * that nobody need be held for it. It may take effect all the same, with its answer or without one. Then it is stopped,
 * wherever the operator is, unless something else was started since.
 */
export async function startArms<Answer>({ screen, prepare, send, stop }: ArmsStart<Answer>): Promise<Answer | null> {
  let isStopped = false
  /** What was seen at work without an answer, and has its stop. */
  let seenId: string | null = null
  /** From when on nothing that begins is this start. */
  let end = Number.POSITIVE_INFINITY
  let answered: { answer: Answer } | null = null
  let giveUp = () => {}
  const givenUp = new Promise<null>((resolve) => {
    giveUp = () => resolve(null)
  })

  async function stopAsItBegins() {
    const stoppedAt = performance.now()
    endsWithin(LATECOMER_MS)
    const doubt = setTimeout(() => setUnconfirmed(screen, true), SOON_MS)
    const letGo = () => {
      clearTimeout(doubt)
      setUnconfirmed(screen, false)
      giveUp()
    }
    const isOpen = () => latestStart === own && answered === null && performance.now() < end
    // Also after it was stopped: the browser sends a request again whose answer got lost.
    while (isOpen()) {
      const { work, unanswered } = await askWhetherAtWork(screen)
      const isLate = performance.now() - stoppedAt > START_LIMIT_MS
      if (isOpen() && work && !work.isEnding && work.id !== seenId) {
        seenId = work.id
        armsAreBusyElsewhere.notify() // Whoever has left is led to the release after it.
        void insistOnStop(work.id || screen, work.stop, () => isOver(screen, work))
      }
      if (seenId !== null || (isLate && !work && unanswered.length === 0)) letGo()
      await delay(isLate ? LATECOMER_LOOK_MS : LOOK_INTERVAL_MS)
    }
    letGo()
  }

  async function stopAnswered(answer: Answer) {
    // The answer may come long after the work, which has its stop by now and may be on its way home.
    const nobodyTells = delay(KNOW_LIMIT_MS).then(() => ({ work: null }))
    const { work } = await Promise.race([askWhetherAtWork(screen), nobodyTells])
    const hasItsStop = work ? work.isEnding || work.id === seenId : seenId !== null
    if (latestStart !== own || hasItsStop) return
    armsAreBusyElsewhere.notify()
    void stop(answer)
  }

  const endsWithin = (limitMs: number) => {
    end = Math.min(end, performance.now() + limitMs)
  }
  const own = {
    stop() {
      if (isStopped || performance.now() > end) return
      isStopped = true
      void (answered ? stopAnswered(answered.answer) : stopAsItBegins())
    },
  }
  latestStart = own
  await prepare?.()
  if (isStopped) {
    if (latestStart === own) latestStart = null
    return null
  }
  const sent = send()
  sent.then(
    (answer) => {
      endsWithin(START_LIMIT_MS)
      answered = { answer }
      if (isStopped) void stopAnswered(answer)
    },
    (error) => {
      // Without an answer it may still be on its way.
      endsWithin(isUnanswered(error) ? LATECOMER_MS : START_LIMIT_MS)
    },
  )
  return Promise.race([sent, givenUp])
}

async function isOver(screen: ArmsScreen, { id }: ArmsWork): Promise<boolean> {
  const { work, unanswered } = await askWhetherAtWork(screen)
  return work ? work.isEnding || work.id !== id : unanswered.length === 0
}

/** For a stop while the work has no name yet. */
export function stopStart(): void {
  latestStart?.stop()
}

/** For a page that is taken down as a whole, as tests do. */
export function abandonStops(): void {
  latestStart = null
  stuckWork = ''
  for (const { abandon } of [...openStops.values()]) abandon()
}

/** Whether a stop was asked for of which nobody knows yet that it has arrived. */
export function useUnconfirmedStop(): boolean {
  return useSyncExternalStore(changes.subscribe, () => unconfirmed.size > 0)
}

function setUnconfirmed(work: string, isUnconfirmed: boolean) {
  if (isUnconfirmed) unconfirmed.add(work)
  else unconfirmed.delete(work)
  changes.notify()
}

/** For who waits for a stop in order to leave: false when it is not confirmed in time. It goes on all the same. */
export function confirmedInTime<Outcome>(stop: Promise<Outcome>): Promise<Outcome | false> {
  return Promise.race([stop, delay(CONFIRM_LIMIT_MS).then(() => false as const)])
}

/**
 * For work that is stopping already. It is left to end at first, as a second stop could break off the way home. Once it
 * was waited for in vain, nothing else helps.
 */
export const needsAnotherStop = (work: string) => work !== '' && work === stuckWork

/** Waits for what a stop comes to. `look` gives false as long as the arm may still move, and `work` names what moves it. */
export async function untilAtRest(
  look: () => ActiveTaskStopResult | Promise<ActiveTaskStopResult>,
  work = () => '',
): Promise<ActiveTaskStopResult> {
  const begunAt = performance.now()
  for (;;) {
    const result = await look()
    if (result !== false) return result
    if (performance.now() > begunAt + REST_LIMIT_MS) {
      if (latestStopAt <= begunAt) stuckWork = work()
      return false
    }
    await delay(LOOK_INTERVAL_MS)
  }
}

/**
 * Lets go of an arm that holds itself, and fails unless the backend says that it did. When the answer is lost the release
 * may not be: `look` then reads how the task stands.
 */
export async function releaseArm(send: () => Promise<unknown>, look: () => Promise<unknown>): Promise<unknown> {
  try {
    const answer = await send()
    if (isHardwareReleasedRuntime(answer)) return answer
    throw new Error(t('navigationGuard.releaseFailed'))
  } catch (error) {
    const seen = await look().catch(() => null)
    if (isHardwareReleasedRuntime(seen)) return seen
    throw error
  }
}
