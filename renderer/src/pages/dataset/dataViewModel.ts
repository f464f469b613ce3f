/*
 * Turns the backend's loosely shaped records into plain values for the dataset screens: cards,
 * episodes, merge candidates and totals, and the state of transfers to and from the hub. The
 * functions keep no state; they read fields under several spellings and put a fallback or null in
 * place of what is absent or malformed. Cards and merge items are sorted before they are built,
 * and this order matters beyond looks, since a dataset without an id is keyed by its place in it.
 */
import type { JsonObject } from '../../shared/api'
import {
  datasetCanRepair,
  datasetDisplayName,
  datasetEpisodeCount,
  datasetFps,
  datasetFrameCount,
  datasetRecordId,
  datasetTaskCount,
  datasetTaskDisplay,
  datasetTaskText,
} from '../../shared/dataset'
import { hubAddress } from '../../shared/hubAddress'
import type { Translator } from '../../shared/i18n'
import { asRecord, firstPresent, num, str } from '../../shared/records/record'
import { recordTimeText } from '../../shared/records/recordTime'

export interface Episode {
  /** The backend's index, or the place in the list when it gave none. */
  episode_index: number
  /** Only then may the episode be named to the backend. */
  has_backend_index: boolean
  /**
   * Unique as long as the backend's indices are; the two prefixes keep index 3 and place 3 apart.
   */
  row_key: string
  episode_id: string
  task_text: string
  duration_sec: number | null
  frames: number | null
  qualityKey: DatasetQualityKey
  flags: string[]
  issues: string[]
}

export type DatasetQualityKey = `data.quality.${'anomaly' | 'review' | 'normal' | 'clear'}`

export interface DatasetTaskBreakdown {
  task: string
  episodes: number
}

const strList = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])
/**
 * Numbers written as text are refused too, while 0 is kept as a known value.
 */
const nullableNum = (value: unknown) =>
  typeof value === 'number' && value >= 0 && Number.isFinite(value) ? value : null

/** Datasets without a time come last. */
export function datasetsNewestFirst(datasets: readonly JsonObject[]): JsonObject[] {
  // Times are read once, before sorting. Equality is tested first because two missing times are
  // both minus infinity, whose difference is NaN; returning 0 leaves such datasets in their given
  // order.
  return datasets
    .map((dataset) => ({ dataset, time: createdTime(dataset) }))
    .sort((one, other) => (one.time === other.time ? 0 : other.time - one.time))
    .map(({ dataset }) => dataset)
}

function createdTime(dataset: JsonObject) {
  const created = firstPresent(dataset, 'created_at', 'createdAt')
  // A number is taken as milliseconds, the unit Date.parse gives. Unreadable text gives NaN and
  // ends up as no time.
  const time = typeof created === 'string' ? Date.parse(created) : created
  return typeof time === 'number' && Number.isFinite(time) ? time : Number.NEGATIVE_INFINITY
}

/** For a list's rows; a dataset without an id is known by its place. */
function datasetCardKey(dataset: JsonObject, position: number) {
  return datasetRecordId(dataset) || `dataset-row-${position}`
}

const buildFailed = (dataset: JsonObject) => str(dataset.status, '').toLowerCase() === 'error'

export type DataDatasetCardViewModel = ReturnType<typeof buildDatasetCard>

export function buildDatasetCards(datasets: readonly JsonObject[], t: Translator): DataDatasetCardViewModel[] {
  return datasetsNewestFirst(datasets).map((dataset, position) => buildDatasetCard(dataset, position, t))
}

function buildDatasetCard(dataset: JsonObject, position: number, t: Translator) {
  const name = datasetDisplayName(dataset, t('common.unknown'))
  const owner = str(firstPresent(dataset, 'project_name', 'projectName', 'project_title', 'projectTitle'), '')
  return {
    key: datasetCardKey(dataset, position),
    /** Empty for a dataset that can only be looked at. */
    id: datasetRecordId(dataset),
    name,
    task: datasetTaskDisplay(dataset, t('data.empty.taskText'), t),
    stats: t('data.card.stats', {
      tasks: datasetTaskCount(dataset) || t('common.unknown'),
      episodes: datasetEpisodeCount(dataset) ?? t('common.unknown'),
    }),
    errorText: buildFailed(dataset) ? t('data.card.landingError') : '',
    updated: recordTimeText(
      firstPresent(dataset, 'updated_at', 'updatedAt', 'created_at', 'createdAt'),
      (time) => t('data.card.today', { time }),
      { fallback: '' },
    ),
    owner: owner && t('data.card.owner', { owner }),
    share: datasetShareProgress(dataset),
    reRecordQuery: datasetReRecordQuery(dataset),
    detailAriaLabel: `${name}: ${t('data.detail.description')}`,
    corrupted: datasetCanRepair(dataset),
  }
}

