import { useEffect, useRef, useState } from 'react'
import { describeTaskErrorNotice, isAbortError } from '../../../shared/api'
import { delay } from '../../../shared/api/delay'
import { writeOrSee } from '../../../shared/api/writeOrFind'
import { ACTIVE_TASK_RELEASE_REQUIRED, type ActiveTaskStopResult } from '../../../shared/arms/activeTaskNavigation'
import { confirmedInTime, untilAtRest } from '../../../shared/arms/armStop'
import { CALIBRATION, GRAVITY_COMPENSATION, SESSION_ZERO, TELEOP_TEST } from '../../../shared/arms/deviceTasks'
import {
  currentDeviceTasks,
  type DeviceNavigationReason,
  type DeviceTaskRecords,
  deviceNavigationReason,
} from '../../../shared/arms/deviceWork'
import { isDampedHoldMotion } from '../../../shared/device/setupGuard'
import type { AsyncAction, AsyncActionResult } from '../../../shared/hooks/useAsyncAction'
import type { Resource } from '../../../shared/hooks/useResource'
import { useT } from '../../../shared/i18n'
import { pushErrorToast } from '../../../shared/kit/toast'
import type { JsonObject } from '../../../shared/records/record'
import type { DevicePageData } from '../steps/devicePageData'
import { useDeviceTask, useDeviceTaskObservation } from './useDeviceTask'

/** One concern: the way from the press on the start to arms that follow. */
export const TELEOP_START_ERROR_TOAST_KEY = 'device:teleop-start'

const HOLDERS = {
  'device-session-zero': { kind: 'sessionZero', stoppedKey: 'device.sessionZero.stopped' },
  'device-gravity': { kind: 'gravity', stoppedKey: 'device.gravity.stopped' },
  'device-calibration': { kind: 'calibration', stoppedKey: 'device.stopCalibration.sent' },
  'device-teleop': { kind: 'motion', stoppedKey: 'device.stopTeleop.sent' },
} as const satisfies Record<DeviceNavigationReason, { kind: keyof DeviceTaskRecords; stoppedKey: string }>

interface ArmsWorkOptions {
  action: AsyncAction
  data: DevicePageData | null
  reload: Resource<DevicePageData>['reload']
  /** Told once of each calibration that was started here. */
  onCalibrationEnd: (job: JsonObject) => void
}

export type ArmsWork = ReturnType<typeof useArmsWork>

/**
 * Everything that moves the arms during the setup: what runs, how it is started, and the one stop for all of it. Only
 * the backend says how a task stands; until it has, the arms count as moving.
 */
export function useArmsWork({ action, data, reload, onCalibrationEnd }: ArmsWorkOptions) {
  const t = useT()
  const stops = useRef(0)
  const [stopsUnderWay, setStopsUnderWay] = useState(0)
  const [starts, setStarts] = useState<readonly DeviceNavigationReason[]>([])

  const refresh = () => reload({ silent: true })

  const calibration = useDeviceTask(CALIBRATION, {
    stops,
    // So that the step already counts as done when its end is shown.
    beforeEnd: refresh,
    onEnd(job) {
      showFailure(job, `device:calibration:${CALIBRATION.idOf(job)}`)
      onCalibrationEnd(job)
    },
  })
  const showTeleopFailure = (record: JsonObject) => showFailure(record, TELEOP_START_ERROR_TOAST_KEY)
  const sessionZero = useDeviceTask(SESSION_ZERO, { stops, onEnd: showTeleopFailure })
  const motion = useDeviceTask(TELEOP_TEST, { stops, onEnd: showTeleopFailure })
  const gravity = useDeviceTask(GRAVITY_COMPENSATION, {
    stops,
    onEnd: (session) => showFailure(session, 'device:gravity-compensation'),
  })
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
  const kind = holder && HOLDERS[holder].kind
  const atRest = kind === null || (starts.length === 0 && controls[kind].task.isOver(tasks[kind]))
  const latest = useRef({ atRest, held })
  useEffect(() => {
    latest.current = { atRest, held }
  })

  /** Starts work with the arms, which counts as starting until the backend has told what became of it. */
  async function start(reason: DeviceNavigationReason, work: () => Promise<void>): Promise<AsyncActionResult> {
    setStarts((others) => [...others, reason])
    const result = await action.runResult(() => writeOrSee(work, () => isAtWork(reason)))
    await untilKnown()
    setStarts((others) => others.toSpliced(others.indexOf(reason), 1))
    return result
  }

  /** Work that began without an answer, while the arms were at rest, is the work that was asked for. */
  async function isAtWork(reason: DeviceNavigationReason) {
    const result = await refresh()
    return result.ok && deviceNavigationReason(currentDeviceTasks(result.data)) === reason
  }

  async function untilKnown() {
    for (;;) {
      const result = await refresh()
      if (result.ok || isAbortError(result.error)) return
      await delay(1000)
    }
  }

  /** Stops whatever has the arms, whatever else is under way. It can be asked again at any time. */
  async function stop(): Promise<boolean> {
    stops.current++
    if (!holder) return true
    const { kind, stoppedKey } = HOLDERS[holder]
    const { task, stop: send } = controls[kind]
    const id = followedId(kind)
    setStopsUnderWay((count) => count + 1)
    const accepted = await action.run(async () => {
      const answer = await send(id)
      if (answer ? task.idOf(answer) !== '' && task.isOver(answer) : id !== '') action.setMessage(t(stoppedKey))
    })
    setStopsUnderWay((count) => count - 1)
    void refresh()
    return accepted
  }

  /** As `stop`, but waits until the arms are at rest, or hold themselves. */
  async function stopAndWait(): Promise<ActiveTaskStopResult> {
    if (!(await confirmedInTime(stop()))) return false
    return untilAtRest(() => (latest.current.held ? ACTIVE_TASK_RELEASE_REQUIRED : latest.current.atRest))
  }

  return {
    ...controls,
    tasks,
    observationErrors,
    holder,
    atRest,
    held,
    starting: starts.at(-1) ?? null,
    stopping: stopsUnderWay > 0,
    stops,
    start,
    stop,
    stopAndWait,
    refresh,
  }
}

function showFailure({ error }: JsonObject, key: string) {
  const notice = describeTaskErrorNotice(error)
  if (notice) pushErrorToast(notice, { key })
}
