/*
 * Turns a wish for a setup step into a move that readiness and purpose allow, and shows the
 * outcome of the shared action as toasts. The current step belongs to the caller and changes only
 * through setStep.
 */
import { requestActiveTaskAction } from '../../shared/activeTaskNavigation'
import { api } from '../../shared/api'
import type { AsyncAction } from '../../shared/hooks/useAsyncAction'
import { useT } from '../../shared/i18n'
import { firstPresent, type ProjectPurpose, type ProjectRecord, str } from '../../shared/project'
import { useActionToastFeedback } from '../../shared/toast'
import { enteredStep, type SetupStep } from './deviceSteps'

interface DeviceStepEntryOptions {
  action: AsyncAction
  setup: ProjectRecord
  purpose: ProjectPurpose
  step: SetupStep
  setStep: (step: SetupStep) => void
}

/** Leads from step to step while the steps that move the arms are still to come. */
export function useDeviceStepEntry({ action, setup, purpose, step, setStep }: DeviceStepEntryOptions) {
  const t = useT()
  useActionToastFeedback(action.errorNotice, action.message, { key: 'device-action-feedback' })

  function requestDeviceStep(requested: SetupStep) {
    const entered = enteredStep(requested, setup, purpose)
    // A wish that leads back to the current step asks for nothing, such as calibration pressed on
    // ports while ports is still open. Otherwise setStep is handed over as a callback and runs
    // only when requestActiveTaskAction calls it.
    if (entered !== step) requestActiveTaskAction(() => setStep(entered))
  }

  return {
    teleopStepError: str(firstPresent(setup, 'teleop_result', 'teleopResult'), '').toLowerCase() === 'abnormal',
    requestDeviceStep,
    exportDeviceDiagnostics: () => action.run(api.downloadSetupDiagnostics, t('device.diagnostics.exported')),
  }
}
