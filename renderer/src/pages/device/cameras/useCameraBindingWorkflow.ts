/*
 * Keeps the saved camera bindings in step with the scan and sends changes of them to the backend.
 * The saved setup is overlaid with what the scan tells anew, and that draft is the base for
 * choosing a camera, setting a mode and clearing a place. Each change goes through saves.change as
 * a write paired with a check of what it should have changed, and setting a mode first adjusts its
 * frame rate. The draft is worked out at each render and held in no state of its own.
 */
import { useState } from 'react'
import { api } from '../../../shared/api'
import { trackAnalyticsEvent } from '../../../shared/desktop/analytics'
import { cameraSourceId } from '../../../shared/device/bindingCandidates'
import { cameraFpsMatchRequest, cameraStreamSettingsConfirmed } from '../../../shared/device/camera'
import { cameraLayoutFromSetup, cameraLayoutSecondaryRole } from '../../../shared/device/deviceGuide'
import {
  buildDeviceCameraPayload,
  type DeviceSetupDraft,
  normalizeDeviceSetupDraft,
} from '../../../shared/device/setup'
import type { AsyncAction } from '../../../shared/hooks/useAsyncAction'
import { useShown } from '../../../shared/hooks/useShown'
import { useT } from '../../../shared/i18n'
import { asRecord, type JsonObject, num, str } from '../../../shared/records/record'
import {
  type CameraBindingRole,
  cameraBindingMutationConfirmed,
  clearCameraDraftRole,
} from '../steps/deviceBindingDraft'
import type { SetupSaves } from '../steps/useSetupSaves'
import {
  boundCamera,
  type CameraScan,
  cameraBinding,
  chosenCameraBinding,
  readCameraScan,
  refreshedCameraBindings,
  withCameraBinding,
} from './cameraBindings'
import type { useCameraScan } from './useCameraScan'

interface CameraBindingOptions {
  action: AsyncAction
  saves: SetupSaves
  projectId: string
  setup: JsonObject
  cameraScan: ReturnType<typeof useCameraScan>
}

const STABLE_IDS = ['camera_front_stable_id', 'camera_wrist_stable_id'] as const

/**
 * Fields that must match after a camera is bound to a place. The other place's size and rate are
 * left out, while both indexes stay in, so a bind that disturbs the other camera's index does not
 * count as confirmed.
 */
const BOUND_FIELDS = {
  front: [
    'camera_setup_mode',
    'camera_setup_skipped',
    'camera_front_index',
    'camera_front_width',
    'camera_front_height',
    'camera_front_fps',
    'camera_wrist_index',
    'camera_wrist_role',
  ],
  secondary: [
    'camera_setup_mode',
    'camera_setup_skipped',
    'camera_front_index',
    'camera_wrist_index',
    'camera_wrist_role',
    'camera_wrist_width',
    'camera_wrist_height',
    'camera_wrist_fps',
  ],
} as const satisfies Record<CameraBindingRole, readonly (keyof DeviceSetupDraft)[]>

