import { normalizedDeviceState } from '../device/workflowRecords'
import { asRecord, firstPresent, type JsonObject } from '../records/record'

/**
 * Whether a hardware task, or its current job, holds the follower in pure damping: the arm can be guided by hand and
 * must not be let go before the operator says that it is home.
 */
export function isDampedHoldRuntime(runtime: unknown): boolean {
  return isHeld(asRecord(runtime)) || isHeld(activeJob(runtime))
}

/** Whether the backend has really let go of the arm. A confirmation that it only accepted is none. */
export function isHardwareReleasedRuntime(runtime: unknown): boolean {
  return asRecord(runtime).released === true || activeJob(runtime).released === true
}

function activeJob(runtime: unknown): JsonObject {
  return asRecord(firstPresent(asRecord(runtime), 'active_job', 'activeJob'))
}

function isHeld(record: JsonObject): boolean {
  const { confirmed, release_confirmed, releaseConfirmed, released, phase, status } = record
  if ([confirmed, release_confirmed, releaseConfirmed, released].includes(true)) return false
  const machineState = firstPresent(record, 'machine_state', 'machineState')
  return [phase, status, machineState].map(normalizedDeviceState).includes('damped_hold')
}
