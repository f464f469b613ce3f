/*
 * Turns raw answers about the data folder and its move into checked values, and those values into
 * button states, percentages and translated texts. The parsers take unknown input and fall back to
 * empty text, zero or a failure, so that the display functions can rely on the declared types.
 * Progress is folded: the caller hands each parsed record back in with the next news. A failed
 * result ends in dataMigrationFailureText, which joins the cause with where the data is now. No
 * state is kept here between calls.
 */
import { MAX_PATH_CHARS, PATH_RESERVE_CHARS } from '../../../../contract/shared-facts'
import { DATA_MIGRATION_ERROR_CODES, DATA_MIGRATION_PHASES } from '../../../../contract/webui'
import type { TranslationKey, Translator } from '../../shared/i18n'
import { asRecord, type JsonObject } from '../../shared/records/record'

export type DataLocationBlockedReason = 'unsupported_platform' | 'env_override' | 'runtime_unavailable'

/**
 * Held as unknown values so that includes accepts a raw answer, while satisfies still checks the
 * spelling of each entry.
 */
const BLOCKED_REASONS: readonly unknown[] = [
  'unsupported_platform',
  'env_override',
  'runtime_unavailable',
] satisfies DataLocationBlockedReason[]

export interface DataLocationSnapshot {
  platform: string
  dataRoot: string
  canChange: boolean
  blockedReason: DataLocationBlockedReason | null
  migrating: boolean
}

export interface DataMigrationPreflight {
  ok: true
  target: string
  currentRoot: string
  dataBytes: number
  freeBytes: number
  requiredBytes: number
}

export interface DataMigrationFailure {
  ok: false
  code: string
  detail: JsonObject
}

export interface DataMigrationProgress {
  phase: string
  bytesDone: number
  bytesTotal: number
  filesDone: number
  filesTotal: number
}

export interface DataMigrationResult {
  ok: boolean
  code: string
  /** Where the data is now; empty when nobody said. */
  dataRoot: string
  detail: JsonObject
}

export type DataLocationFlow =
  | { step: 'idle' | 'checking' }
  | { step: 'rejected'; message: string; deepLink: boolean }
  | { step: 'confirm'; preflight: DataMigrationPreflight }
  | { step: 'running'; preflight: DataMigrationPreflight; progress: DataMigrationProgress | null }
  | { step: 'finished'; preflight: DataMigrationPreflight; result: DataMigrationResult }

/**
 * Runs from copying up to but not including done, so it depends on the order of the phases in the
 * contract.
 */
export const BYTE_PROGRESS_PHASES: readonly string[] = DATA_MIGRATION_PHASES.slice(
  DATA_MIGRATION_PHASES.indexOf('copying'),
  DATA_MIGRATION_PHASES.indexOf('done'),
)

/**
 * Each entry is also the last part of a translation key. The entry other has to stay, because
 * taskNames falls back to it.
 */
export const DATA_MIGRATION_TASK_KINDS = [
  'recording',
  'local_training',
  'cloud_training',
  'run',
  'dataset_replay',
  'action',
  'motion_verification',
  'gravity_compensation',
  'session_zero',
  'calibration',
  'huggingface_upload',
  'huggingface_download',
  'dataset_integrity_check',
  'cloud_model_pull',
  'model_export',
  'camera_inference',
  'desktop_update_download',
  'other',
] as const

const text = (value: unknown) => (typeof value === 'string' ? value.trim() : '')

/**
 * An undefined, negative, infinite or non-numeric value gives the fallback. Null does not:
 * Number(null) is 0, which is accepted as a count.
 */
function count(value: unknown, fallback = 0): number {
  const number = value === undefined ? Number.NaN : Number(value)
  return Number.isFinite(number) && number >= 0 ? number : fallback
}