/** A name like the one wished for that no listed dataset has, whatever its letters' case. */
export function uniqueDatasetName(wished: string, datasets: readonly JsonObject[]): string {
  const base = wished.trim() || 'dataset_repaired'
  const taken = new Set(datasets.map((dataset) => datasetDisplayName(dataset, '').toLocaleLowerCase()))
  let name = base
  // Counting starts at 2. With 'demo' and 'DEMO_2' taken, 'Demo' becomes 'Demo_3'. The set is
  // finite, so a free number is found.
  for (let number = 2; taken.has(name.toLocaleLowerCase()); number++) name = `${base}_${number}`
  return name
}

/** Whether another listed dataset has this name, whatever its letters' case. */
export function datasetNameIsTaken(name: string, datasets: readonly JsonObject[], ownId = ''): boolean {
  const wished = name.trim().toLocaleLowerCase()
  // An empty name never counts as taken, and the dataset with ownId is passed over, so that it may
  // keep its own name or change only its case.
  return datasets.some(
    (dataset) =>
      wished !== '' &&
      (!ownId || datasetRecordId(dataset) !== ownId) &&
      datasetDisplayName(dataset, '').toLocaleLowerCase() === wished,
  )
}

export function episodesOf(dataset: JsonObject): Episode[] {
  return strList(dataset.episodes).map((value, position) => {
    const episode = asRecord(value)
    const index = firstPresent(episode, 'episode_index', 'episodeIndex')
    // Text such as '3' does not count, nor does a negative or broken number; the place in the list
    // then stands in.
    const hasIndex = Number.isInteger(index) && (index as number) >= 0
    const flags = diagnosticTexts(episode.flags)
    const issues = diagnosticTexts(episode.issues)
    return {
      episode_index: hasIndex ? (index as number) : position,
      has_backend_index: hasIndex,
      row_key: hasIndex ? `episode-${index}` : `episode-row-${position}`,
      episode_id: str(firstPresent(episode, 'episode_id', 'episodeId'), ''),
      task_text: str(firstPresent(episode, 'task_text', 'taskText'), ''),
      duration_sec: nullableNum(firstPresent(episode, 'duration_sec', 'durationSec', 'duration_s', 'durationS')),
      frames: nullableNum(firstPresent(episode, 'frames', 'frame_count', 'frameCount')),
      qualityKey: datasetQualityKey(episode.quality, issues, flags),
      flags,
      issues,
    }
  })
}

const ANOMALIES = ['anomaly', 'bad', 'failed', 'error']
const DOUBTS = ['review', 'warn', 'needs_review']

/**
 * The gravest finding wins: a single issue makes an anomaly even where the quality says good. The
 * quality is compared in lower case, the flag 'review' exactly as written. An unknown word counts
 * as clear.
 */
function datasetQualityKey(value: unknown, issues: string[], flags: string[]): DatasetQualityKey {
  const quality = str(value, 'good').toLowerCase()
  if (ANOMALIES.includes(quality) || issues.length > 0) return 'data.quality.anomaly'
  if (DOUBTS.includes(quality) || flags.includes('review')) return 'data.quality.review'
  return quality === 'normal' ? 'data.quality.normal' : 'data.quality.clear'
}

/** The readable texts of a list of flags, issues or conflicts, which may be texts or records. */
export function diagnosticTexts(value: unknown): string[] {
  return strList(value).map(diagnosticText).filter(Boolean)
}

