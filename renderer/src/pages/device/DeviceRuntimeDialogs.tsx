/*
 * Picks at most one dialog for the arms by testing the runtime state in a fixed order and
 * returning at the first match. Held arms come first, then the session zero task, and last the
 * teleop verdict.
 */
import { deviceGuideFamily } from '../../shared/device/guides'
import { setupRobotType } from '../../shared/device/setup'
import { DeviceDampedHoldReleaseDialog } from './DeviceDampedHoldReleaseDialog'
import { DeviceSessionZeroModal } from './DeviceSessionZeroModal'
import { TeleopVerdictDialog } from './TeleopVerdictDialog'
import type { DeviceRuntimeWorkflow } from './useDeviceRuntimeWorkflow'

/** What arms at work ask of the operator, whatever step is shown. One question at a time. */
export function DeviceRuntimeDialogs({ runtime }: { runtime: DeviceRuntimeWorkflow }) {
  const { step, arms, teleop, teleopState, setup, busy } = runtime
  if (arms.held) return <DeviceDampedHoldReleaseDialog runtime={runtime} />
  if (arms.holder === 'device-session-zero') return <DeviceSessionZeroModal runtime={runtime} />
  // The verdict needs both conditions, so a result is asked about just while the teleop step is
  // shown.
  if (step !== 'teleop' || teleopState !== 'result') return null
  return (
    <TeleopVerdictDialog
      family={deviceGuideFamily(setupRobotType(setup))}
      disabled={busy}
      onNormal={teleop.confirmNormal}
      onAbnormal={teleop.acknowledgeFailure}
    />
  )
}
