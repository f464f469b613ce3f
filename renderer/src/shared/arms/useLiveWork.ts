import { useEffect, useRef, useState, useSyncExternalStore } from 'react'
import { flushSync } from 'react-dom'
import { ApiError, api, describeApiErrorNotice } from '../api'
import { delay } from '../api/delay'
import { normalizedDeviceState } from '../device/workflowRecords'
import { dismissToast, pushErrorToast } from '../kit/toast'
import type { JsonObject } from '../records/record'
import { ACTIVE_TASK_RELEASE_REQUIRED, type ActiveTaskStopResult } from './activeTaskNavigation'
import {
  confirmedInTime,
  insistOnStop,
  releaseArm,
  START_LIMIT_MS,
  startArms,
  stopStart as stopArmsStart,
  untilAtRest,
} from './armStop'
import type { ArmsScreen } from './armsQuestion'
import { isDampedHoldRuntime } from './hardwareSafety'
import type { LiveRecords } from './liveRecords'

/** Whoever stands beside the arm is told by then that nobody knows what became of the start. */
const ANSWER_EXPECTED_MS = 10_000
const LOOK_MS = 50
const RELEASE_TOAST_KEY = 'arms:release'

interface LiveWorkOptions {
  /** The screen that shows this work. */
  screen: ArmsScreen
  records: LiveRecords
  idOf: (record: unknown) => string
  /** Under this name the page remembers the work, so that it can be stopped after a reload before it can be read. */
  rememberAs: string
  sendStop: (id: string) => Promise<unknown>
  sendRelease: (id: string) => Promise<unknown>
  /** Something is still saved when the arms rest, and takes as long as it takes. */
  savesAtEnd?: boolean
  /** Told when the work was stopped or released from here. */
  onEnded?: (id: string) => void
}

/**
 * Starts, stops and releases work of which the backend keeps a record. Only the backend says how it stands; until it has,
 * the arms count as moving.
 */
