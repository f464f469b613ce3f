import { isRecord, type JsonObject, stringValue } from './api'
import type { Translator } from './i18n'

/** A dataset as the backend sent it, or none. */
type Dataset = JsonObject | null | undefined

/** One camera of the dataset's capture. A figure that the backend did not give is null. */
export interface DatasetCameraProfile {
  /** The camera's feature, such as "observation.images.front". */
  key: string
  role: string
  width: number | null
  height: number | null
  fps: number | null
  codec: string
}

/** An episode that a repair leaves out. */
export interface DatasetRepairBadEpisode {
  episodeIndex: number
  frameCount: number | null
  expectedFrameCount: number | null
  reason: string
}

/** An episode that a repair cuts to its target length. */
export interface DatasetRepairFrameMismatch {
  episodeIndex: number
  length: number | null
  targetLength: number
  reason: string
  /** Frames of the episode's video by camera. */
  videoSegments: Readonly<Record<string, number>>
}

/** The backend's verdict on whether a damaged dataset can be turned into a clean copy. */
export interface DatasetRepairDiagnosis {
  status: string
  /** Null when the backend gave no verdict. */
  repairable: boolean | null
  message: string
  goodEpisodes: number[]
  badEpisodes: DatasetRepairBadEpisode[]
  frameMismatches: DatasetRepairFrameMismatch[]
  /** Counters of trouble while recording. */
  signals: Readonly<Record<string, number>>
  targetFrameCount: number | null
}

export type DatasetCameraRole = 'front' | 'side' | 'wrist' | 'secondary'

/** Where an episode lies in a camera's video file, in seconds. */
export interface DatasetPreviewVideo {
  asset: JsonObject
  role: DatasetCameraRole
  fromS: number
  /** Null when the file gives no end. */
  toS: number | null
}

export interface DatasetPreviewSeries {
  name: string
  values: number[]
  kind: 'state' | 'action'
}

const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value)
const isCount = (value: unknown): value is number => Number.isInteger(value) && (value as number) >= 0
const countOrNull = (value: unknown) => (isCount(value) ? value : null)
const amountOrNull = (value: unknown) => (isNumber(value) && value > 0 ? value : null)
const recordOf = (value: unknown): JsonObject => (isRecord(value) ? value : {})
const recordsOf = (value: unknown): JsonObject[] => (Array.isArray(value) ? value.filter(isRecord) : [])

const pick = (record: Dataset, ...keys: string[]) => keys.map((key) => record?.[key])
const firstString = (values: unknown[]) => values.map(stringValue).find(Boolean) ?? ''
/** The first number decides, even when the caller then has no use for it. */
const firstNumber = (values: unknown[]) => values.find(isNumber)

const ID_KEYS = ['dataset_id', 'datasetId', 'id']

/** The first id that says something. For `datasetRecordId` of `project`, the first one present decides. */
export function datasetRecordId(dataset: Dataset, fallback = ''): string {
  return firstString(pick(dataset, ...ID_KEYS)) || fallback
}

export function datasetDisplayName(dataset: Dataset, fallback = '—'): string {
  return firstString(pick(dataset, 'dataset_name', 'datasetName', 'name', ...ID_KEYS)) || fallback
}

export function datasetTaskText(dataset: Dataset, fallback = '—'): string {
  return firstString(ownOrSummary(dataset, 'task_text', 'taskText')) || fallback
}

export function datasetFrameCount(dataset: Dataset, fallback: number | null = null): number | null {
  return countOrNull(firstNumber(ownOrSummary(dataset, 'frame_count', 'frameCount'))) ?? fallback
}

export function datasetFps(dataset: Dataset, fallback: number | null = null): number | null {
  return amountOrNull(firstNumber(ownOrSummary(dataset, 'fps'))) ?? fallback
}

export function datasetEpisodeCount(dataset: Dataset, fallback: number | null = null): number | null {
  const counted = firstNumber([
    ...pick(dataset, 'episode_count', 'episodeCount', 'num_episodes', 'numEpisodes'),
    ...pick(recordOf(dataset?.summary), 'num_episodes', 'total_episodes'),
  ])
  if (isCount(counted)) return counted
  return Array.isArray(dataset?.episodes) ? recordsOf(dataset.episodes).length : fallback
}