function diagnosticText(value: unknown): string {
  // Plain values become text as they are, so 3 gives '3'; null gives an empty text, which the
  // caller filters out.
  if (typeof value !== 'object' || value === null) return String(value ?? '')
  const parts = [value, asRecord(value).detail, asRecord(value).error].map(asRecord)
  // Goes key by key, and within a key through the record, its detail and its error. A user_message
  // in the detail therefore beats a message on the record itself.
  const texts = ['user_message', 'userMessage', 'message', 'name'].flatMap((key) => parts.map((part) => part[key]))
  return texts.find((text): text is string => typeof text === 'string' && text.trim() !== '') ?? ''
}

/** Opens the collection screen with the settings that this dataset was recorded with. */
function datasetReRecordQuery(dataset: JsonObject): string {
  const { num_episodes, episode_duration_s } = asRecord(asRecord(dataset.summary).collection_config)
  const episodes = datasetEpisodeCount(dataset)
  const frames = datasetFrameCount(dataset)
  const fps = datasetFps(dataset)
  // The mean length of an episode, at least 1: 1500 frames in 5 episodes at 30 fps give 10
  // seconds. An unknown or zero count gives null, which also avoids dividing by zero.
  const meanSeconds = frames && episodes && fps ? Math.max(1, Math.round(frames / episodes / fps)) : null
  const settings = Object.entries({
    task: datasetTaskText(dataset, ''),
    episodes: configured(num_episodes) ?? episodes,
    duration: configured(episode_duration_s) ?? meanSeconds,
  })
  // Empty, null and zero settings are left out, and URLSearchParams encodes the rest, so 'pick it'
  // becomes task=pick+it.
  return String(new URLSearchParams(settings.flatMap(([name, value]) => (value ? [[name, String(value)]] : []))))
}

/**
 * Null for what is no positive number, so that ?? moves on to the value measured from the dataset.
 */
function configured(value: unknown) {
  const number = num(value)
  return number > 0 ? Math.round(number) : null
}

export function datasetMergeModalItems(datasets: readonly JsonObject[], t: Translator) {
  // A missing id is named as the reason before a failed build. An unknown episode count becomes 0
  // here, so that the merge totals can add it up.
  return datasetsNewestFirst(datasets).map((dataset, position) => ({
    key: datasetCardKey(dataset, position),
    id: datasetRecordId(dataset),
    name: datasetDisplayName(dataset, t('common.unknown')),
    task: datasetTaskDisplay(dataset, t('data.empty.taskText'), t),
    taskCount: datasetTaskCount(dataset),
    episodeCount: datasetEpisodeCount(dataset) ?? 0,
    /** Why the dataset can't be merged; empty when it can. */
    disabledReason: !datasetRecordId(dataset)
      ? t('data.merge.unavailable')
      : buildFailed(dataset)
        ? t('data.merge.itemIncomplete')
        : '',
  }))
}

/** The dataset's tasks, the most frequent first. Without episodes at hand, only their names are known. */
export function datasetTaskBreakdownOf(dataset: JsonObject): DatasetTaskBreakdown[] {
  const counts = new Map<string, number>()
  for (const { task_text } of episodesOf(dataset)) {
    // Episodes without a task text are skipped, so the counts may add up to less than the number
    // of episodes.
    if (task_text) counts.set(task_text, (counts.get(task_text) ?? 0) + 1)
  }
  if (counts.size > 0) {
    return [...counts]
      .map(([task, episodes]) => ({ task, episodes }))
      .sort((one, other) => other.episodes - one.episodes || one.task.localeCompare(other.task))
  }
  // Reached only when no episode names a task. Trimming comes before the Set, so 'B' and ' B '
  // make one entry.
  const tasks = strList(asRecord(dataset.summary).tasks).map((task) => String(task ?? '').trim())
  return [...new Set(tasks)].filter(Boolean).map((task) => ({ task, episodes: 0 }))
}

