import { missingCameraRoleKeys, unboundCameraRoles } from '../../shared/device/cameraLiveness'
import { type SetupRecord, setupRobotPort } from '../../shared/device/setup'
import type { Translator } from '../../shared/i18n'
import { asRecord, firstPresent, type JsonObject, str } from '../../shared/records/record'
import type { ArmRole } from './armPresence'

/** Why the service does not open: for the operator, and as a fixed word for the usage events. */
export interface OpeningObstacle {
  reason: 'follower_required' | 'camera_required' | 'camera_missing' | 'arm_faulted'
  message: string
}

/** Whether a follower is bound and calibrated; null when the setup does not tell. */
export function followerReadyFromSetup(setup: SetupRecord): boolean | null {
  if (!setup) return null
  const isBound =
    setupRobotPort(setup) !== '' &&
    str(firstPresent(setup, 'robot_type', 'robotType'), '') !== '' &&
    str(firstPresent(setup, 'robot_id', 'robotId'), '') !== ''
  if (!isBound) return false
  const { calibration } = asRecord(setup.readiness)
  return typeof calibration === 'boolean' ? calibration : null
}

/** What the setup lacks. One that could not be read stands in nobody's way. */
export function setupObstacle(setup: SetupRecord, t: Translator): OpeningObstacle | null {
  if (followerReadyFromSetup(setup) === false) {
    return { reason: 'follower_required', message: t('remote.error.followerRequired') }
  }
  if (unboundCameraRoles(setup).length > 0) {
    return { reason: 'camera_required', message: t('remote.error.cameraRequired') }
  }
  return null
}

/** What the hardware lacks at this moment. */
export function hardwareObstacle(
  cameraCheck: unknown,
  armStatus: JsonObject | null,
  t: Translator,
): OpeningObstacle | null {
  const missing = missingCameraRoleKeys(cameraCheck)
  if (missing.length > 0 || asRecord(cameraCheck).all_found === false) {
    const names = missing.map((role) => t(`device.camera.${role}`))
    return { reason: 'camera_missing', message: withNames(t('remote.error.cameraGone'), names) }
  }
  return isArmFaulted(armStatus) ? { reason: 'arm_faulted', message: t('remote.error.armFaulted') } : null
}

export function isArmFaulted(armStatus: JsonObject | null): boolean {
  return armStatus?.mode === 'fault' || Boolean(armStatus?.error)
}

export function armsNotWiredText(missing: readonly ArmRole[], t: Translator): string {
  return withNames(
    t('remote.error.armNotWired'),
    missing.map((role) => t(`remote.arm.${role}Arm`)),
  )
}

const withNames = (text: string, names: readonly string[]) =>
  names.length > 0 ? `${text} (${names.join(', ')})` : text