export function useLiveWork(options: LiveWorkOptions) {
  const { screen, records, idOf, rememberAs, sendStop, sendRelease, savesAtEnd = false, onEnded } = options
  const state = useSyncExternalStore(records.subscribe, records.state)
  const activeId = idOf(state.active)
  const isKnown = state.records !== null
  const [rememberedId] = useState(() => localStorage.getItem(rememberAs) ?? '')
  useEffect(() => {
    if (isKnown) localStorage.setItem(rememberAs, activeId)
  }, [isKnown, rememberAs, activeId])

  const [start, setStart] = useState<{ settledAt: number; unanswered?: boolean } | null>(null)
  const [stopsUnderWay, setStopsUnderWay] = useState(0)
  const [releasing, setReleasing] = useState(false)
  const stopUnderWay = useRef<{ id: string; result: Promise<ActiveTaskStopResult> } | null>(null)

  // What became of a start is only known by a look that began after its answer, or after the loss of it.
  const starting = !activeId && start !== null && state.asOf < start.settledAt
  const isStarting = useRef(false)
  useEffect(() => {
    isStarting.current = starting
    return () => {
      isStarting.current = false
    }
  })

  useEffect(() => void records.look(), [records])

  const held = isDampedHoldRuntime(state.active)
  useEffect(() => (held ? () => dismissToast(RELEASE_TOAST_KEY) : undefined), [held])

  /**
   * Whatever sets the arms in motion: a new start, or taking up again what was interrupted. Gives the id of the work; null
   * when it was stopped before it was asked for, or before anything was heard of it. `isOwn` tells it from the work of
   * somebody else who was quicker.
   */
  async function begin(
    send: () => Promise<unknown>,
    isOwn: (record: JsonObject) => boolean = () => true,
  ): Promise<string | null> {
    // At once, so that the previews let go of the cameras before the work takes them.
    flushSync(() => setStart({ settledAt: Number.POSITIVE_INFINITY }))
    const late = setTimeout(
      () => setStart({ settledAt: Number.POSITIVE_INFINITY, unanswered: true }),
      ANSWER_EXPECTED_MS,
    )
    const started = startArms({
      screen,
      // The work itself reports cameras that it cannot have.
      prepare: () => api.releaseSetupCameraPreview().catch(() => {}),
      send,
      stop(answer) {
        records.begin(answer as JsonObject)
        return stop()
      },
    })
    try {
      // The arms may move before the answer is here, or without one.
      const answer = await Promise.race([started, records.until(({ active }) => active !== null && isOwn(active))])
      if (answer === null) {
        setStart(null)
        return null
      }
      if (answer) records.begin(answer as JsonObject)
      setStart({ settledAt: performance.now() })
      return idOf(answer ?? records.state().active)
    } catch (error) {
      const isRefused = error instanceof ApiError && error.status !== null
      setStart({ settledAt: performance.now() + (isRefused ? 0 : START_LIMIT_MS), unanswered: !isRefused })
      await records.look()
      const { active } = records.state()
      // The browser repeats a request whose answer got lost, and the second one is told that the first is at work.
      if (active && isOwn(active)) return idOf(active)
      throw error
    } finally {
      clearTimeout(late)
      void records.look()
    }
  }

  /** A harder stop has not arrived just because the work is ending. */
  function isEnding(id: string, byHarderStop = false) {
    const { failure } = records.state()
    const record = records.find(id)
    const isAtWork = record !== null && records.isActive(record) && !isDampedHoldRuntime(record)
    return !failure && (!isAtWork || (isStopping(record) && !byHarderStop))
  }

  /**
   * Stops the work, whatever else is under way. The button and the way out of the screen share one stop, as long as the
   * work is ending by it; `again` is for work that offers a harder one.
   */
  function stop({ again = false } = {}): Promise<ActiveTaskStopResult> {
    const { records: known, active } = records.state()
    const id = known === null ? rememberedId : idOf(active)
    if (!id) return stopStart()
    const current = stopUnderWay.current
    if (!again && current?.id === id && isEnding(id)) return current.result
    const result = sendAndWait(id, again)
    const underWay = { id, result }
    stopUnderWay.current = underWay
    return result.finally(() => {
      if (stopUnderWay.current === underWay) stopUnderWay.current = null
    })
  }

  async function sendAndWait(id: string, again: boolean): Promise<ActiveTaskStopResult> {
    setStopsUnderWay((count) => count + 1)
    const confirmation = insistOnStop(
      again ? `${id} again` : id,
      () => records.command(() => sendStop(id)),
      async () => {
        await records.look()
        return isEnding(id, again)
      },
    ).then((answer) => {
      if (answer === null) records.forget(id)
      setStopsUnderWay((count) => count - 1)
      return true
    })
    return (await confirmedInTime(confirmation)) && untilStopped(id)
  }

  async function untilStopped(id: string): Promise<ActiveTaskStopResult> {
    for (;;) {
      const result = await untilAtRest(async () => {
        await records.look()
        const { failure, active } = records.state()
        if (failure) return false
        if (isDampedHoldRuntime(active)) return ACTIVE_TASK_RELEASE_REQUIRED
        return idOf(active) !== id && !isStarting.current
      })
      if (result === true) onEnded?.(id)
      const { active, failure } = records.state()
      if (result !== false || failure || !savesAtEnd || !isStopping(active)) return result
    }
  }

  /** What was stopped before it had a name is stopped as soon as it has one. */
  async function stopStart(): Promise<ActiveTaskStopResult> {
    if (!isStarting.current) return true
    setStopsUnderWay((count) => count + 1)
    stopArmsStart()
    const stopped = untilKnown().then((id) => {
      setStopsUnderWay((count) => count - 1)
      return id ? untilStopped(id) : true
    })
    return confirmedInTime(stopped)
  }

  /** What became of the start; empty when nothing did. */
  async function untilKnown(): Promise<string> {
    while (isStarting.current && !records.state().active) await delay(LOOK_MS)
    return idOf(records.state().active)
  }

  /** Lets go of the arm, once the operator has guided it home. */
  async function confirmRelease(): Promise<boolean> {
    const id = activeId
    dismissToast(RELEASE_TOAST_KEY)
    setReleasing(true)
    try {
      await releaseArm(
        () => records.command(() => sendRelease(id)),
        async () => {
          await records.look()
          return records.find(id)
        },
      )
      onEnded?.(id)
      return true
    } catch (error) {
      pushErrorToast(describeApiErrorNotice(error), { key: RELEASE_TOAST_KEY })
      return false
    } finally {
      setReleasing(false)
      void records.look()
    }
  }

  return {
    state,
    activeId,
    /** What had the arms last, also before the page was loaded. */
    lastId: state.lastActiveId || rememberedId,
    /** The work that may have the arms, while nothing can be read. */
    unseenId: isKnown ? '' : rememberedId,
    held,
    starting,
    /** Nothing was heard of the start for so long that the operator has to know. */
    unanswered: starting && start.unanswered === true,
    /** A stop is on its way, or the work is ending. */
    stopping: stopsUnderWay > 0 || isStopping(state.active),
    releasing,
    begin,
    stop,
    confirmRelease,
  }
}

const isStopping = (record: JsonObject | null) => normalizedDeviceState(record?.status) === 'stopping'