export function datasetCameraCount(dataset: Dataset, fallback = 0): number {
  const count = firstNumber(ownOrSummary(dataset, 'camera_count', 'cameraCount'))
  return isCount(count) && count > 0 ? count : fallback
}

/** The arm that the dataset was recorded with; empty when unknown. */
export function datasetRobotType(dataset: Dataset): string {
  const keys = ['robot_type', 'robotType']
  return firstString([...ownOrSummary(dataset, ...keys), ...pick(recordOf(dataset?.device_profile), ...keys)])
}

function ownOrSummary(dataset: Dataset, ...keys: string[]) {
  return [...pick(dataset, ...keys), ...pick(recordOf(dataset?.summary), ...keys)]
}

export function datasetCameraProfiles(dataset: Dataset): DatasetCameraProfile[] {
  return recordsOf(recordOf(dataset?.summary).cameras)
    .map((camera) => {
      const key = firstString(pick(camera, 'key', 'video_key', 'videoKey'))
      return {
        key,
        role: stringValue(camera.role) || key.slice(key.lastIndexOf('.') + 1),
        width: amountOrNull(camera.width),
        height: amountOrNull(camera.height),
        fps: amountOrNull(camera.fps),
        codec: stringValue(camera.codec),
      }
    })
    .filter(({ key, role }) => key && role)
}

export function datasetRepairDiagnosis(dataset: Dataset): DatasetRepairDiagnosis | null {
  const diagnosis = recordOf(dataset?.summary).repair_diagnosis
  if (!isRecord(diagnosis)) return null
  const { repairable, good_episodes } = diagnosis
  return {
    status: stringValue(diagnosis.status),
    repairable: typeof repairable === 'boolean' ? repairable : null,
    message: stringValue(diagnosis.message),
    goodEpisodes: Array.isArray(good_episodes) ? good_episodes.map(Number).filter(isCount) : [],
    badEpisodes: recordsOf(diagnosis.bad_episodes).flatMap(readBadEpisode),
    frameMismatches: recordsOf(diagnosis.frame_mismatches).flatMap(readFrameMismatch),
    signals: countsOf(diagnosis.signals),
    targetFrameCount: countOrNull(diagnosis.target_frame_count ?? diagnosis.targetFrameCount),
  }
}

function readBadEpisode(episode: JsonObject): DatasetRepairBadEpisode[] {
  const episodeIndex = episodeIndexOf(episode)
  if (episodeIndex === null) return []
  return [
    {
      episodeIndex,
      frameCount: countOrNull(episode.frame_count ?? episode.frameCount),
      expectedFrameCount: countOrNull(episode.expected_frame_count ?? episode.expectedFrameCount),
      reason: stringValue(episode.reason),
    },
  ]
}

function readFrameMismatch(episode: JsonObject): DatasetRepairFrameMismatch[] {
  const episodeIndex = episodeIndexOf(episode)
  const targetLength = countOrNull(episode.target_length ?? episode.targetLength)
  if (episodeIndex === null || !targetLength) return []
  const { video_segments, videoSegments } = episode
  return [
    {
      episodeIndex,
      length: countOrNull(episode.length),
      targetLength,
      reason: stringValue(episode.reason),
      videoSegments: countsOf(isRecord(video_segments) ? video_segments : videoSegments),
    },
  ]
}

function countsOf(value: unknown): Record<string, number> {
  const counts = Object.entries(recordOf(value)).filter((entry): entry is [string, number] => isCount(entry[1]))
  return Object.fromEntries(counts)
}

function episodeIndexOf(episode: JsonObject): number | null {
  return countOrNull(episode.episode_index ?? episode.episodeIndex)
}

export function datasetCanRepair(dataset: Dataset): boolean {
  return datasetRepairDiagnosis(dataset)?.repairable === true
}

/** The name that a repaired copy is offered; it may be taken. */
export function datasetRepairName(dataset: Dataset): string {
  return `${datasetDisplayName(dataset, 'dataset')}_repaired`
}

/** How many different tasks the dataset holds; 0 when unknown. */
export function datasetTaskCount(dataset: Dataset): number {
  const count = Math.floor(Number(dataset?.task_count ?? dataset?.taskCount))
  return Number.isFinite(count) && count > 0 ? count : 0
}

