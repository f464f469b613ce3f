/*
 * Interprets the backend's loosely typed records of calibrations, teleoperation tests, session
 * zeros and gravity compensation. Small readers pick the first present of several key spellings;
 * the chosen state is then normalized and either looked up in a label table or compared with lists
 * of states. The tables are built once when the module loads, and the functions keep no state
 * between calls. Which field is read first differs by kind of work, so the readers are not
 * interchangeable.
 */
import type { TranslationKey, Translator } from '../i18n'
import { asRecord, firstPresent, type JsonObject, num, str } from '../records/record'

/** A state of the backend in one spelling; a missing one is "idle". */
export function normalizedDeviceState(value: unknown): string {
  // Blank text also becomes 'idle'. The pattern replaces a whole run at once, so 'damped - hold'
  // gives 'damped_hold' and not three underscores.
  return str(value, 'idle')
    .toLowerCase()
    .replace(/[\s-]+/g, '_')
}

/**
 * The listed states must be in normalized spelling, lower case with underscores, or a lookup would
 * never find them.
 */
const STATUS_LABELS = labels({
  'status.idle': ['idle'],
  'status.ready': ['ready'],
  'status.running': ['running', 'active'],
  'status.current': ['current', 'in_progress'],
  'status.preparing': ['preflight', 'preparing', 'starting'],
  'status.stopping': ['stopping', 'releasing'],
  'status.stopped': ['stopped', 'released', 'canceled', 'cancelled', 'interrupted'],
  'status.pending': ['waiting_confirmation', 'pending', 'queued'],
  'status.completed': ['completed'],
  'status.done': ['done'],
  'status.succeeded': ['succeeded', 'success'],
  'status.confirmed': ['confirmed'],
  'status.dampedHold': ['damped_hold'],
  'status.paused': ['paused'],
  'status.error': ['error', 'failed', 'failure'],
  'device.calibration.phase.zero': ['zero', 'zeroing'],
  'device.calibration.phase.range': ['range'],
  'device.calibration.phase.homing': ['homing'],
})

/**
 * A state missing here gets the starting prompt from autoCalibrationPromptKey.
 */
const AUTO_PROMPTS = labels({
  'device.calibration.autoPrompt.leader.starting': ['leader_auto_starting'],
  'device.calibration.autoPrompt.leader.calibrating': ['leader_auto_calibrating'],
  'device.calibration.autoPrompt.leader.importing': ['leader_auto_importing'],
  'device.calibration.autoPrompt.follower.starting': ['follower_auto_starting'],
  'device.calibration.autoPrompt.follower.calibrating': ['follower_auto_calibrating'],
  'device.calibration.autoPrompt.follower.importing': ['follower_auto_importing'],
  'device.calibration.autoPrompt.completed': ['completed'],
  'device.calibration.autoPrompt.failed': ['failed', 'error'],
  'device.calibration.autoPrompt.stopped': ['stopped', 'cancelled', 'canceled', 'interrupted'],
})

/**
 * The center and zero stages of an arm share one prompt. 'completed' has no entry, so
 * manualCalibrationPromptKey returns null for it.
 */
const MANUAL_PROMPTS = labels({
  'device.calibration.manualLeaderCenterPrompt': ['leader_center', 'leader_zero'],
  'device.calibration.manualLeaderRangePrompt': ['leader_range'],
  'device.calibration.manualLeaderSavingPrompt': ['leader_finalizing'],
  'device.calibration.manualFollowerCenterPrompt': ['follower_center', 'follower_zero'],
  'device.calibration.manualFollowerRangePrompt': ['follower_range'],
  'device.calibration.manualFollowerSavingPrompt': ['follower_finalizing'],
  'device.calibration.manualFailedPrompt': ['failed', 'error'],
  'device.calibration.manualStoppedPrompt': ['stopped', 'cancelled', 'canceled', 'interrupted'],
})

/**
 * Turns a table of key to states into a map of state to key. It must stay a function declaration:
 * the tables above call it while the module loads, before a const placed here would be
 * initialized.
 */
