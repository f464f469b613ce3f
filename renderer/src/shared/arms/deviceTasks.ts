import { api, isRecord } from '../api'
import {
  calibrationIsTerminal,
  calibrationJobId,
  gravityCompensationIsActive,
  gravityCompensationSessionId,
  motionVerificationId,
  motionVerificationIsTerminal,
  normalizedDeviceState,
  sessionZeroId,
  sessionZeroIsTerminal,
} from '../device/workflowRecords'
import { asRecord, type JsonObject } from '../records/record'

/** One kind of work with the arms: how the backend is asked about it, and what its records mean. */
export interface DeviceTask {
  idOf: (record: unknown) => string
  isOver: (record: unknown) => boolean
  /** Where a reply may hold the record, when it is not the record itself. */
  member: 'job' | 'session'
  /** The error code of a task that the backend does not know, or no longer. */
  goneCode: number
  read: (id: string) => Promise<unknown>
  stop: (id: string) => Promise<unknown>
  /** Stops it while its id is not known yet. */
  stopActive?: () => Promise<unknown>
}

export const CALIBRATION: DeviceTask = {
  idOf: calibrationJobId,
  isOver: calibrationIsTerminal,
  member: 'job',
  goneCode: 4401,
  read: api.getCalibration,
  stop: api.stopCalibration,
  stopActive: api.stopActiveCalibration,
}

export const SESSION_ZERO: DeviceTask = {
  idOf: sessionZeroId,
  isOver: sessionZeroIsTerminal,
  member: 'session',
  goneCode: 4101,
  read: api.getSessionZero,
  stop: api.stopSessionZero,
}

export const GRAVITY_COMPENSATION: DeviceTask = {
  idOf: gravityCompensationSessionId,
  isOver: (session) => !gravityCompensationIsActive(session),
  member: 'session',
  goneCode: 4302,
  read: api.getGravityCompensation,
  stop: api.stopGravityCompensation,
  stopActive: api.stopActiveGravityCompensation,
}

/** The backend calls it motion verification. */
export const TELEOP_TEST: DeviceTask = {
  idOf: motionVerificationId,
  isOver: motionVerificationIsTerminal,
  member: 'session',
  goneCode: 4201,
  read: api.getMotionVerification,
  stop: api.stopMotionVerification,
  stopActive: api.stopActiveMotionVerification,
}

const ENDING = ['stopping', 'damped_hold']

/** Whether a stop has reached it. Another one would be one too many. */
export const taskIsEnding = (task: DeviceTask, record: JsonObject): boolean =>
  task.isOver(record) ||
  [record.status, record.phase].map(normalizedDeviceState).some((state) => ENDING.includes(state))

export function taskRecord({ member }: DeviceTask, reply: unknown): JsonObject {
  const record = asRecord(reply)
  return isRecord(record[member]) ? record[member] : record
}
