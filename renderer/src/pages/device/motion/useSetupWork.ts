import { useEffect, useRef, useState } from 'react'
import { type ErrorNoticeData, isAbortError, isUnanswered } from '../../../shared/api'
import { delay } from '../../../shared/api/delay'
import { ACTIVE_TASK_RELEASE_REQUIRED, type ActiveTaskStopResult } from '../../../shared/arms/activeTaskNavigation'
import { confirmedInTime, needsAnotherStop, START_LIMIT_MS, stopStart, untilAtRest } from '../../../shared/arms/armStop'
import { deviceHasArms } from '../../../shared/arms/armsQuestion'
import {
  CALIBRATION,
  GRAVITY_COMPENSATION,
  SESSION_ZERO,
  TELEOP_TEST,
  taskIsEnding,
} from '../../../shared/arms/deviceTasks'
import {
  currentDeviceTasks,
  type DeviceNavigationReason,
  type DeviceTaskRecords,
  deviceNavigationReason,
  HOLDERS,
} from '../../../shared/arms/deviceWork'
import { useStops } from '../../../shared/arms/useStops'
import { isDampedHoldMotion } from '../../../shared/device/setupGuard'
import type { AsyncAction, AsyncActionResult } from '../../../shared/hooks/useAsyncAction'
import type { Resource } from '../../../shared/hooks/useResource'
import type { JsonObject } from '../../../shared/records/record'
import type { DevicePageData } from '../steps/devicePageData'
import { useDeviceTask, useDeviceTaskObservation } from './useDeviceTask'

const LOOK_INTERVAL_MS = 1000

interface SetupWorkOptions {
  action: AsyncAction
  data: DevicePageData | null
  reload: Resource<DevicePageData>['reload']
  /** Told once of each calibration that was started here. */
  onCalibrationEnd: (job: JsonObject) => void
}

export type SetupWork = ReturnType<typeof useSetupWork>

/**
 * Everything that moves the arms during the setup: what runs, how it is started, and the one stop for all of it. Only
 * the backend says how a task stands; until it has, the arms count as moving.
 */
