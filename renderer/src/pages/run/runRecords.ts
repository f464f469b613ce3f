/*
 * Reads the fields that the run page needs from model, run and hardware records, and turns typed
 * texts and status words into checked values. Field readers build on text, which tries several
 * spellings of a name and answers with an empty string when there is nothing to show, so their
 * callers test for that and not for null. The number readers and latestRunByTime answer with null
 * instead, since 0 is a valid number.
 */
import type { Translator } from '../../shared/i18n'
import { positiveIntegerDraft } from '../../shared/kit/numberDraft'
import { firstPresent, type JsonObject } from '../../shared/records/record'
import { wrappedRecords } from '../../shared/records/wrappedList'
import { type MaybeRun, runFiniteNumber, runStringValue } from '../../shared/run'

/** As `str` of `record`, for texts and numbers only: whatever else a record holds says nothing on this screen. */
export function str(value: unknown, fallback = '—'): string {
  return runStringValue(value) || fallback
}

/**
 * The names are given in order of preference. A null record reads like an empty one, so callers
 * need no check of their own.
 */
export function text(record: JsonObject | null | undefined, ...names: string[]): string {
  return str(firstPresent(record ?? {}, ...names), '')
}

type RunListKey = 'models' | 'computeHardware'

export const runListItems = (payload: JsonObject | null, key: RunListKey) => wrappedRecords(payload, key)

export function boundedIntegerDraft(typed: string, min: number, max: number): number | null {
  // Zero is refused here already, whatever min allows. With bounds of 10 and 120, 12 passes while
  // 7 and 121 give null.
  const number = positiveIntegerDraft(typed)
  return number !== null && number >= min && number <= max ? number : null
}

export function boundedNumberDraft(typed: string, min: number, max: number): number | null {
  // The pattern keeps out an empty field and forms such as 0x1, but does not judge the order of
  // the characters; that is left to runFiniteNumber.
  const number = /^[\d.eE+-]+$/.test(typed.trim()) ? runFiniteNumber(typed) : null
  return number !== null && number >= min && number <= max ? number : null
}

/**
 * Several words share one text, such as success, completed and done. A new status needs an entry
 * here to be translated.
 */
const STATUS_TEXTS = {
  starting: 'run.status.starting',
  running: 'run.status.running',
  stopping: 'run.status.stopping',
  damped_hold: 'status.dampedHold',
  reconnecting: 'run.status.reconnecting',
  stopped: 'run.status.stopped',
  succeeded: 'run.status.succeeded',
  success: 'run.status.succeeded',
  completed: 'run.status.succeeded',
  done: 'run.status.succeeded',
  failed: 'run.status.failed',
  error: 'run.status.failed',
  queued: 'run.status.queued',
  pending: 'run.status.pending',
} as const

export function runStatusLabel(status: unknown, t: Translator): string {
  const word = str(status, '')
  const name = word.toLowerCase()
  if (Object.hasOwn(STATUS_TEXTS, name)) return t(STATUS_TEXTS[name as keyof typeof STATUS_TEXTS])
  // An unlisted status keeps its own capitals, hence word and not the lower-case name.
  return word || t('common.unknown')
}

export const runTaskText = (run: MaybeRun) => text(run, 'task_text', 'taskText')

export const runBackendValue = (run: MaybeRun) =>
  text(run, 'run_backend', 'runBackend', 'inference_target', 'inferenceTarget')

/** The first of equal times; a run without a time is never later than another. */
export function latestRunByTime(runs: readonly JsonObject[]): JsonObject | null {
  // Date.parse gives NaN for an empty or unreadable text, and each comparison with NaN is false,
  // hence the explicit tests below.
  const time = (run: JsonObject) => Date.parse(text(run, 'updated_at', 'updatedAt', 'created_at', 'createdAt'))
  return runs.reduce<JsonObject | null>((latest, run) => {
    if (!latest) return run
    const [before, after] = [time(latest), time(run)]
    // A run with a time replaces one without, and the strict comparison keeps the earlier entry of
    // equal times. If no run has a time, the first in the list stays.
    return !Number.isNaN(after) && (Number.isNaN(before) || after > before) ? run : latest
  }, null)
}

/** Here the first name that says something counts, not the first one that is there. */
export function runModelDisplayName(model: JsonObject | null, fallback = ''): string {
  const names = ['display_name', 'displayName', 'model_name', 'modelName', 'name', 'model_id', 'modelId']
  return names.map((name) => str(model?.[name], '')).find(Boolean) ?? fallback
}

export const runModelTargetId = (model: JsonObject | null) => text(model, 'model_id', 'modelId', 'id')

/** Of a model or of a run. */
export const modelPolicy = (record: JsonObject | null) =>
  text(record, 'policy_type', 'policyType', 'policy').toLowerCase()

export const modelTaskText = (model: JsonObject | null) => text(model, 'task_text', 'taskText')

export const modelTrainSteps = (model: JsonObject | null) =>
  runFiniteNumber(firstPresent(model ?? {}, 'train_steps', 'trainSteps', 'steps'))

/**
 * Compared with the whole policy name in lower case, not with its beginning, so each variant has
 * to be listed in full.
 */
const LANGUAGE_POLICIES = ['groot', 'gr00t_n1_7', 'gr00t_n1_5', 'pi05', 'pi0', 'smolvla', 'vla']

/** Whether the policy follows an instruction. */
export const runPolicyUsesLanguage = (record: JsonObject | null) => LANGUAGE_POLICIES.includes(modelPolicy(record))