export function datasetIsMerged(dataset: Dataset): boolean {
  const sources = dataset?.source_dataset_ids ?? dataset?.sourceDatasetIds
  return (
    String(dataset?.recording_id ?? dataset?.recordingId) === 'merged' || (Array.isArray(sources) && sources.length > 0)
  )
}

/** What a list says about the dataset's task. */
export function datasetTaskDisplay(dataset: Dataset, fallback: string, t: Translator): string {
  const count = datasetTaskCount(dataset)
  if (count > 1) return t('data.label.multiTask', { count })
  // The text of a merged dataset is that of its first source; alone it would hide the others.
  return count === 0 && datasetIsMerged(dataset) ? fallback : datasetTaskText(dataset, fallback)
}

export function datasetPreviewEpisodeFor(preview: Dataset, episodeIndex: number): JsonObject | null {
  if (!preview) return null
  let episodes = previewEpisodes.get(preview)
  if (!episodes) {
    const rows = recordsOf(preview.episodes).map((episode) => [episodeIndexOf(episode), episode] as const)
    // Of two with one index, the first counts.
    episodes = new Map(rows.reverse())
    previewEpisodes.set(preview, episodes)
  }
  return episodes.get(episodeIndex) ?? null
}

/** Each of thousands of episodes looks for its own. */
const previewEpisodes = new WeakMap<JsonObject, ReadonlyMap<number | null, JsonObject>>()

/** The dataset's episodes, each with what the preview knows of it; those that only the preview has come last. */
export function datasetEpisodesWithPreview(detail: Dataset, preview: Dataset): JsonObject[] {
  const rows = recordsOf(detail?.episodes)
  const previewRows = recordsOf(preview?.episodes)
  if (rows.length === 0) return previewRows
  const left = new Map(previewRows.map((row) => [episodeIndexOf(row), row]))
  left.delete(null)
  const joined = rows.map((row) => {
    const index = episodeIndexOf(row)
    const more = left.get(index)
    left.delete(index)
    return more ? { ...row, ...more } : row
  })
  return [...joined, ...left.values()]
}

/** The address of a preview's picture or video; empty when there is none. */
export function datasetPreviewAssetSrc(asset: unknown, backendBaseUrl: string): string {
  const url = stringValue(recordOf(asset).url)
  if (!url || /^https?:\/\//i.test(url)) return url
  return `${backendBaseUrl.replace(/\/+$/, '')}${url.startsWith('/') ? '' : '/'}${url}`
}

/** The episode's camera clips, the primary camera first. */
export function datasetPreviewVideos(episode: Dataset): DatasetPreviewVideo[] {
  return [
    ...readVideo(episode?.primary_video ?? episode?.primaryVideo, 'front'),
    ...readVideo(episode?.secondary_video ?? episode?.secondaryVideo, 'secondary'),
  ]
}

function readVideo(asset: unknown, usualRole: DatasetCameraRole): DatasetPreviewVideo[] {
  if (!isRecord(asset) || !stringValue(asset.url)) return []
  const from = Number(asset.video_from_timestamp_s ?? asset.videoFromTimestampS)
  const fromS = Number.isFinite(from) && from >= 0 ? from : 0
  const to = Number(asset.video_to_timestamp_s ?? asset.videoToTimestampS)
  const toS = Number.isFinite(to) && to > fromS ? to : null
  return [{ asset, role: roleOf(asset) ?? usualRole, fromS, toS }]
}

function roleOf(asset: JsonObject): DatasetCameraRole | null {
  const name = stringValue(asset.video_key ?? asset.videoKey ?? asset.path).toLowerCase()
  if (name.includes('front')) return 'front'
  if (/wrist|gripper/.test(name)) return 'wrist'
  return name.includes('side') ? 'side' : null
}

/** What the arm did, then what it was told, one series a joint. */
export function datasetPreviewSeries(episode: Dataset): DatasetPreviewSeries[] {
  return [
    ...readSeries(episode?.state_series ?? episode?.stateSeries, 'state'),
    ...readSeries(episode?.action_series ?? episode?.actionSeries, 'action'),
  ]
}

function readSeries(value: unknown, kind: DatasetPreviewSeries['kind']): DatasetPreviewSeries[] {
  return recordsOf(value)
    .map(({ name, values }) => ({
      name: stringValue(name),
      values: Array.isArray(values) ? values.map(Number).filter(Number.isFinite) : [],
      kind,
    }))
    .filter((series) => series.name && series.values.length > 0)
}
