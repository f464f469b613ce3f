/*
 * Picks at most one dialog out of the shared runtime by early returns, so the order of the checks
 * is the order of precedence: an arm that is held, then the session zero question, then the
 * verdict on a finished teleop test. Answers go back through the callbacks of the same runtime;
 * nothing is stored here.
 */
import { DampedHoldReleaseDialog } from '../../../shared/arms/DampedHoldReleaseDialog'
import { deviceGuideFamily } from '../../../shared/device/guides'
import { setupRobotType } from '../../../shared/device/setup'
import { motionVerificationId } from '../../../shared/device/workflowRecords'
import { useT } from '../../../shared/i18n'
import { DeviceSessionZeroModal } from './DeviceSessionZeroModal'
import { TeleopVerdictDialog } from './TeleopVerdictDialog'
import type { DeviceRuntimeWorkflow } from './useDeviceRuntimeWorkflow'

/** What arms at work ask of the operator, whatever step is shown. One question at a time. */
export function DeviceRuntimeDialogs({ runtime }: { runtime: DeviceRuntimeWorkflow }) {
  const t = useT()
  const { step, arms, teleop, teleopState, setup, busy } = runtime
  // Stays ahead of the step check, since a held arm has to be asked about on any step. Without a
  // motion verification id there is no confirm callback to hand over.
  if (arms.held) {
    return (
      <DampedHoldReleaseDialog
        title={t('device.teleop.dampedHold.title')}
        body={t('device.teleop.dampedHold.body')}
        confirmLabel={t('device.teleop.dampedHold.confirm')}
        busy={teleop.releasing}
        onConfirm={motionVerificationId(arms.tasks.motion) ? teleop.confirmRelease : null}
      />
    )
  }
  if (arms.holder === 'device-session-zero') return <DeviceSessionZeroModal runtime={runtime} />
  // The verdict, unlike the two questions above, belongs to the teleop step alone.
  if (step !== 'teleop' || teleopState !== 'result') return null
  return (
    <TeleopVerdictDialog
      family={deviceGuideFamily(setupRobotType(setup))}
      disabled={busy}
      onNormal={teleop.confirmNormal}
      onAbnormal={teleop.acknowledgeFailure}
      onLeave={runtime.failed ? teleop.postponeVerdict : null}
    />
  )
}