/** Null when the answer names no folder. */
export function parseDataLocationSnapshot(raw: unknown): DataLocationSnapshot | null {
  const { platform, dataRoot, canChange, blockedReason, migrating } = asRecord(raw)
  if (!text(dataRoot)) return null
  // A reason outside the list is read as null and so does not by itself block a change.
  const reason = BLOCKED_REASONS.includes(blockedReason) ? (blockedReason as DataLocationBlockedReason) : null
  return {
    platform: text(platform),
    dataRoot: text(dataRoot),
    canChange: canChange === true && reason === null,
    blockedReason: reason,
    migrating: migrating === true,
  }
}

/**
 * A null snapshot gives a button that is both hidden and disabled. A hidden button is also
 * disabled, so a caller that looks at one flag alone cannot offer the move.
 */
export function dataLocationChangeButton(snapshot: DataLocationSnapshot | null) {
  const visible = snapshot?.platform === 'win32' && snapshot.blockedReason !== 'unsupported_platform'
  return { visible, disabled: !visible || !snapshot.canChange || snapshot.migrating }
}

export function parseDataMigrationPreflight(raw: unknown): DataMigrationPreflight | DataMigrationFailure {
  const answer = asRecord(raw)
  if (answer.ok !== true) return { ok: false, code: text(answer.code) || 'unexpected', detail: asRecord(answer.detail) }
  const target = text(answer.target)
  // Success without a target folder is turned into a failure, so a preflight with ok true has a
  // folder to show and to move to.
  if (!target) return { ok: false, code: 'unexpected', detail: {} }
  return {
    ok: true,
    target,
    currentRoot: text(answer.currentRoot),
    dataBytes: count(answer.dataBytes),
    freeBytes: count(answer.freeBytes),
    requiredBytes: count(answer.requiredBytes),
  }
}

/** News without counters keep the earlier ones, so that the bar never goes back. */
export function parseDataMigrationProgress(
  payload: unknown,
  previous: DataMigrationProgress | null,
): DataMigrationProgress {
  // The counters arrive in snake case here, unlike the other answers. On the first news previous
  // is null, its counters are undefined, and count then uses its own default of 0.
  const news = asRecord(payload)
  return {
    phase: text(news.phase) || previous?.phase || 'preflight',
    bytesDone: count(news.bytes_done, previous?.bytesDone),
    bytesTotal: count(news.bytes_total, previous?.bytesTotal),
    filesDone: count(news.files_done, previous?.filesDone),
    filesTotal: count(news.files_total, previous?.filesTotal),
  }
}

/** Null while nobody knows. Whole only at the very end: after the copying, the switch and the new start still follow. */
export function dataMigrationPercent(progress: DataMigrationProgress | null): number | null {
  if (progress?.phase === 'done') return 100
  // The check on bytesTotal also keeps the division below from running with zero.
  if (!progress || !BYTE_PROGRESS_PHASES.includes(progress.phase) || progress.bytesTotal <= 0) return null
  // Rounding down and the cap both hold back 100: 50 of 200 gives 25, while 200 of 200 gives 99
  // until the phase is done.
  return Math.min(99, Math.floor((progress.bytesDone / progress.bytesTotal) * 100))
}

/**
 * A phase that the contract does not list is shown as preflight, so the key built here has a known
 * ending.
 */
export function dataMigrationPhaseKey(phase: string) {
  const known = DATA_MIGRATION_PHASES.find((name) => name === phase) ?? 'preflight'
  return `settings.dataLocation.phase.${known}` as const
}

export function dataLocationBytesText(bytes: number): string {
  // NaN, infinite and negative sizes become 0. Callers rely on this when they pass Number of a
  // missing detail.
  let size = Number.isFinite(bytes) && bytes > 0 ? bytes : 0
  const units = ['B', 'KB', 'MB', 'GB', 'TB']
  // The last unit is never removed, so sizes beyond it stay in TB with a larger number.
  while (size >= 1024 && units.length > 1) {
    size /= 1024
    units.shift()
  }
  // Five units left means that nothing was divided, and whole bytes need no decimals. 1536 becomes
  // 1.5 KB, and 150 MB is shown without a decimal because it is at least 100.
  return `${size.toFixed(units.length === 5 || size >= 100 ? 0 : 1)} ${units[0]}`
}