function labels<Key extends TranslationKey>(statesByKey: Record<Key, string[]>): ReadonlyMap<string, Key> {
  const entries = Object.entries(statesByKey) as [Key, string[]][]
  // A state listed under two keys would silently keep the later one.
  return new Map(entries.flatMap(([key, states]) => states.map((state) => [state, key] as const)))
}

/**
 * An unlisted state such as 'awaiting_next' reads as unknown, whereas a missing one is normalized
 * to idle and labelled so.
 */
export function deviceWorkflowStatusLabel(state: unknown, t: Translator): string {
  return t(STATUS_LABELS.get(normalizedDeviceState(state)) ?? 'common.unknown')
}

/**
 * States that end any kind of work. 'released', 'confirmed' and 'skipped' end only some kinds, so
 * the functions concerned add them to this list.
 */
const ENDED = ['completed', 'done', 'succeeded', 'stopped', 'failed', 'error', 'cancelled', 'canceled', 'interrupted']

/**
 * A missing value is compared as 'idle', so a list that contains 'idle' also matches absent
 * fields.
 */
const isAny = (states: readonly string[], ...values: unknown[]) =>
  values.some((value) => states.includes(normalizedDeviceState(value)))

/** The job inside a reply about calibrations. */
export function calibrationJobSummary(reply: unknown): JsonObject | null {
  const { job } = asRecord(reply)
  // The null test is needed because typeof null is 'object'. A job given as plain text or a number
  // also yields null.
  return typeof job === 'object' && job !== null ? asRecord(job) : null
}

export function calibrationJobId(job: unknown): string {
  return str(firstPresent(asRecord(job), 'job_id', 'jobId', 'id'), '')
}

/**
 * The phase comes first because the prompts are chosen by stage; the status only serves when there
 * is no phase.
 */
export function calibrationWorkflowState(job: unknown): unknown {
  return firstPresent(asRecord(job), 'phase', 'status')
}

export function calibrationIsCompleted(job: unknown): boolean {
  const { phase, status } = asRecord(job)
  return isAny(['completed'], phase, status)
}

/**
 * Either field is enough: { status: 'running', phase: 'cancelled' } is over. A missing record is
 * not, since it reads as idle.
 */
export function calibrationIsTerminal(job: unknown): boolean {
  const { phase, status } = asRecord(job)
  return isAny(ENDED, phase, status)
}

/** "auto_feetech" when the arms calibrate themselves; any other mode is by hand. */
export function calibrationMode(job: unknown): string {
  return str(firstPresent(asRecord(job), 'mode', 'calibration_mode', 'calibrationMode'), '')
}

export function calibrationPrompt(job: unknown, fallback = '—'): string {
  return str(firstPresent(asRecord(job), 'prompt', 'prompt_text', 'promptText', 'message'), fallback)
}

export function autoCalibrationPromptKey(job: unknown) {
  const state = normalizedDeviceState(calibrationWorkflowState(job))
  return AUTO_PROMPTS.get(state) ?? 'device.calibration.autoPrompt.starting'
}

/** Null where the job's own prompt says it better. */
export function manualCalibrationPromptKey(job: unknown) {
  return MANUAL_PROMPTS.get(normalizedDeviceState(calibrationWorkflowState(job))) ?? null
}

export function calibrationStepIndex(job: unknown): number {
  return num(firstPresent(asRecord(job), 'step_index', 'stepIndex'))
}

export function calibrationTotalSteps(job: unknown): number {
  // The floor of 1 keeps a reported 0 from giving a calibration without steps; 6 applies when the
  // count is missing.
  return Math.max(1, num(firstPresent(asRecord(job), 'total_steps', 'totalSteps'), 6))
}

/** How far each motor has travelled in the range stage, in its own ticks. */
export function calibrationRangeJointTravel(job: unknown): JsonObject {
  return asRecord(firstPresent(asRecord(job), 'range_joint_travel', 'rangeJointTravel'))
}

/** How far each motor has to travel. */
export function calibrationRangeRecommendedTicks(job: unknown): JsonObject {
  return asRecord(firstPresent(asRecord(job), 'range_joint_recommended_ticks', 'rangeJointRecommendedTicks'))
}

