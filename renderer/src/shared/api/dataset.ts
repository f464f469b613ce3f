/*
 * Maps work on datasets, replays, recordings and the Hugging Face session to backend requests,
 * handing each helper's promise straight to the caller. It keeps no state, so callers hold the ids
 * of jobs, replays and recordings and pass them back in. Integrity checks, uploads and downloads
 * are started by one call and looked up by job id with another. Constants such as SOON or
 * PATIENTLY are picked call by call to suit the work asked for.
 */
import { isRecord, type JsonObject } from './apiError'
import {
  AS_LONG_AS_IT_TAKES,
  AT_LENGTH,
  AT_ONCE,
  BEFORE_ALL,
  get,
  PATIENTLY,
  patch,
  path,
  post,
  put,
  remove,
  SOON,
} from './requests'
import { saveOrFind, writeOrSee } from './writeOrFind'

export const getDatasets = () => get('/api/datasets', SOON)
export const getDataset = (datasetId: string) => get(path`/api/datasets/${datasetId}`)
export const getDatasetPreview = (datasetId: string) => get(path`/api/datasets/${datasetId}/preview`, AT_LENGTH)
export const getDatasetQualityAnalysis = (datasetId: string) =>
  get(path`/api/datasets/${datasetId}/quality-analysis`, AT_LENGTH)
export const getDatasetRepairDiagnosis = (datasetId: string) =>
  get(path`/api/datasets/${datasetId}/repair-diagnosis`, AT_LENGTH)
/**
 * The presence of the key decides, not its value: { dataset_name: 'b' } goes with SOON, changes
 * without that key with AS_LONG_AS_IT_TAKES.
 */
export const updateDataset = (datasetId: string, changes: JsonObject) =>
  // Another name is written at once, another task into every episode.
  patch(path`/api/datasets/${datasetId}`, changes, 'dataset_name' in changes ? SOON : AS_LONG_AS_IT_TAKES)
export const deleteDataset = (datasetId: string) => remove(path`/api/datasets/${datasetId}`, AS_LONG_AS_IT_TAKES)

// These four write a new dataset and leave their sources as they are.
export const deleteDatasetEpisodes = (
  datasetId: string,
  request: { episode_indices: number[]; dataset_name: string },
) => post(path`/api/datasets/${datasetId}/delete-episodes`, request, AS_LONG_AS_IT_TAKES)
/**
 * The indices name the episodes left out, as in deleteDatasetEpisodes, not those to keep.
 */
export const createFilteredDatasetCopy = (
  datasetId: string,
  request: { dataset_name: string; exclude_episode_indices: number[] },
) => post(path`/api/datasets/${datasetId}/filtered-copy`, request, AS_LONG_AS_IT_TAKES)
export const repairDataset = (datasetId: string, request: { dataset_name: string }) =>
  post(path`/api/datasets/${datasetId}/repair`, request, AS_LONG_AS_IT_TAKES)
/**
 * With several sources, their ids travel in the body; the other three copies name their one source
 * in the path.
 */
export const mergeDatasets = (request: { source_dataset_ids: string[]; dataset_name: string }) =>
  post('/api/datasets/merge', request, AS_LONG_AS_IT_TAKES)

/**
 * The flag is in the body, so the same call sets a mark with true and takes it back with false.
 */
export const setDatasetEpisodeReview = (datasetId: string, episodeIndex: number, request: { review: boolean }) =>
  post(path`/api/datasets/${datasetId}/episodes/${episodeIndex}/review`, request, SOON)

export const startDatasetIntegrityCheck = (datasetId: string, options: JsonObject = {}) =>
  post(path`/api/datasets/${datasetId}/integrity-check`, options)
/**
 * Looks up one check by job id under the plural integrity-checks; the next getter takes a dataset
 * id and the singular path.
 */
export const getDatasetIntegrityCheckJob = (jobId: string) => get(path`/api/datasets/integrity-checks/${jobId}`)
export const getLatestDatasetIntegrityCheck = (datasetId: string) =>
  get(path`/api/datasets/${datasetId}/integrity-check`)

