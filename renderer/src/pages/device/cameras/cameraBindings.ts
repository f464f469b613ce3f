import {
  cameraBindingCandidateAllowed,
  cameraSourceId,
  cameraStableId,
  deviceListItems,
} from '../../../shared/device/bindingCandidates'
import {
  cameraModesForSelection,
  cameraRecommendedMode,
  type DeviceCameraMode,
  selectedCameraMode,
} from '../../../shared/device/camera'
import { type DeviceSetupDraft, normalizeDeviceSetupDraft } from '../../../shared/device/setup'
import { asRecord, type JsonObject, str } from '../../../shared/records/record'
import type { CameraBindingRole } from '../steps/deviceBindingDraft'

export type SecondaryCameraRole = 'side' | 'gripper'

/** What a scan of the cameras found. */
export interface CameraScan {
  cameras: readonly unknown[]
  /** The backend's system; empty until a scan has told it. */
  platform: string
  /** The places whose camera is not plugged in. */
  disconnected: readonly CameraBindingRole[]
}

/** How one place for a camera is filled; texts are empty while it is not. */
export interface CameraBinding {
  source: string
  stableId: string
  width: number
  height: number
  fps: number
}

export function readCameraScan(answer: unknown): CameraScan {
  const { diagnostics, unavailable_configured_roles } = asRecord(answer)
  return {
    cameras: deviceListItems(answer, 'cameras'),
    platform: str(asRecord(diagnostics).platform, '').toLowerCase(),
    disconnected: Array.isArray(unavailable_configured_roles)
      ? unavailable_configured_roles.map((role) => (role === 'front' ? 'front' : 'secondary'))
      : [],
  }
}

export function bindableCameras({ cameras, platform }: CameraScan): unknown[] {
  return cameras.filter((camera) => cameraBindingCandidateAllowed(camera, platform))
}

export function cameraBinding(draft: DeviceSetupDraft, role: CameraBindingRole): CameraBinding {
  return role === 'front'
    ? {
        source: draft.camera_front_index,
        stableId: draft.camera_front_stable_id,
        width: draft.camera_front_width,
        height: draft.camera_front_height,
        fps: draft.camera_front_fps,
      }
    : {
        source: draft.camera_wrist_index,
        stableId: draft.camera_wrist_stable_id,
        width: draft.camera_wrist_width,
        height: draft.camera_wrist_height,
        fps: draft.camera_wrist_fps,
      }
}

export function withCameraBinding(
  draft: DeviceSetupDraft,
  role: CameraBindingRole,
  { source, stableId, width, height, fps }: CameraBinding,
  secondaryRole: SecondaryCameraRole,
): DeviceSetupDraft {
  const bound = { ...draft, camera_setup_skipped: false }
  return role === 'front'
    ? {
        ...bound,
        camera_front_index: source,
        camera_front_stable_id: stableId,
        camera_front_width: width,
        camera_front_height: height,
        camera_front_fps: fps,
      }
    : {
        ...bound,
        camera_setup_mode: 'front_side',
        camera_wrist_role: secondaryRole,
        camera_wrist_index: source,
        camera_wrist_stable_id: stableId,
        camera_wrist_width: width,
        camera_wrist_height: height,
        camera_wrist_fps: fps,
      }
}

/**
 * The scanned camera that a place is bound to. Linux may number cameras anew at every start, so a camera that is
 * plugged in elsewhere by now is found by its identity, and the one that has taken its number is not mistaken for it.
 */
export function boundCamera(
  { cameras, platform, disconnected }: CameraScan,
  draft: DeviceSetupDraft,
  role: CameraBindingRole,
): unknown {
  const { source, stableId } = cameraBinding(draft, role)
  if (!source) return undefined
  const atSource = cameras.findLast((camera) => cameraSourceId(camera) === source)
  if (!stableId || cameraStableId(atSource) === stableId) return atSource
  const sameIdentity = cameras.filter((camera) => cameraStableId(camera) === stableId)
  if (sameIdentity.length === 1) return sameIdentity[0]
  // macOS names a camera anew each time it is plugged in. Elsewhere, another identity is another camera, and so it is in
  // the place of one that is not plugged in.
  const other = cameraBinding(draft, role === 'front' ? 'secondary' : 'front')
  const isNamedAnew =
    platform === 'darwin' && !disconnected.includes(role) && cameraStableId(atSource) !== other.stableId
  return isNamedAnew || cameraStableId(atSource) === '' ? atSource : undefined
}

