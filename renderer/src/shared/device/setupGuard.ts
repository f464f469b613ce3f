import { asRecord, firstPresent } from '../records/record'
import { normalizedStatus } from './normalization'

export type DeviceSetupGuardReason = 'device-calibration' | 'device-teleop'

const OVER = [
  '',
  'idle',
  'completed',
  'confirmed',
  'released',
  'stopped',
  'cancelled',
  'canceled',
  'failed',
  'error',
  'not_found',
]

/** Whether a calibration or a teleoperation test in this state has let go of the arms. */
export function isTerminalSetupWorkflowStatus(status: unknown): boolean {
  return OVER.includes(normalizedStatus(status))
}

/** Whether the operator judged the teleoperation test normal. */
export function motionVerificationConfirmed(motion: unknown): boolean {
  const { confirmed, is_confirmed, isConfirmed, status, phase } = asRecord(motion)
  return (
    [confirmed, is_confirmed, isConfirmed].includes(true) || [status, phase].map(normalizedStatus).includes('confirmed')
  )
}

/** Whether the follower is still held after a teleoperation test, until the operator lets it go. */
export function isDampedHoldMotion(motion: unknown): boolean {
  const { release_confirmed, releaseConfirmed, released, phase, status } = asRecord(motion)
  if (motionVerificationConfirmed(motion) || [release_confirmed, releaseConfirmed, released].includes(true))
    return false
  return [phase, status].map(normalizedStatus).includes('damped_hold')
}

/** Which task of the device setup has the arms now; `calibration` is the job, or a reply that holds it. */
export function deviceSetupGuardReason({
  calibration,
  motion,
}: {
  calibration?: unknown
  motion?: unknown
}): DeviceSetupGuardReason | null {
  const isOver = ({ phase, status }: Record<string, unknown>) => [phase, status].every(isTerminalSetupWorkflowStatus)
  const reply = asRecord(calibration)
  if (!isOver(asRecord(firstPresent(reply, 'job') ?? reply))) return 'device-calibration'
  const isHeld = isDampedHoldMotion(motion) || (!motionVerificationConfirmed(motion) && !isOver(asRecord(motion)))
  return isHeld ? 'device-teleop' : null
}
