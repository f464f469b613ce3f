/*
 * Decides where the operator goes after the camera step. If another setup step is open, that one
 * is shown; otherwise a remote_teleop project has its setup completed on the backend before
 * leaving, and other projects go straight to the data page. Skipping the cameras saves the skip
 * first and then takes the same way out.
 */
import { useState } from 'react'
import { api } from '../../../shared/api'
import { writeOrSee } from '../../../shared/api/writeOrFind'
import { trackAnalyticsEvent } from '../../../shared/desktop/analytics'
import { buildDeviceCameraPayload, normalizeDeviceSetupDraft } from '../../../shared/device/setup'
import type { AsyncAction } from '../../../shared/hooks/useAsyncAction'
import { useLeaveTo } from '../../../shared/hooks/useLeaveTo'
import type { ProjectPurpose } from '../../../shared/project/project'
import { asRecord, type JsonObject } from '../../../shared/records/record'
import { openSetupStep, type SetupStep } from '../steps/deviceSteps'
import type { SetupSaves } from '../steps/useSetupSaves'

interface CameraStepExitOptions {
  action: AsyncAction
  saves: SetupSaves
  projectId: string
  purpose: ProjectPurpose
  setup: JsonObject
  onOpenStep: (step: SetupStep) => void
}

/** Ends the setup, with its cameras or without them. */
export function useCameraStepExit({ action, saves, projectId, purpose, setup, onOpenStep }: CameraStepExitOptions) {
  const leaveTo = useLeaveTo()
  const [asksToSkip, setAsksToSkip] = useState(false)
  const { camera_front_index, camera_wrist_index } = normalizeDeviceSetupDraft(setup)
  // The cameras of a training project can come before the arms.
  const openStep = openSetupStep(setup, purpose, 'camera')

  async function continueAfterCameraSetup() {
    if (openStep) return onOpenStep(openStep)
    if (purpose !== 'remote_teleop') return leaveTo('#/data')
    // Besides the write itself, the completed flag of the setup is read as evidence, and only the
    // value true counts.
    const success = await action.run(() =>
      writeOrSee(
        () => api.completeSetup({ follower_only: true }),
        async () => asRecord(await api.getSetup()).completed === true,
      ),
    )
    // Reported on failure too, with success false; leaving waits for success.
    trackAnalyticsEvent('config_check_result', { success, follower_only: true, project_id: projectId || undefined })
    if (success) leaveTo('#/remote')
  }

  function skipCameraSetup() {
    // One bound camera is enough to ask; with neither place filled there is nothing to lose.
    if (camera_front_index || camera_wrist_index) setAsksToSkip(true)
    else void skip()
  }

  async function skip() {
    const payload = buildDeviceCameraPayload({ ...normalizeDeviceSetupDraft(setup), camera_setup_skipped: true })
    const result = await saves.change({
      stage: 'camera',
      write: () => api.saveCamera(payload),
      confirm: () => saves.confirm(payload, ['camera_setup_skipped']),
    })
    // The question closes whether or not the save went through, but only a successful one leads
    // onward.
    setAsksToSkip(false)
    if (result?.ok) await continueAfterCameraSetup()
  }

  return {
    /** Nothing else of the setup is open. */
    finishes: openStep === undefined,
    continueAfterCameraSetup,
    skipCameraSetup,
    /** Asked when cameras would lose their places; null for no question. */
    skipQuestion: asksToSkip ? { confirm: skip, cancel: () => setAsksToSkip(false) } : null,
  }
}
