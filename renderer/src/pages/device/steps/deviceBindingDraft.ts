/*
 * Empties one arm's port or one camera's identity in a setup draft, and checks a setup read back
 * from the backend against that same clearing. The clearing functions return new drafts, so the
 * draft passed in stays as it was.
 */
import type { DevicePortBindingRole } from '../../../shared/device/deviceGuide'
import {
  type DeviceSetupDraft,
  normalizeDeviceSetupDraft,
  type SetupRecord,
  sameDeviceSetupFields,
} from '../../../shared/device/setup'

export type CameraBindingRole = 'front' | 'secondary'

const PORT_FIELDS = { leader: 'leader_port', follower: 'robot_port' } as const

/** What must stay as it was when a port is let go. */
const KEPT_FIELDS: readonly (keyof DeviceSetupDraft)[] = [
  'robot_type',
  'robot_model',
  'leader_type',
  'default_task_text',
  'fps',
  'camera_setup_mode',
  'camera_front_index',
  'camera_front_stable_id',
  'camera_wrist_index',
  'camera_wrist_stable_id',
  'camera_wrist_role',
  'camera_front_width',
  'camera_front_height',
  'camera_front_fps',
  'camera_wrist_width',
  'camera_wrist_height',
  'camera_wrist_fps',
]

export function clearPortBindingDraftRole(draft: DeviceSetupDraft, role: DevicePortBindingRole): DeviceSetupDraft {
  return { ...draft, [PORT_FIELDS[role]]: '' }
}

export function clearCameraDraftRole(draft: DeviceSetupDraft, role: CameraBindingRole): DeviceSetupDraft {
  // Only the index and stable id go; width, height and frame rate stay.
  return role === 'front'
    ? { ...draft, camera_front_index: '', camera_front_stable_id: '' }
    : { ...draft, camera_wrist_index: '', camera_wrist_stable_id: '' }
}

/** Whether the backend let go of this port and of nothing else. */
export function portBindingMutationConfirmed(
  setupNow: SetupRecord,
  setupBefore: SetupRecord,
  role: DevicePortBindingRole,
): boolean {
  const now = normalizeDeviceSetupDraft(setupNow)
  // For a leader, COM3 and COM4 before give an expected '' and COM4, so losing the follower's port
  // as well is not confirmed.
  const expected = clearPortBindingDraftRole(normalizeDeviceSetupDraft(setupBefore), role)
  return sameDeviceSetupFields(now, expected, ['robot_port', 'leader_port', ...KEPT_FIELDS])
}

export function cameraBindingMutationConfirmed(setupNow: SetupRecord, role: CameraBindingRole): boolean {
  const now = normalizeDeviceSetupDraft(setupNow)
  // Compares the setup with its own cleared copy, which match only if both identity fields are
  // already empty. No earlier setup is needed, and changes elsewhere go unnoticed.
  return sameDeviceSetupFields(
    now,
    clearCameraDraftRole(now, role),
    role === 'front'
      ? ['camera_front_index', 'camera_front_stable_id']
      : ['camera_wrist_index', 'camera_wrist_stable_id'],
  )
}