/** Only the code decides: what a program wrote for its makers is never shown. */
export function dataMigrationErrorMessage(code: string, detail: JsonObject, t: Translator): string {
  // A code missing from the contract's list falls back to unexpected, so no key is built from
  // foreign text.
  const known = DATA_MIGRATION_ERROR_CODES.find((name) => name === code) ?? 'unexpected'
  const key: TranslationKey = `settings.dataLocation.error.${known}`
  // The texts take what they need of these.
  return (t as (key: string, values: Record<string, string>) => string)(key, {
    tasks: taskNames(detail.tasks, t),
    required: dataLocationBytesText(Number(detail.requiredBytes)),
    free: dataLocationBytesText(Number(detail.freeBytes)),
    path: text(detail.path) || text(detail.target) || '-',
  })
}

/**
 * Unknown kinds become other before the duplicates are removed, so several unknown tasks make one
 * entry. Recording, recording and x give two names, in the order of first appearance.
 */
function taskNames(tasks: unknown, t: Translator): string {
  const kinds = (Array.isArray(tasks) ? tasks : []).map(
    (task) => DATA_MIGRATION_TASK_KINDS.find((kind) => kind === text(asRecord(task).kind)) ?? 'other',
  )
  return [...new Set(kinds)]
    .map((kind) => t(`settings.dataLocation.task.${kind}`))
    .join(t('settings.dataLocation.taskSeparator'))
}

/**
 * The folder comes from dataRoot after a success but from currentRoot after a failure.
 */
export function parseDataMigrationResult(raw: unknown): DataMigrationResult {
  const answer = asRecord(raw)
  if (answer.ok === true) return { ok: true, code: '', dataRoot: text(answer.dataRoot), detail: {} }
  return {
    ok: false,
    code: text(answer.code) || 'unexpected',
    dataRoot: text(answer.currentRoot),
    detail: asRecord(answer.detail),
  }
}

/** Where the data is after a failed move, and whether the operator can go on. */
function dataMigrationFailureFollowUp({ detail, dataRoot }: DataMigrationResult, originalRoot: string, t: Translator) {
  if (!dataRoot) return t('settings.dataLocation.result.unknown')
  // Only an explicit false asks for a restart; a missing backendReady counts as ready.
  const restart = detail.backendReady === false
  // The roots are compared as exact strings, so originalRoot should come in the trimmed form that
  // the parsers give.
  return dataRoot !== originalRoot
    ? t(`settings.dataLocation.result.${restart ? 'restartRequiredNew' : 'keptNew'}`, { path: dataRoot })
    : t(`settings.dataLocation.result.${restart ? 'restartRequired' : 'keptOld'}`)
}

export function dataMigrationFailureText(result: DataMigrationResult, originalRoot: string, t: Translator): string {
  const problem = dataMigrationErrorMessage(result.code, result.detail, t)
  return `${problem}\n${dataMigrationFailureFollowUp(result, originalRoot, t)}`
}

/**
 * A path whose length plus the reserve exactly equals the maximum is not yet near the limit.
 */
const isNearPathLimit = (path: string) => path.length + PATH_RESERVE_CHARS > MAX_PATH_CHARS

export const dataRootNearPathLimit = (dataRoot: string) => isNearPathLimit(dataRoot.trim())

/** A disk that seems to refuse links may in truth only have refused so long a path. */
export function migrationLinkFailureLikelyDeep(code: string, detail: JsonObject): boolean {
  if (code !== 'link_unsupported' && code !== 'link_check_failed') return false
  // The last folder of the target is dropped, after either kind of slash, so that the parent is
  // measured.
  return isNearPathLimit(text(detail.target).replace(/[\\/][^\\/]*$/, ''))
}
