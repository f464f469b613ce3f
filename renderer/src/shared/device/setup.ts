import { firstPresent, type ProjectRecord } from '../project'
import { stringValue } from './normalization'

/** The backend's device setup, as it came. */
export type SetupRecord = ProjectRecord | null | undefined

export function setupRobotType(setup: SetupRecord, fallback = ''): string {
  return stringValue(firstPresent(setup ?? {}, 'robot_type', 'robotType', 'robot_id', 'robotId'), fallback)
}

export function setupRobotModel(setup: SetupRecord, fallback = '—'): string {
  const model = firstPresent(setup ?? {}, 'robot_model', 'robotModel') ?? setupRobotType(setup)
  return stringValue(model, fallback)
}

/** Which very arm this is. Setups often repeat the arm's type in this place, which names no single arm. */
export function setupRobotHardwareId(setup: SetupRecord, fallback = ''): string {
  const keys = ['robot_hardware_id', 'robotHardwareId', 'hardware_robot_id', 'hardwareRobotId', 'robot_id', 'robotId']
  const identity = stringValue(firstPresent(setup ?? {}, ...keys))
  return identity && identity !== setupRobotType(setup) ? identity : fallback
}
