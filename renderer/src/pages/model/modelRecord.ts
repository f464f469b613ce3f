/*
 * Turns the loosely shaped records of models, datasets and training jobs into ids, labels, sort
 * orders and texts for display. A field may be spelled in snake_case or camelCase, so the readers
 * look through several keys and give back a fallback when none helps. The small readers serve the
 * larger ones: the dataset label goes by the dataset id, and the check for duplicate names goes by
 * the model's id and display name. No record is changed, and sorting gives a new array.
 */
import { type DatasetCameraProfile, datasetDisplayName, datasetRecordId } from '../../shared/dataset'
import type { Translator } from '../../shared/i18n'
import { firstPresent, type JsonObject, str } from '../../shared/records/record'
import { dayAndTimeText } from '../../shared/records/recordTime'
import { wrappedRecords } from '../../shared/records/wrappedList'
import { toNumber } from './trainingJob'

type MaybeModel = JsonObject | null | undefined

type ModelSourceKind = 'cloud_training' | 'local_training' | 'imported'

type ModelListKey = 'models' | 'datasets' | 'computeHardware' | 'cloudModels' | 'localJobs' | 'cloudJobs'

export const modelListItems = (payload: JsonObject | null, key: ModelListKey) => wrappedRecords(payload, key)

/** As `modelRecordId` of `project`, with a fallback. */
export function modelRecordId(model: MaybeModel, fallback = ''): string {
  return str(firstPresent(model ?? {}, 'model_id', 'modelId', 'id'), fallback)
}

const NAME_KEYS = ['display_name', 'displayName', 'model_name', 'modelName', 'output_model_id', 'outputModelId', 'name']

/** The first name that says something. For `modelDisplayName` of `project`, the first one present decides. */
export function modelDisplayName(model: MaybeModel, fallback = ''): string {
  // Each key is turned into text first and empty texts are skipped, so { display_name: '', name:
  // 'Arm' } gives 'Arm'. The ids stand last, so that they show only when there is no name.
  const names = [...NAME_KEYS, 'model_id', 'modelId'].map((key) => str(model?.[key], ''))
  return names.find(Boolean) ?? fallback
}

export function modelTaskText(model: MaybeModel, fallback = '—'): string {
  return str(firstPresent(model ?? {}, 'task_text', 'taskText'), fallback)
}

export function modelPolicyType(model: MaybeModel, fallback = '—'): string {
  return str(firstPresent(model ?? {}, 'policy_type', 'policyType', 'policy'), fallback)
}

export function modelSourceKind(model: MaybeModel): ModelSourceKind {
  const kind = str(firstPresent(model ?? {}, 'source_kind', 'sourceKind'), '')
  // Any other word counts as imported, and so does a missing one.
  return kind === 'cloud_training' || kind === 'local_training' ? kind : 'imported'
}

export function modelTrainSteps(model: MaybeModel): number | null {
  const steps = toNumber(firstPresent(model ?? {}, 'train_steps', 'trainSteps', 'steps'))
  // A missing value reads as NaN and a blank text as 0; both end as null. '5000' gives 5000.
  return Number.isFinite(steps) && steps > 0 ? steps : null
}

export function modelDatasetId(record: JsonObject, fallback = ''): string {
  return str(firstPresent(record, 'dataset_id', 'datasetId', 'source_dataset_id', 'sourceDatasetId'), fallback)
}

/** The name of the dataset that a model or a training job was made from. */
export function modelDatasetLabel(record: JsonObject, datasets: readonly JsonObject[], fallback = '—'): string {
  const nameKeys = ['dataset_name', 'datasetName', 'source_dataset_name', 'sourceDatasetName']
  const name = str(firstPresent(record, ...nameKeys), '')
  const id = modelDatasetId(record)
  // A name in the record itself wins. With an id only, the dataset list is asked, and an id that
  // is not in it is shown as it is, so the fallback appears only when the record has neither.
  if (name || !id) return name || fallback
  const dataset = datasets.find((candidate) => datasetRecordId(candidate) === id)
  return dataset ? datasetDisplayName(dataset, id) : id
}

/** Newest first; what has no time comes last. */
function newestFirst(records: readonly JsonObject[], ...timeKeys: string[]): JsonObject[] {
  // Minus infinity puts a record without a readable time behind those that have one.
  const time = (record: JsonObject) => timeOf(firstPresent(record, ...timeKeys)) ?? Number.NEGATIVE_INFINITY
  // Two records without a time must not give NaN, which would spoil the order of all.
  return records.toSorted((one, other) => (time(one) === time(other) ? 0 : time(other) - time(one)))
}