/** Binds the cameras to their places and sets how they film. */
export function useCameraBindingWorkflow({ action, saves, projectId, setup, cameraScan }: CameraBindingOptions) {
  const t = useT()
  const [rescanning, setRescanning] = useState(false)
  const shown = useShown()
  const saved = normalizeDeviceSetupDraft(setup)
  const secondaryRole = cameraLayoutSecondaryRole(cameraLayoutFromSetup(setup))
  const { scan } = cameraScan
  // Falls back to the saved setup when the scan adds nothing. A camera that moved from /dev/video0
  // to /dev/video2 with the same identity shows here at its new number before anything is saved.
  const draft = refreshedCameraBindings(saved, scan, secondaryRole) ?? saved

  async function rescanCameras() {
    // A rescan may end in a write of its own, so it does not start while another save or action is
    // under way.
    if (saves.saving || action.busy) return
    setRescanning(true)
    // Its failure stands among the cameras.
    const result = await cameraScan.reload({ silent: true })
    // Who has left the cameras may have bound others since.
    if (result.ok && shown.current) await saveRefreshedBindings(readCameraScan(result.data))
    setRescanning(false)
  }

  async function saveRefreshedBindings(newScan: CameraScan) {
    const refreshed = refreshedCameraBindings(saved, newScan, secondaryRole)
    // Without this, each rescan would write the setup even when no binding had changed.
    if (!refreshed) return
    const payload = buildDeviceCameraPayload(refreshed)
    await saves.change({
      successMessage: t('device.save.sent'),
      write: () => api.saveCamera(payload),
      confirm: () => saves.confirm(payload, ['camera_front_index', 'camera_wrist_index', ...STABLE_IDS]),
    })
  }

  async function selectCameraForRole(role: CameraBindingRole, cameraId: string) {
    const previous = cameraBinding(saved, role)
    const chosen = chosenCameraBinding(scan, cameraId, previous)
    // Compared with the saved binding, not the draft: a camera that the draft already shows at its
    // new number still differs from what is saved, so choosing it writes it.
    if (!chosen || (chosen.source === previous.source && chosen.stableId === previous.stableId)) return
    const payload = buildDeviceCameraPayload(withCameraBinding(draft, role, chosen, secondaryRole))
    const result = await saves.change({
      stage: 'camera',
      write: () => api.saveCamera(payload),
      // macOS names a camera anew each time it is plugged in.
      confirm: () => saves.confirm(payload, [...BOUND_FIELDS[role], ...(scan.platform === 'darwin' ? [] : STABLE_IDS)]),
    })
    // No result means there is no outcome to report, so no event is sent.
    if (!result) return
    trackAnalyticsEvent('camera_bind_result', {
      success: result.ok,
      role,
      project_id: projectId || undefined,
      ...(result.ok
        ? {
            bound_role_count: [payload.camera_front_index, payload.camera_wrist_index].filter((source) =>
              str(source, ''),
            ).length,
            robot_model: saved.robot_model || undefined,
          }
        : { failure_reason: result.notice.message.slice(0, 80) }),
    })
  }

  /** Gives true once the backend holds this very mode. */
  async function applyCameraModeForRole(
    role: CameraBindingRole,
    mode: { width: number; height: number; fps: number },
  ): Promise<boolean> {
    const binding = cameraBinding(draft, role)
    if (!binding.source) return false
    // Replaced in prepare once the rate is matched; write and confirm read this same variable, so
    // the check is made against what was sent.
    let next = withCameraBinding(draft, role, { ...binding, ...mode }, secondaryRole)
    const result = await saves.change({
      stage: 'camera',
      prepare: async () => {
        // One that is not plugged in cannot be asked, and the one that has taken its number is another.
        const camera = cameraSourceId(boundCamera(scan, draft, role))
        const request = cameraFpsMatchRequest(scan.cameras, camera, mode.fps, mode)
        const matched = request && asRecord(await api.matchCameraFps(request)).fps
        // Asked for 30 and answered 29, the place is set to 29; with no request or no rate in the
        // answer it stays at 30.
        const fps = matched === null || matched === undefined ? mode.fps : num(matched, mode.fps)
        next = withCameraBinding(draft, role, { ...binding, ...mode, fps }, secondaryRole)
      },
      write: () => api.saveCamera(buildDeviceCameraPayload(next)),
      confirm: async () => {
        // A place without a camera was sent no mode, so there is none to come back.
        const sent = next.camera_wrist_index ? next : { ...next, camera_setup_mode: 'front_only' }
        if (!cameraStreamSettingsConfirmed(await saves.readBack(), sent)) {
          throw saves.unconfirmed('device.camera.modeNotConfirmed')
        }
      },
    })
    // A save that gave no result counts as not applied.
    return result?.ok ?? false
  }

  async function clearCameraBinding(role: CameraBindingRole) {
    await saves.change({
      write: () => api.saveCamera(buildDeviceCameraPayload(clearCameraDraftRole(draft, role))),
      confirm: async () => {
        if (!cameraBindingMutationConfirmed(await saves.readBack(), role)) {
          throw saves.unconfirmed('device.camera.rebindNotConfirmed')
        }
      },
    })
  }

  return {
    draft,
    secondaryRole,
    rescanning,
    rescanCameras,
    selectCameraForRole,
    applyCameraModeForRole,
    clearCameraBinding,
  }
}
