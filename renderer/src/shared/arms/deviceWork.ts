import { isRecord } from '../api'
import { deviceSetupGuardReason, isDampedHoldMotion } from '../device/setupGuard'
import {
  calibrationJobSummary,
  gravityCompensationIsActive,
  motionLifecycleState,
  normalizedDeviceState,
  sessionZeroId,
  sessionZeroIsTerminal,
} from '../device/workflowRecords'
import { asRecord, type JsonObject } from '../records/record'
import { CALIBRATION, type DeviceTask, GRAVITY_COMPENSATION, SESSION_ZERO, TELEOP_TEST } from './deviceTasks'
import { isGoneWork } from './goneWork'
import { isHardwareReleasedRuntime } from './hardwareSafety'

/** What the last load of the screen says about the arms' work. */
export interface ListedDeviceTasks {
  calibration: { active: unknown; latest: unknown }
  motion: { active: unknown; latest: unknown }
  gravityActive: unknown
  sessionZero: unknown
}

/** The newest record of each kind of work; empty when there is none. */
export type DeviceTaskRecords = Record<'calibration' | 'motion' | 'gravity' | 'sessionZero', JsonObject>

/** `own` holds what this screen itself received since: by a command, or by following a task. */
export function currentDeviceTasks(
  listed: ListedDeviceTasks | null,
  own: Partial<Record<keyof DeviceTaskRecords, JsonObject | null>> = {},
): DeviceTaskRecords {
  const ownMotion = isAcknowledged(own.motion) ? null : own.motion
  return {
    calibration: newest(CALIBRATION, listedCalibration(listed?.calibration), own.calibration),
    motion: newest(TELEOP_TEST, listedTeleopTest(listed?.motion), ownMotion),
    gravity: newest(GRAVITY_COMPENSATION, asRecord(listed?.gravityActive), own.gravity),
    sessionZero: newest(SESSION_ZERO, asRecord(listed?.sessionZero), own.sessionZero),
  }
}

/**
 * A task that still runs is this screen's own, whatever an older load lists: the arms do one thing at a time. One that
 * has ended gives way to another one.
 */
function newest(task: DeviceTask, lastListed: JsonObject, own: JsonObject | null | undefined): JsonObject {
  const listed = task.isOver(lastListed) || !isGoneWork(task.idOf(lastListed), lastListed) ? lastListed : {}
  if (!own) return listed
  const listedId = task.idOf(listed)
  return !task.isOver(own) || !listedId || listedId === task.idOf(own) ? own : listed
}

function listedCalibration(calibration: ListedDeviceTasks['calibration'] | undefined): JsonObject {
  const active = asRecord(calibrationJobSummary(calibration?.active))
  if (hasFields(active)) return active
  const latest = asRecord(calibrationJobSummary(calibration?.latest))
  // One that nobody ended and that is not at work any more was lost with its backend.
  return CALIBRATION.isOver(latest) ? latest : {}
}

/**
 * A test that has ended counts as long as it says something about the arms as they are bound now, and one that still
 * holds an arm in any case.
 */
function listedTeleopTest(motion: ListedDeviceTasks['motion'] | undefined): JsonObject {
  const active = asRecord(motion?.active)
  if (hasFields(active)) return active
  const latest = asRecord(motion?.latest)
  const test = isRecord(latest.session) ? latest.session : latest
  if (isDampedHoldMotion(test)) return test
  if (isAcknowledged(latest) || isAcknowledged(test)) return {}
  const fitsBinding = latest.proof_matches_current_binding === true || latest.proofMatchesCurrentBinding === true
  return (fitsBinding && TELEOP_TEST.isOver(test)) || failedForCalibration(test) ? test : {}
}

function failedForCalibration(test: JsonObject): boolean {
  const { code, name } = asRecord(test.error)
  const ended = normalizedDeviceState(motionLifecycleState(test))
  return ['failed', 'stopped'].includes(ended) && (Number(code) === 4021 || name === 'setup.teleop.calibration_invalid')
}

function isAcknowledged(test: JsonObject | null | undefined): boolean {
  return test?.failure_acknowledged === true || test?.failureAcknowledged === true
}

const hasFields = (record: JsonObject) => Object.keys(record).length > 0

export type DeviceNavigationReason = 'device-session-zero' | 'device-gravity' | 'device-calibration' | 'device-teleop'

/** Whose record tells of it. */
export const HOLDERS = {
  'device-session-zero': 'sessionZero',
  'device-gravity': 'gravity',
  'device-calibration': 'calibration',
  'device-teleop': 'motion',
} as const satisfies Record<DeviceNavigationReason, keyof DeviceTaskRecords>

export const DEVICE_TASKS: Readonly<Record<keyof DeviceTaskRecords, DeviceTask>> = {
  calibration: CALIBRATION,
  sessionZero: SESSION_ZERO,
  motion: TELEOP_TEST,
  gravity: GRAVITY_COMPENSATION,
}

/** Which work has the arms now. */
export function deviceNavigationReason(tasks: DeviceTaskRecords): DeviceNavigationReason | null {
  if (sessionZeroId(tasks.sessionZero) && !sessionZeroIsTerminal(tasks.sessionZero)) return 'device-session-zero'
  if (gravityCompensationIsActive(tasks.gravity)) return 'device-gravity'
  // A backend that has let go of the arm may leave the rest of the record as it was.
  const motion = isHardwareReleasedRuntime(tasks.motion) ? {} : tasks.motion
  return deviceSetupGuardReason({ calibration: tasks.calibration, motion })
}