/** In milliseconds; the backend writes seconds, milliseconds or a date. */
function timeOf(value: unknown): number | null {
  const text = str(value, '')
  // An empty text has to stop here: toNumber would read it as 0, which is the start of 1970.
  if (!text) return null
  const number = toNumber(text)
  // A number below 1e10 is taken for seconds: 1700000000 becomes 1700000000000, while
  // 1700000000000 stays. Text that is no number goes to Date.parse.
  const time = Number.isFinite(number) ? (number < 1e10 ? number * 1000 : number) : Date.parse(text)
  return Number.isFinite(time) ? time : null
}

export const modelsNewestFirst = (models: readonly JsonObject[]) =>
  newestFirst(models, 'created_at', 'createdAt', 'updated_at', 'updatedAt')

export const trainingDatasetOptions = (datasets: readonly JsonObject[]) =>
  newestFirst(datasets, 'created_at', 'createdAt')

export function modelDateTimeText(value: unknown, fallback = '—'): string {
  const time = new Date(str(value, ''))
  // An empty text makes an invalid Date, whose time is NaN, so a missing value ends in the
  // fallback.
  if (Number.isNaN(time.getTime())) return fallback
  return dayAndTimeText(time)
}

/**
 * The words are in lower case because the status is lower-cased before the search. No word stands
 * in two rows, so the order of the rows does not matter.
 */
const DETAIL_STATUSES = [
  ['status.pending', ['queued', 'pending', 'preparing']],
  ['status.training', ['running', 'training', 'uploading', 'pulling']],
  ['status.succeeded', ['succeeded', 'success', 'completed', 'done']],
  ['status.stopped', ['stopped']],
  ['status.error', ['failed', 'error']],
  ['status.ready', ['ready']],
] as const

export function modelDetailStatusLabel(model: JsonObject, t: Translator): string {
  const status = str(firstPresent(model, 'status', 'training_status', 'trainingStatus'), '').toLowerCase()
  const known = DETAIL_STATUSES.find(([, words]) => (words as readonly string[]).includes(status))
  // A status that the table lacks is shown as its own lower-cased word; only an empty one becomes
  // the text for unknown.
  return known ? t(known[0]) : status || t('common.unknown')
}

/** Whether a model other than this one has the name, whatever its case. */
export function isDuplicateModelName(models: readonly JsonObject[], name: string, ownId = ''): boolean {
  const fold = (text: string) => text.trim().toLocaleLowerCase()
  const wanted = fold(name)
  // A blank name is never a duplicate. Without ownId all models are compared, as for a model that
  // has no id yet; ' Arm ' and 'arm' count as the same.
  return models.some(
    (model) => wanted && (!ownId || modelRecordId(model) !== ownId) && fold(modelDisplayName(model)) === wanted,
  )
}

const SIZE_UNITS = ['B', 'KB', 'MB', 'GB', 'TB']

export function modelArchiveFileSize(bytes: number): string {
  if (!Number.isFinite(bytes) || bytes <= 0) return '0 B'
  // The limits keep the index inside SIZE_UNITS: a size below 1 stays in B, and one beyond TB is
  // still told in TB.
  const unit = Math.min(4, Math.max(0, Math.floor(Math.log(bytes) / Math.log(1024))))
  const size = bytes / 1024 ** unit
  // One decimal below 10, none from there on or for plain bytes: 1536 gives '1.5 KB' and 10485760
  // gives '10 MB'.
  return `${size.toFixed(size >= 10 || unit === 0 ? 0 : 1)} ${SIZE_UNITS[unit]}`
}

const CAMERA_ROLES = {
  front: 'device.camera.front',
  side: 'device.camera.side',
  wrist: 'device.camera.wrist',
} as const

export function trainingDatasetCameraSummary(cameras: readonly DatasetCameraProfile[], t: Translator) {
  const unknown = t('common.unknown')
  // hasOwn keeps inherited names such as 'toString' from passing for a role; a role without a
  // translation is shown as it is.
  const roleText = (role: string) =>
    Object.hasOwn(CAMERA_ROLES, role) ? t(CAMERA_ROLES[role as keyof typeof CAMERA_ROLES]) : role
  // An empty list joins to an empty text and so reads as unknown. A camera that lacks its width or
  // height keeps its place in the list as unknown.
  return {
    cameraMode: cameras.map(({ role }) => roleText(role)).join(' + ') || unknown,
    resolution:
      cameras.map(({ width, height }) => (width && height ? `${width}×${height}` : unknown)).join(' · ') || unknown,
  }
}
