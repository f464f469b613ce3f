/*
 * Derives the state of the setup guide from loosely typed backend records: finished steps, a
 * waiting calibration, the port to bind next, a vanished port and the camera layout. The functions
 * are pure and share no state. The check for a vanished port first asks for the arm's transport,
 * because a scan of serial ports says nothing about a CAN channel.
 */
import { asRecord, firstPresent } from '../records/record'
import { devicePortPath } from './bindingCandidates'
import { normalizedStatus, stringValue } from './normalization'
import { isPhysicalK330RsFollower } from './profiles'
import {
  isSoftwareRobotType,
  type SetupRecord,
  setupLeaderPort,
  setupLeaderType,
  setupRobotPort,
  setupRobotType,
} from './setup'

export type DeviceSetupStep = 'model' | 'ports' | 'camera' | 'calibration' | 'teleop'
export type DevicePortBindingRole = 'leader' | 'follower'
export type CameraLayoutGuide = 'front_side' | 'front_wrist'

/** The steps that the backend counts as done; it alone decides. */
export function deviceSetupReadiness(setup: unknown): Record<DeviceSetupStep, boolean> {
  const { model, ports, camera, calibration, teleop } = asRecord(asRecord(setup).readiness)
  return {
    model: model === true,
    ports: ports === true,
    camera: camera === true,
    calibration: calibration === true,
    teleop: teleop === true,
  }
}

/** Whether a calibration by hand waits for the operator. */
export function manualCalibrationAwaitingNext(mode: unknown, state: unknown): boolean {
  return normalizedStatus(mode) !== 'auto_feetech' && normalizedStatus(state) === 'awaiting_next'
}

/** The arm whose port is to be chosen next: the leader first. */
export function nextDevicePortBindingRole(
  setup: SetupRecord,
  { followerOnly = false } = {},
): DevicePortBindingRole | null {
  const robotType = setupRobotType(setup)
  const leaderType = setupLeaderType(setup)
  // One software arm on either side stops port binding for the pair, and `followerOnly` does not
  // lift this.
  if (!robotType || isSoftwareRobotType(robotType) || isSoftwareRobotType(leaderType)) return null
  if (!followerOnly) {
    // Without a leader type the follower is not offered either, unless `followerOnly` skips this
    // block.
    if (!leaderType) return null
    if (!setupLeaderPort(setup)) return 'leader'
  }
  return setupRobotPort(setup) ? null : 'follower'
}

export function devicePortBindingTransport(robotType: unknown, role: DevicePortBindingRole): 'serial' | 'can' {
  // The role matters as well as the type: the leader paired with a physical K330 RS follower is
  // still on serial.
  return role === 'follower' && isPhysicalK330RsFollower(robotType) ? 'can' : 'serial'
}

/** Whether an arm's serial port has gone since it was bound; null stands for "not scanned yet". */
export function boundSerialPortMissingAfterScan(
  ports: readonly unknown[] | null,
  setup: SetupRecord,
  role: DevicePortBindingRole,
): boolean {
  // An empty array is truthy and passes on, so after a scan that found nothing a bound 'COM3'
  // counts as missing.
  if (!ports || devicePortBindingTransport(setupRobotType(setup), role) === 'can') return false
  const bound = role === 'leader' ? setupLeaderPort(setup) : setupRobotPort(setup)
  // An arm with no bound port has nothing to lose, hence the test for '' first.
  return bound !== '' && !ports.some((port) => devicePortPath(port) === bound)
}

export function cameraLayoutFromSetup(setup: unknown): CameraLayoutGuide | null {
  const role = stringValue(firstPresent(asRecord(setup), 'camera_wrist_role', 'cameraWristRole')).toLowerCase()
  if (role === 'gripper' || role === 'wrist') return 'front_wrist'
  return role === 'side' ? 'front_side' : null
}

export function cameraLayoutSecondaryRole(layout: CameraLayoutGuide | null): 'gripper' | 'side' {
  // A null layout also gives 'side'. A stored role of 'wrist' comes back from here as 'gripper',
  // since both map to `front_wrist`.
  return layout === 'front_wrist' ? 'gripper' : 'side'
}