/**
 * The path alone names the episode; the empty object fills the body's place so that PATIENTLY
 * lands in the third argument.
 */
export const replayDatasetEpisode = (datasetId: string, episodeIndex: number) =>
  post(path`/api/datasets/${datasetId}/replay/${episodeIndex}`, {}, PATIENTLY)
export const getActiveDatasetReplay = () => get('/api/datasets/replay/active', AT_ONCE)
/**
 * Shares its path level with the fixed word "active", which therefore cannot serve as a replay id
 * here.
 */
export const getDatasetReplay = (replayId: string) => get(path`/api/datasets/replay/${replayId}`, AT_ONCE)
/** Stops whatever replay runs. */
export const stopDatasetReplay = () => post('/api/datasets/replay/stop-active', {}, BEFORE_ALL)
export const confirmDatasetReplayRelease = (replayId: string) =>
  post(path`/api/datasets/replay/${replayId}/confirm-release`, {}, PATIENTLY)

export const getRecordings = () => get('/api/recordings', AT_ONCE)
export const startRecording = (recording: JsonObject) => post('/api/recordings/start', recording, PATIENTLY)
/**
 * Goes with BEFORE_ALL like stopDatasetReplay, but has to be told which recording to stop.
 */
export const stopRecording = (recordingId: string) => post(path`/api/recordings/${recordingId}/stop`, {}, BEFORE_ALL)
// A recorder first writes the episode that they end.
export const advanceRecordingPhase = (recordingId: string) =>
  post(path`/api/recordings/${recordingId}/advance-current-phase`, {}, PATIENTLY)
/**
 * Sends no episode index: which episode is current is for the backend to know.
 */
export const rerecordEpisode = (recordingId: string) =>
  post(path`/api/recordings/${recordingId}/rerecord-current-episode`, {}, PATIENTLY)
export const confirmReleaseRecording = (recordingId: string) =>
  post(path`/api/recordings/${recordingId}/confirm-release`, {}, PATIENTLY)

export const getHuggingFaceSession = () => get('/api/huggingface/session', SOON)
export const connectHuggingFaceSession = (token: string) => put('/api/huggingface/session', { token })
/**
 * The namespace is given twice, as the fields to find and as the body sent, and the two must stay
 * equal. The session getter is passed uncalled, so saveOrFind decides whether to read.
 */
export const selectHuggingFaceNamespace = (namespace: string) =>
  saveOrFind({ namespace }, () => patch('/api/huggingface/session', { namespace }), getHuggingFaceSession)
export const clearHuggingFaceToken = () =>
  writeOrSee(
    () => remove('/api/huggingface/session'),
    async () => {
      const session = await getHuggingFaceSession()
      // Only an explicit false counts as cleared: { connected: false } gives true, while {} or an
      // answer that is no record gives false.
      return isRecord(session) && session.connected === false
    },
  )
export const inspectHuggingFaceDataset = (request: JsonObject) => post('/api/datasets/huggingface/inspect', request)
export const uploadDatasetToHuggingFace = (datasetId: string, request: JsonObject) =>
  post(path`/api/datasets/${datasetId}/huggingface/upload`, request)
export const getHuggingFaceUploadJob = (jobId: string) => get(path`/api/datasets/huggingface/upload-jobs/${jobId}`)
/**
 * Upload and download jobs live under separate paths, so an id must go back to the functions of
 * its own kind.
 */
export const cancelHuggingFaceUploadJob = (jobId: string) =>
  post(path`/api/datasets/huggingface/upload-jobs/${jobId}/cancel`)
export const downloadDatasetFromHuggingFace = (request: JsonObject) =>
  post('/api/datasets/huggingface/download', request)
export const getHuggingFaceDownloadJob = (jobId: string) => get(path`/api/datasets/huggingface/download-jobs/${jobId}`)
export const cancelHuggingFaceDownloadJob = (jobId: string) =>
  post(path`/api/datasets/huggingface/download-jobs/${jobId}/cancel`)
