/*
 * Reads the backend's loosely keyed device setup, turns it into a complete flat draft and builds
 * the camera part of a save from that draft. The readers try several key names in order and take a
 * fallback when no usable text is found. normalizeDeviceSetupDraft reuses them, applyDeviceProfile
 * swaps the arms of a draft, and buildDeviceCameraPayload takes the draft as it then stands. No
 * state is kept here: a changed draft is a new object.
 */
import { firstPresent, type JsonObject, num } from '../records/record'
import { cameraBindingPayload, cameraStableBindingPayload } from './cameraBinding'
import { stringValue } from './normalization'
import { DEVICE_HARDWARE_PROFILES, DEVICE_SOFTWARE_PROFILES, type DeviceProfileId } from './profiles'

/** The backend's device setup, as it came. */
export type SetupRecord = JsonObject | null | undefined

export function setupRobotType(setup: SetupRecord, fallback = ''): string {
  return stringValue(firstPresent(setup ?? {}, 'robot_type', 'robotType', 'robot_id', 'robotId'), fallback)
}

export function setupLeaderType(setup: SetupRecord, fallback = ''): string {
  return stringValue(firstPresent(setup ?? {}, 'leader_type', 'leaderType', 'leader_id', 'leaderId'), fallback)
}

/**
 * Without a model key the type stands in for the model. A model that is present but empty gives
 * the fallback instead, so { robot_type: 'so101_follower', robot_model: '' } reads '—'.
 */
export function setupRobotModel(setup: SetupRecord, fallback = '—'): string {
  const model = firstPresent(setup ?? {}, 'robot_model', 'robotModel') ?? setupRobotType(setup)
  return stringValue(model, fallback)
}

/** Which very arm this is. Setups often repeat the arm's type in this place, which names no single arm. */
export function setupRobotHardwareId(setup: SetupRecord, fallback = ''): string {
  const keys = ['robot_hardware_id', 'robotHardwareId', 'hardware_robot_id', 'hardwareRobotId', 'robot_id', 'robotId']
  const identity = stringValue(firstPresent(setup ?? {}, ...keys))
  // With only robot_id 'so101_follower', the type is read from that same key, so the two are equal
  // and the fallback is returned. Just the first key present is compared; later keys are not tried
  // when it repeats the type.
  return identity && identity !== setupRobotType(setup) ? identity : fallback
}

export function setupDefaultTaskText(setup: SetupRecord, fallback = '—'): string {
  return stringValue(firstPresent(setup ?? {}, 'default_task_text', 'defaultTaskText'), fallback)
}

export function setupRobotPort(setup: SetupRecord, fallback = ''): string {
  return stringValue(firstPresent(setup ?? {}, 'robot_port', 'robotPort'), fallback)
}

export function setupLeaderPort(setup: SetupRecord, fallback = ''): string {
  return stringValue(firstPresent(setup ?? {}, 'leader_port', 'leaderPort'), fallback)
}

/** Whether the backend emulates the follower. */
export function isSoftwareDeviceSetup(setup: SetupRecord): boolean {
  return isSoftwareRobotType(setupRobotType(setup))
}

/**
 * Expects trimmed text, as setupRobotType returns it: only the case is evened out here, and a
 * leading blank would make the prefix test fail.
 */
export function isSoftwareRobotType(robotType: string): boolean {
  return robotType.toLowerCase().startsWith('vantorel_virtual_')
}

/** The setup as it is edited and compared: every field is there, and texts are trimmed. */
export interface DeviceSetupDraft {
  robot_port: string
  leader_port: string
  robot_type: string
  /**
   * Empty when the setup names no model; unlike setupRobotModel, the draft does not put the type
   * here.
   */
  robot_model: string
  leader_type: string
  default_task_text: string
  fps: number
  /**
   * Only the exact text 'front_side' lets a save include a second camera.
   */
  camera_setup_mode: string
  camera_setup_skipped: boolean
  /**
   * A camera number or a device path, both held as text. '' means that no camera is bound, while
   * '0' is a valid camera.
   */
  camera_front_index: string
  camera_front_stable_id: string
  camera_wrist_index: string
  camera_wrist_stable_id: string
  camera_wrist_role: string
  camera_front_width: number
  camera_front_height: number
  camera_front_fps: number
  camera_wrist_width: number
  camera_wrist_height: number
  camera_wrist_fps: number
}

/**
 * A draft's own keys are the snake_case names read here, so a draft passed in again follows the
 * same rules. A null setup gives the defaults throughout.
 */
