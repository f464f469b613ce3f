import { describeTaskErrorNotice } from '../../shared/api'
import { collectionDatasetId, collectionDatasetName } from '../../shared/collection'
import { datasetDisplayName, datasetRecordId } from '../../shared/dataset'
import type { JsonObject } from '../../shared/records/record'
import { collectionRecordingFrameCount } from './activeRecordingViewModel'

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