/** The setup with what a scan tells anew of the bound cameras; null when it told nothing new. */
export function refreshedCameraBindings(
  draft: DeviceSetupDraft,
  scan: CameraScan,
  secondaryRole: SecondaryCameraRole,
): DeviceSetupDraft | null {
  const bindable = { ...scan, cameras: bindableCameras(scan) }
  const roles = ['front', 'secondary'] as const
  return roles.reduce<DeviceSetupDraft | null>((refreshed, role) => {
    const binding = cameraBinding(draft, role)
    const camera = boundCamera(bindable, draft, role)
    const [source, stableId] = [cameraSourceId(camera), cameraStableId(camera)]
    if (!stableId || (source === binding.source && stableId === binding.stableId)) return refreshed
    return withCameraBinding(refreshed ?? draft, role, { ...binding, source, stableId }, secondaryRole)
  }, null)
}

export function cameraModes(scan: CameraScan, binding: CameraBinding): DeviceCameraMode[] {
  const modes = cameraModesForSelection(scan.cameras, binding.source)
  // Windows does not always tell the modes of a camera.
  return modes.length === 0 && scan.platform === 'win32' && binding.source ? [savedCameraMode(binding)] : modes
}

export function boundCameraMode(modes: readonly DeviceCameraMode[], binding: CameraBinding): DeviceCameraMode | null {
  if (!binding.source) return null
  return selectedCameraMode(modes, binding) ?? savedCameraMode(binding)
}

function savedCameraMode({ width, height, fps }: CameraBinding): DeviceCameraMode {
  return { id: `${width}x${height}@${fps}`, width, height, fps, pixelFormat: '' }
}

/** How a camera is bound that was just chosen: as it films now, or as the place was set before. */
export function chosenCameraBinding(scan: CameraScan, source: string, previous: CameraBinding): CameraBinding | null {
  const camera = bindableCameras(scan).find((candidate) => cameraSourceId(candidate) === source)
  if (!camera) return null
  const { width, height, fps } = cameraRecommendedMode(scan.cameras, source) ?? previous
  return { source, stableId: cameraStableId(camera), width, height, fps }
}

interface CameraStepState {
  setup: JsonObject
  scan: CameraScan
  secondaryRole: SecondaryCameraRole
  authorizationRequired: boolean
}

/** What still keeps the operator on the camera step; null when nothing does. */
export function cameraStepBlocker({
  setup,
  scan: { platform },
  secondaryRole,
  authorizationRequired,
}: CameraStepState) {
  const draft = normalizeDeviceSetupDraft(setup)
  const front = cameraBinding(draft, 'front')
  const secondary = cameraBinding(draft, 'secondary')
  const needsSecondary = !draft.camera_setup_skipped
  if (authorizationRequired) return 'device.camera.continueAuthorize'
  if (draft.camera_setup_skipped && !front.source && !secondary.source) return null
  if (!front.source) return 'device.camera.selectFront'
  if (needsSecondary && !secondary.source) return selectCameraKey('secondary', secondaryRole)
  const isSame = front.source === secondary.source || (front.stableId && front.stableId === secondary.stableId)
  if (secondary.source && isSame) return 'device.camera.continueDifferentCameras'
  const needsIdentity = !['', 'darwin', 'win32'].includes(platform)
  const lacksIdentity = !front.stableId || (needsSecondary && !secondary.stableId)
  return needsIdentity && lacksIdentity ? 'device.camera.continueRebind' : null
}

export function selectCameraKey(role: CameraBindingRole, secondaryRole: SecondaryCameraRole) {
  if (role === 'front') return 'device.camera.selectFront'
  return secondaryRole === 'gripper' ? 'device.camera.selectWrist' : 'device.camera.selectSide'
}

export function cameraLabelKey(role: CameraBindingRole, secondaryRole: SecondaryCameraRole) {
  if (role === 'front') return 'device.camera.front'
  return secondaryRole === 'gripper' ? 'device.camera.wrist' : 'device.camera.side'
}