/** What a merge would hold; a task of two sources counts once. The tasks are null until every breakdown is known. */
export function datasetMergePreviewTotals(
  selected: readonly { id: string; episodeCount: number }[],
  breakdowns: Readonly<Record<string, readonly DatasetTaskBreakdown[] | null>>,
): { tasks: number | null; episodes: number } {
  const parts = selected.map(({ id }) => breakdowns[id] ?? null)
  // One unknown breakdown withholds the task count, since its tasks might repeat those of the
  // others; episodes are simply added up. With A and B in one source and B in the other, tasks is
  // 2. An empty selection gives 0 for both.
  return {
    tasks: parts.includes(null) ? null : new Set(parts.flatMap((part) => part!.map(({ task }) => task))).size,
    episodes: selected.reduce((sum, { episodeCount }) => sum + episodeCount, 0),
  }
}

// Uploads to the hub and downloads from it are told in the same words.

export function hfJobId(job: unknown): string {
  return str(firstPresent(asRecord(job), 'job_id', 'jobId', 'id'), '')
}

export function hfJobStatus(job: unknown): string {
  return str(asRecord(job).status, '').toLowerCase()
}

export function hfJobDatasetId(job: unknown): string {
  return str(firstPresent(asRecord(job), 'dataset_id', 'datasetId'), '')
}

export function hfJobMessage(job: unknown, fallback = ''): string {
  return str(firstPresent(asRecord(job), 'progress_message', 'progressMessage', 'message'), fallback)
}

export function hfJobPercent(job: unknown): number | null {
  const value = firstPresent(asRecord(job), 'progress_percent', 'progressPercent', 'percent')
  // Number also reads text, so '37' gives 37. Results are held between 0 and 100, so 140 gives
  // 100, and an absent or unreadable value gives null rather than 0.
  const percent = value === undefined ? Number.NaN : Number(value)
  return Number.isFinite(percent) ? Math.min(100, Math.max(0, percent)) : null
}

export function hfJobErrorCode(job: unknown): number | null {
  // Number(null) would be 0 and pass for a real code, hence NaN for an absent one.
  const code = Number(asRecord(asRecord(job).error).code ?? Number.NaN)
  return Number.isFinite(code) ? code : null
}

export function hfUploadJobRepoName(job: unknown, fallback: string): string {
  return str(firstPresent(asRecord(job), 'repo_name', 'repoName'), fallback)
}

/** Where the dataset went; empty for an address that isn't the hub's. */
export const hfUploadJobRepoUrl = (job: unknown) => hubAddress(firstPresent(asRecord(job), 'repo_url', 'repoUrl'))

/** The upload that the dataset's own record remembers. */
export function datasetUploadJob(dataset: JsonObject): JsonObject {
  return asRecord(firstPresent(dataset, 'hf_upload', 'huggingface_upload', 'upload'))
}

/** The upload to show when a dataset is about to be shared. */
export function recoverableHfUploadJob(
  dataset: JsonObject,
  currentJob: JsonObject | null,
  datasetId: string,
): JsonObject | null {
  const recorded = datasetUploadJob(dataset)
  // Only a record with a job id counts as an upload, so an empty one falls through to the job at
  // hand, whose dataset id must match.
  if (hfJobId(recorded)) return recorded
  return hfJobId(currentJob) && hfJobDatasetId(currentJob) === datasetId ? currentJob : null
}

const ACTIVE_UPLOAD_STATUSES = ['pending', 'uploading', 'cancelling']

function datasetShareProgress(dataset: JsonObject) {
  const job = datasetUploadJob(dataset)
  const status = hfJobStatus(job)
  return {
    active: ACTIVE_UPLOAD_STATUSES.includes(status),
    succeeded: status === 'ready',
    percent: hfJobPercent(job),
  }
}

/** A name that the hub accepts for a repository, made from a dataset's name. */
export function huggingFaceRepoName(value: unknown, fallback: string): string {
  // Each run of characters outside the allowed set becomes a hyphen, then each run of separators
  // shrinks to its first, then hyphens and dots at the ends go. The order matters: 'demo_红色_2'
  // turns into 'demo_-_2' before it becomes 'demo_2'. An underscore at an end stays.
  const name = str(value, fallback)
    .trim()
    .toLowerCase()
    .replace(/[^a-z0-9._-]+/g, '-')
    .replace(/([._-])[._-]+/g, '$1')
    .replace(/^[.-]+|[.-]+$/g, '')
  // A name without a usable character, such as '红色方块', ends up empty here; the fallback is then
  // returned as it is, without the cleaning above.
  return name || fallback
}
