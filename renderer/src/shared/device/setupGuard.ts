import { asRecord, firstPresent, type JsonObject } from '../records/record'
import { normalizedStatus } from './normalization'
import { calibrationIsTerminal, motionVerificationIsTerminal } from './workflowRecords'

export type DeviceSetupGuardReason = 'device-calibration' | 'device-teleop'

/** Whether a calibration or a teleoperation test in this state has never taken the arms, or is not there. */
const isNoWork = (status: unknown) => ['', 'idle', 'not_found'].includes(normalizedStatus(status))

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
  const isAtWork = ({ phase, status }: JsonObject) => ![phase, status].every(isNoWork)
  const reply = asRecord(calibration)
  const job = asRecord(firstPresent(reply, 'job') ?? reply)
  if (isAtWork(job) && !calibrationIsTerminal(job)) return 'device-calibration'
  if (isDampedHoldMotion(motion)) return 'device-teleop'
  const isOver = motionVerificationConfirmed(motion) || motionVerificationIsTerminal(motion)
  return isAtWork(asRecord(motion)) && !isOver ? 'device-teleop' : null
}
