import { api } from '../../../shared/api'
import { trackAnalyticsEvent } from '../../../shared/desktop/analytics'
import { buildDeviceCameraPayload, normalizeDeviceSetupDraft } from '../../../shared/device/setup'
import type { AsyncAction } from '../../../shared/hooks/useAsyncAction'
import { useLeaveTo } from '../../../shared/hooks/useLeaveTo'
import type { ProjectPurpose } from '../../../shared/project'
import type { JsonObject } from '../../../shared/records/record'
import type { SetupSaves } from '../steps/useSetupSaves'

interface CameraStepExitOptions {
  action: AsyncAction
  saves: SetupSaves
  projectId: string
  purpose: ProjectPurpose
  setup: JsonObject
}

/** Ends the setup, with its cameras or without them. */
export function useCameraStepExit({ action, saves, projectId, purpose, setup }: CameraStepExitOptions) {
  const leaveTo = useLeaveTo()

  async function continueAfterCameraSetup() {
    if (purpose !== 'remote_teleop') return leaveTo('#/data')
    const success = await action.run(() => api.completeSetup({ follower_only: true }))
    trackAnalyticsEvent('config_check_result', { success, follower_only: true, project_id: projectId || undefined })
    if (success) leaveTo('#/remote')
  }

  async function skipCameraSetup() {
    const payload = buildDeviceCameraPayload({ ...normalizeDeviceSetupDraft(setup), camera_setup_skipped: true })
    const result = await saves.change({
      stage: 'camera',
      save: async () => {
        await api.saveCamera(payload)
        await saves.confirm(payload, ['camera_setup_skipped'])
      },
    })
    if (result?.ok) leaveTo('#/activity')
  }

  return { continueAfterCameraSetup, skipCameraSetup }
}