export function normalizeDeviceSetupDraft(setup: SetupRecord): DeviceSetupDraft {
  const record = setup ?? {}
  const text = (...names: string[]) => stringValue(firstPresent(record, ...names))
  const number = (fallback: number, ...names: string[]) => num(firstPresent(record, ...names), fallback)
  // The front size is read ahead of the result because the second camera inherits it: a front
  // width of 1280 with no second width gives 1280 for both, not 640.
  const frontWidth = number(640, 'camera_front_width', 'cameraFrontWidth')
  const frontHeight = number(480, 'camera_front_height', 'cameraFrontHeight')
  return {
    robot_port: setupRobotPort(record),
    leader_port: setupLeaderPort(record),
    robot_type: setupRobotType(record),
    robot_model: text('robot_model', 'robotModel'),
    leader_type: setupLeaderType(record),
    default_task_text: setupDefaultTaskText(record, 'Stack the blue blocks into the tray in order'),
    fps: num(record.fps, 30),
    camera_setup_mode: text('camera_setup_mode', 'cameraSetupMode') || 'front_only',
    camera_setup_skipped: record.camera_setup_skipped === true || record.cameraSetupSkipped === true,
    camera_front_index: text('camera_front_index', 'cameraFrontIndex'),
    camera_front_stable_id: text('camera_front_stable_id', 'cameraFrontStableId'),
    camera_wrist_index: text('camera_wrist_index', 'cameraWristIndex'),
    camera_wrist_stable_id: text('camera_wrist_stable_id', 'cameraWristStableId'),
    camera_wrist_role: text('camera_wrist_role', 'cameraWristRole'),
    camera_front_width: frontWidth,
    camera_front_height: frontHeight,
    camera_front_fps: number(30, 'camera_front_fps', 'cameraFrontFps'),
    camera_wrist_width: number(frontWidth, 'camera_wrist_width', 'cameraWristWidth'),
    camera_wrist_height: number(frontHeight, 'camera_wrist_height', 'cameraWristHeight'),
    camera_wrist_fps: number(30, 'camera_wrist_fps', 'cameraWristFps'),
  }
}

/** Whether two setups agree on these fields; every save is confirmed by it. */
export function sameDeviceSetupFields(
  left: DeviceSetupDraft,
  right: DeviceSetupDraft,
  fields: readonly (keyof DeviceSetupDraft)[],
): boolean {
  // Strict equality is enough because the fields hold only strings, numbers and booleans. An empty
  // list of fields counts as agreement.
  return fields.every((field) => left[field] === right[field])
}

/**
 * Sizes, frame rates and the task text are not listed, so they survive a change of arms.
 */
const NOTHING_BOUND = {
  robot_port: '',
  leader_port: '',
  camera_setup_mode: 'front_only',
  camera_setup_skipped: false,
  camera_front_index: '',
  camera_front_stable_id: '',
  camera_wrist_index: '',
  camera_wrist_stable_id: '',
  camera_wrist_role: '',
} satisfies Partial<DeviceSetupDraft>

/** Chooses a pair of arms. Other arms than before start without ports and cameras. */
export function applyDeviceProfile(draft: DeviceSetupDraft, profileId: DeviceProfileId): DeviceSetupDraft {
  const profile = [...DEVICE_HARDWARE_PROFILES, ...DEVICE_SOFTWARE_PROFILES].find(({ id }) => id === profileId)
  // An id found in neither list returns the very same draft object.
  if (!profile) return draft
  const { robotType: robot_type, robotModel: robot_model, leaderType: leader_type } = profile
  // The model is left out of the comparison, so a differing model name alone does not cost the
  // operator the ports and cameras. A change of either arm clears both ports.
  const sameArms = draft.robot_type === robot_type && draft.leader_type === leader_type
  // The order of the spreads matters: the reset must come after the draft to override it.
  return { ...draft, ...(sameArms ? {} : NOTHING_BOUND), robot_type, robot_model, leader_type }
}

/** What a save of the cameras sends. */
export function buildDeviceCameraPayload(draft: DeviceSetupDraft) {
  const skipped = draft.camera_setup_skipped
  const hasLayout = !skipped && draft.camera_setup_mode === 'front_side'
  // The index alone decides: a stable id without an index is not sent.
  const hasSecondary = hasLayout && draft.camera_wrist_index.trim() !== ''
  // The blank role is filled before the renaming below, so it goes out as 'side'; without a layout
  // no role is sent at all.
  const role = draft.camera_wrist_role.trim() || 'side'
  // Skipping wins over the layout: a skipped draft with two cameras sends 'front_only', an empty
  // front index and null bindings, while the front size and rate still go out.
  return {
    camera_setup_mode: hasLayout ? 'front_side' : 'front_only',
    camera_setup_skipped: skipped,
    camera_front_index: skipped ? '' : cameraBindingPayload(draft.camera_front_index, ''),
    camera_front_stable_id: skipped ? null : cameraStableBindingPayload(draft.camera_front_stable_id),
    camera_wrist_index: hasSecondary ? cameraBindingPayload(draft.camera_wrist_index, null) : null,
    camera_wrist_stable_id: hasSecondary ? cameraStableBindingPayload(draft.camera_wrist_stable_id) : null,
    // Older setups call the camera at the gripper "wrist".
    camera_wrist_role: hasLayout ? (role.toLowerCase() === 'wrist' ? 'gripper' : role) : null,
    camera_front_width: draft.camera_front_width,
    camera_front_height: draft.camera_front_height,
    camera_front_fps: draft.camera_front_fps,
    camera_wrist_width: hasSecondary ? draft.camera_wrist_width : null,
    camera_wrist_height: hasSecondary ? draft.camera_wrist_height : null,
    camera_wrist_fps: hasSecondary ? draft.camera_wrist_fps : null,
  }
}
