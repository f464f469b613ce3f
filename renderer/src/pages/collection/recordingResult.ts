import { describeTaskErrorNotice } from '../../shared/api'
import { collectionDatasetId, collectionDatasetName } from '../../shared/collection'
import { datasetDisplayName, datasetEpisodeCount, datasetRecordId } from '../../shared/dataset'
import type { Translator } from '../../shared/i18n'
import type { JsonObject } from '../../shared/records/record'
import { collectionRecordingFrameCount } from './activeRecordingViewModel'

/** The arms may rest, or be lost, before everything is written. */
export const LOOK_MS = 1500
/** A recording that was saved is listed by then, also a long one on a slow disk. */
export const SAVING_LIMIT_MS = 30_000
/** The recording ended early, as on a full disk, and says itself that data was saved. */
const PARTIAL_SAVED = 5020

export function recordedDataset(recording: JsonObject, datasets: readonly JsonObject[]): JsonObject | undefined {
  const id = collectionDatasetId(recording)
  const name = collectionDatasetName(recording)
  return (
    datasets.find((candidate) => id !== '' && datasetRecordId(candidate) === id) ??
    datasets.find((candidate) => name !== '' && datasetDisplayName(candidate) === name)
  )
}

/** Whether there was anything to save. */
export const hadData = (recording: JsonObject) =>
  collectionDatasetId(recording) !== '' ||
  (collectionRecordingFrameCount(recording) ?? 0) > 0 ||
  describeTaskErrorNotice(recording, '')?.code === PARTIAL_SAVED

export const savedText = (dataset: JsonObject, t: Translator) =>
  t('collection.saved.some', {
    name: datasetDisplayName(dataset),
    count: datasetEpisodeCount(dataset) ?? t('common.unknown'),
  })
