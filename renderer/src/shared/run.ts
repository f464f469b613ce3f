import { isRecord, type JsonObject } from './api'
import { asRecord, firstPresent } from './records/record'

export type MaybeRun = JsonObject | null | undefined

/** The run has the arm. */
const RUN_ACTIVE_STATUSES = ['starting', 'running', 'stopping', 'reconnecting', 'damped_hold']
/** The run is over, unless its stop is still under way. */
export const RUN_TERMINAL_STATUSES = ['stopped', 'succeeded', 'success', 'completed', 'done', 'failed', 'error']
/** Accepted, and about to have the arm. */
const RUN_READ_ONLY_STATUSES = ['queued', 'pending']

/** A text or a number as text; anything else says nothing. */
export function runStringValue(value: unknown): string {
  return typeof value === 'string' || typeof value === 'number' ? String(value).trim() : ''
}

export function runFiniteNumber(value: unknown): number | null {
  const text = runStringValue(value)
  const number = text ? Number(text) : Number.NaN
  return Number.isFinite(number) ? number : null
}

export function runInferenceMode(value: unknown): 'cloud' | 'local' | null {
  const text = runStringValue(value).toLowerCase()
  if (text === 'cloud' || text === 'cloud_inference') return 'cloud'
  return text === 'local' || text === 'local_inference' ? 'local' : null
}

/** Empty when the run has no identity. */
export function runId(run: unknown): string {
  return runStringValue(firstPresent(asRecord(run), 'run_id', 'runId', 'id'))
}

/** In lower case; empty when the run has none. */
export function runStatus(run: unknown): string {
  return runStringValue(asRecord(run).status).toLowerCase()
}

const HOLDING_FLAGS = [
  ['lifecycle_control_required', 'lifecycleControlRequired'],
  ['hardware_ownership_active', 'hardwareOwnershipActive'],
  ['robot_client_stop_pending', 'robotClientStopPending'],
].flat()
const STOPPING_FLAGS = ['stop_pending', 'stopPending', 'inference_stop_pending', 'inferenceStopPending']

/** Whether the backend says outright that the run has the arm, whatever its status is. */
export function runOwnsHardware(run: MaybeRun): boolean {
  const record = run ?? {}
  return (
    HOLDING_FLAGS.some((flag) => record[flag] === true) ||
    runFiniteNumber(firstPresent(record, 'robot_client_pid', 'robotClientPid')) !== null
  )
}

/** Whether the backend still has the run's hardware, or is about to let go of it. */
export function runStopPending(run: MaybeRun): boolean {
  return runOwnsHardware(run) || STOPPING_FLAGS.some((flag) => run?.[flag] === true)
}

/** Whether nothing else may begin beside this run. */
function runRuntimeLocked(run: MaybeRun, dampedHold: boolean): boolean {
  if (!run) return false
  const status = runStatus(run)
  return (
    dampedHold || runStopPending(run) || RUN_ACTIVE_STATUSES.includes(status) || RUN_READ_ONLY_STATUSES.includes(status)
  )
}

export const isActiveRun = (run: MaybeRun) => runRuntimeLocked(run, false)

export function runSupportsReconnect(run: MaybeRun): boolean {
  const flags = ['can_reconnect', 'reconnect_supported', 'canReconnect', 'reconnectSupported']
  return flags.some((flag) => run?.[flag] === true)
}

/** Whether the run is over for good. */
export function runStateIsTerminal(run: MaybeRun): boolean {
  return RUN_TERMINAL_STATUSES.includes(runStatus(run)) && !runStopPending(run)
}

export function findRun(runs: readonly JsonObject[], id: string): JsonObject | null {
  return (id && runs.find((run) => runId(run) === id)) || null
}

/** The record in a message of the live channel; null for a message that brings none, or only half of one. */
export function runFromWebSocketPayload(message: unknown): JsonObject | null {
  const { type, run } = asRecord(message)
  if (type !== 'run_state' || !isRecord(run) || !runId(run)) return null
  const statuses = [...RUN_ACTIVE_STATUSES, ...RUN_TERMINAL_STATUSES, ...RUN_READ_ONLY_STATUSES]
  const text = (...names: string[]) => {
    const value = firstPresent(run, ...names)
    return typeof value === 'string' ? value.trim() : null
  }
  const isComplete =
    statuses.includes(runStatus(run)) &&
    text('task_text', 'taskText') !== null &&
    text('robot_client_status', 'robotClientStatus') !== null &&
    text('run_stage', 'runStage') &&
    text('created_at', 'createdAt') &&
    text('updated_at', 'updatedAt')
  return isComplete ? run : null
}

/** What the backend reports against a run, without any technical text; null for every other message. */
export function runErrorFromWebSocketPayload(message: unknown): JsonObject | null {
  const { type, code, detail } = asRecord(message)
  const run_id = runId(message)
  const { name, retryable, context, ...others } = asRecord(detail)
  if (type !== 'error' || !run_id || !Number.isInteger(code) || code === 200) return null
  if (typeof name !== 'string' || !name.trim()) return null
  const texts = ['domain', 'user_message', 'severity', 'reporting'].flatMap((field) => {
    const value = others[field]
    return typeof value === 'string' && value.trim() ? [[field, value.trim()] as const] : []
  })
  return {
    run_id,
    code,
    name: name.trim(),
    ...Object.fromEntries(texts),
    ...(typeof retryable === 'boolean' && { retryable }),
    ...(isRecord(context) && { context }),
  }
}

/** The run that the backend says it does not know; empty for every other message. */
export function runMissingIdFromWebSocketPayload(message: unknown): string {
  return asRecord(message).type === 'run_missing' ? runId(message) : ''
}

/**
 * The live record, as far as it still counts beside the list. A list that was read after it retires a record of the
 * run's end when some run has come to life since.
 */
export function runLiveSnapshotForRuns(
  runs: readonly JsonObject[],
  live: MaybeRun,
  useLive = true,
  listAdvanced = false,
): JsonObject | null {
  if (!useLive || !live || !runId(live)) return null
  if (!listAdvanced || !runStateIsTerminal(live)) return live
  const ended = changedAt(live)
  const isRetired = runs.some((run) => {
    if (!RUN_ACTIVE_STATUSES.includes(runStatus(run)) && !runStopPending(run)) return false
    const changed = changedAt(run)
    return ended === null || changed === null || changed > ended
  })
  return isRetired ? null : live
}

/** Puts the live record in the place of the listed one, or first. */
export function mergeLiveRun(runs: readonly JsonObject[], live: MaybeRun, useLive = true): readonly JsonObject[] {
  const snapshot = runLiveSnapshotForRuns(runs, live, useLive)
  if (!snapshot) return runs
  const id = runId(snapshot)
  return findRun(runs, id) ? runs.map((run) => (runId(run) === id ? snapshot : run)) : [snapshot, ...runs]
}

/** In milliseconds; null when the run does not tell. */
function changedAt(run: JsonObject): number | null {
  const value = firstPresent(run, 'updated_at', 'updatedAt')
  const time = runFiniteNumber(value) ?? Date.parse(runStringValue(value))
  return Number.isFinite(time) ? time : null
}