export interface CalibrationJointTravelProgress {
  travel: number
  required: number
  percent: number
}

/**
 * Null means that there is no requirement to measure against, which differs from 0 percent. The
 * two records are keyed by motor name and come from calibrationRangeJointTravel and
 * calibrationRangeRecommendedTicks.
 */
export function calibrationJointTravelProgress(
  motor: string,
  travelByMotor: JsonObject,
  requiredByMotor: JsonObject,
): CalibrationJointTravelProgress | null {
  const required = num(requiredByMotor[motor])
  // Leaving early here also keeps the division below away from zero.
  if (required <= 0) return null
  const travel = Math.max(0, num(travelByMotor[motor]))
  // Travel is returned uncapped while the percentage stops at 100: 150 of 100 ticks gives travel
  // 150 and percent 100. Rounding can show 100 slightly early, as 199 of 200 is 99.5.
  return { travel, required, percent: Math.min(100, Math.round((travel * 100) / required)) }
}

export function motionVerificationId(motion: unknown): string {
  return str(firstPresent(asRecord(motion), 'verification_id', 'verificationId', 'id'), '')
}

/** The stage that a teleoperation test is in. */
export function motionWorkflowState(motion: unknown): unknown {
  return firstPresent(asRecord(motion), 'phase', 'status', 'machine_state', 'machineState')
}

/** How a teleoperation test ended. */
export function motionLifecycleState(motion: unknown): unknown {
  return firstPresent(asRecord(motion), 'status', 'machine_state', 'machineState', 'phase')
}

/** No record at all counts as over. */
export function motionVerificationIsTerminal(motion: unknown): boolean {
  // Only null and undefined count as over; an empty record goes on, reads as idle and is not over.
  if (motion === null || motion === undefined) return true
  const record = asRecord(motion)
  // A release flag overrides the states, so a record that still says 'running' is over once
  // released is true. Only the boolean true counts.
  if ([record.released, record.release_confirmed, record.releaseConfirmed].includes(true)) return true
  const { phase, status, machine_state, machineState } = record
  // 'damped_hold' is not among the ending states, so on its own it leaves the test open.
  return isAny([...ENDED, 'confirmed', 'released'], phase, status, machine_state, machineState)
}

export function sessionZeroId(session: unknown): string {
  return str(firstPresent(asRecord(session), 'session_zero_id', 'sessionZeroId', 'id'), '')
}

/**
 * The status outranks the phase here, the reverse of calibrationWorkflowState: a running status
 * beside a completed phase still means running.
 */
export function sessionZeroWorkflowState(session: unknown): unknown {
  return firstPresent(asRecord(session), 'status', 'phase')
}

export function sessionZeroNeedsConfirmation(session: unknown): boolean {
  return isAny(['waiting_confirmation'], sessionZeroWorkflowState(session))
}

/**
 * Skipping ends a session zero as well, and sessionZeroCompletedSuccessfully accepts it as
 * success.
 */
export function sessionZeroIsTerminal(session: unknown): boolean {
  return isAny(['skipped', ...ENDED], sessionZeroWorkflowState(session))
}

/**
 * Any truthy error denies success even when the status is completed, so an empty error object does
 * too; null does not.
 */
export function sessionZeroCompletedSuccessfully(session: unknown): boolean {
  return (
    isAny(['skipped', 'completed', 'done', 'succeeded'], sessionZeroWorkflowState(session)) && !asRecord(session).error
  )
}

export function gravityCompensationSessionId(session: unknown): string {
  return str(firstPresent(asRecord(session), 'session_id', 'sessionId', 'id'), '')
}

export function gravityCompensationWorkflowState(session: unknown): unknown {
  return firstPresent(asRecord(session), 'phase', 'status')
}

/**
 * Needs both a session id and a state that is neither idle nor ended. An id without a state is
 * inactive, because the missing state reads as 'idle', and a running phase without an id is
 * inactive as well.
 */
export function gravityCompensationIsActive(session: unknown): boolean {
  return (
    gravityCompensationSessionId(session) !== '' &&
    !isAny(['idle', ...ENDED], gravityCompensationWorkflowState(session))
  )
}