export function useSetupWork({ action, data, reload, onCalibrationEnd }: SetupWorkOptions) {
  const stops = useStops()
  const [stopsUnderWay, setStopsUnderWay] = useState(0)
  const [refusal, setRefusal] = useState<ErrorNoticeData | null>(null)
  const [starts, setStarts] = useState<readonly DeviceNavigationReason[]>([])

  const refresh = () => reload({ silent: true })

  const calibration = useDeviceTask(CALIBRATION, {
    stops,
    // So that the step already counts as done when its end is shown.
    beforeEnd: refresh,
    onEnd: onCalibrationEnd,
  })
  const sessionZero = useDeviceTask(SESSION_ZERO, { stops })
  const motion = useDeviceTask(TELEOP_TEST, { stops })
  const gravity = useDeviceTask(GRAVITY_COMPENSATION, { stops })
  const controls = { calibration, sessionZero, motion, gravity }
  const tasks = currentDeviceTasks(data, {
    calibration: calibration.record,
    sessionZero: sessionZero.record,
    motion: motion.record,
    gravity: gravity.record,
  })

  const followedId = (kind: keyof DeviceTaskRecords) => {
    const { task } = controls[kind]
    return task.isOver(tasks[kind]) ? '' : task.idOf(tasks[kind])
  }
  const observationErrors = {
    calibration: useDeviceTaskObservation(calibration, followedId('calibration'), refresh),
    sessionZero: useDeviceTaskObservation(sessionZero, followedId('sessionZero'), refresh),
    motion: useDeviceTaskObservation(motion, followedId('motion'), refresh),
    gravity: useDeviceTaskObservation(gravity, followedId('gravity'), refresh),
  }

  // A start whose outcome is not known yet may be moving the arms already.
  const holder = deviceNavigationReason(tasks) ?? starts.at(-1) ?? null
  const held = isDampedHoldMotion(tasks.motion)
  const kind = holder && HOLDERS[holder]
  const atRest = kind === null || (starts.length === 0 && controls[kind].task.isOver(tasks[kind]))
  const ending = kind !== null && starts.length === 0 && taskIsEnding(controls[kind].task, tasks[kind])
  const movingId = kind && !held ? followedId(kind) : ''
  const latest = useRef({ atRest, held, ending, movingId })
  useEffect(() => {
    latest.current = { atRest, held, ending, movingId }
  })

  /** Starts work with the arms, which counts as starting until the backend has told what became of it. */
  async function start(reason: DeviceNavigationReason, work: () => Promise<void>): Promise<AsyncActionResult> {
    setStarts((others) => [...others, reason])
    forgetTrouble()
    const result = await action.runResult(() => untilBegun(reason, work))
    const known = await untilKnown()
    if (!result.ok) {
      // From here on it stands where the operator looks at the arms. What began all the same was not refused.
      action.setError('')
      if (!known || !deviceHasArms(known)) setRefusal(result.notice)
    }
    setStarts((others) => others.toSpliced(others.indexOf(reason), 1))
    return result
  }

  /**
   * The arms can move long before the answer is here, or without one. What began while they were at rest is the work that
   * was asked for.
   */
  async function untilBegun(reason: DeviceNavigationReason, work: () => Promise<void>) {
    let isOpen = true
    const answer = work()
      .finally(() => {
        isOpen = false
      })
      .catch(async (error: unknown) => {
        const end = performance.now() + (isUnanswered(error) ? START_LIMIT_MS : 0)
        while ((await whatHasArms()) === null) {
          if (performance.now() >= end) throw error
          await delay(LOOK_INTERVAL_MS)
        }
      })
    async function look() {
      while (isOpen) {
        await delay(LOOK_INTERVAL_MS)
        if (isOpen && (await whatHasArms()) === reason) return
      }
      await answer
    }
    await Promise.race([answer, look()])
  }

  async function whatHasArms() {
    const result = await refresh()
    return result.ok ? deviceNavigationReason(currentDeviceTasks(result.data)) : null
  }

  /** What went wrong before says nothing of the arms once the operator has gone on. */
  function forgetTrouble() {
    setRefusal(null)
    for (const { task, record, keep } of [sessionZero, gravity]) {
      if (record?.error && task.isOver(record)) keep({ ...record, error: null })
    }
  }

  async function untilKnown(): Promise<DevicePageData | null> {
    for (;;) {
      const result = await refresh()
      if (result.ok) return result.data
      if (isAbortError(result.error)) return null
      await delay(1000)
    }
  }

  /** Stops whatever has the arms, whatever else is under way. It can be asked again at any time. */
  async function stop(): Promise<boolean> {
    stops.tell()
    if (!holder) return true
    const kind = HOLDERS[holder]
    if (!followedId(kind)) stopStart()
    setStopsUnderWay((count) => count + 1)
    const accepted = await action.run(() => controls[kind].stop(followedId(kind)))
    setStopsUnderWay((count) => count - 1)
    void refresh()
    return accepted
  }

  /** As `stop`, but waits until the arms are at rest, or hold themselves. */
  async function stopAndWait(): Promise<ActiveTaskStopResult> {
    const isLeftToEnd = latest.current.ending && !needsAnotherStop(latest.current.movingId)
    if (!isLeftToEnd && !(await confirmedInTime(stop()))) return false
    return untilAtRest(
      () => (latest.current.held ? ACTIVE_TASK_RELEASE_REQUIRED : latest.current.atRest),
      () => latest.current.movingId,
    )
  }

  return {
    ...controls,
    tasks,
    observationErrors,
    holder,
    atRest,
    held,
    starting: starts.at(-1) ?? null,
    /** Why the last start came to nothing. */
    refusal,
    forgetTrouble,
    stopping: stopsUnderWay > 0,
    stops,
    start,
    stop,
    stopAndWait,
    refresh,
  }
}
