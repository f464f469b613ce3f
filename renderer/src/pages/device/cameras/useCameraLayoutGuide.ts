/*
 * Runs the guide in which the operator picks a camera layout. The pick lives in local state until
 * it is applied, and applying closes the guide only when the save succeeds. Opening it again by
 * hand starts from the layout of the setup.
 */
import { useState } from 'react'
import { api } from '../../../shared/api'
import {
  type CameraLayoutGuide,
  cameraLayoutFromSetup,
  cameraLayoutSecondaryRole,
} from '../../../shared/device/deviceGuide'
import { buildDeviceCameraPayload, normalizeDeviceSetupDraft, setupRobotModel } from '../../../shared/device/setup'
import type { JsonObject } from '../../../shared/records/record'
import { hideGuide, isGuideHidden } from '../steps/guidePreference'
import type { SetupSaves } from '../steps/useSetupSaves'

/** Lets the operator choose where the cameras stand; it comes by itself each time he comes to them. */
export function useCameraLayoutGuide(setup: JsonObject, saves: SetupSaves) {
  const draft = normalizeDeviceSetupDraft(setup)
  const robotModel = setupRobotModel(setup, '')
  const savedLayout = cameraLayoutFromSetup(setup)
  const layout = savedLayout ?? 'front_side'
  // Worked out once at mount, so a later change of the setup neither opens nor closes the guide by
  // itself.
  const [open, setOpen] = useState(() => !draft.camera_setup_skipped && !isGuideHidden('camera-guide', robotModel))
  const [selection, select] = useState<CameraLayoutGuide>(layout)

  async function apply() {
    // Applying a layout also takes back an earlier skip of the cameras.
    const payload = buildDeviceCameraPayload({
      ...draft,
      camera_setup_skipped: false,
      camera_setup_mode: 'front_side',
      camera_wrist_role: cameraLayoutSecondaryRole(selection),
    })
    const result = await saves.change({
      stage: 'camera',
      write: () => api.saveCamera(payload),
      confirm: () => saves.confirm(payload, ['camera_setup_mode', 'camera_setup_skipped', 'camera_wrist_role']),
    })
    if (result?.ok) setOpen(false)
  }

  return {
    open,
    layout,
    savedLayout,
    selection,
    select,
    apply,
    show() {
      // Drops a pick that was never applied.
      select(layout)
      setOpen(true)
    },
    close: () => setOpen(false),
    // Unlike close, this is remembered for the robot model and keeps the guide from opening at the
    // next mount.
    hide() {
      hideGuide('camera-guide', robotModel)
      setOpen(false)
    },
  }
}
