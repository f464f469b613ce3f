import { asRecord, firstPresent, type JsonObject } from '../records/record'
import { stringValue } from './normalization'

export type CameraLivenessRole = 'front' | 'wrist'

/** The bound cameras that the backend no longer finds. A binding that it cannot verify is not missed. */
export function missingCameraRoleKeys(verdict: unknown): CameraLivenessRole[] {
  const { roles } = asRecord(verdict)
  if (!Array.isArray(roles)) return []
  return roles
    .map(asRecord)
    .filter(({ status }) => status === 'missing')
    .map(({ role }) => (role === 'secondary' ? 'wrist' : 'front'))
}

/** The roles without a camera. A setup that could not be read is not held against the operator. */
export function unboundCameraRoles(setup: unknown): CameraLivenessRole[] {
  if (typeof setup !== 'object' || setup === null) return []
  const record = setup as JsonObject
  const skipped = record.camera_setup_skipped === true || record.cameraSetupSkipped === true
  const isBound = (...names: string[]) => !skipped && stringValue(firstPresent(record, ...names)) !== ''
  const unbound: CameraLivenessRole[] = []
  if (!isBound('camera_front_index', 'cameraFrontIndex')) unbound.push('front')
  if (!isBound('camera_wrist_index', 'cameraWristIndex')) unbound.push('wrist')
  return unbound
}
