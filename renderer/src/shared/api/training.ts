/*
 * Sends the backend requests for training, on this machine and in the cloud, with the same set of
 * job calls for both. Starting a job may take five minutes, since a dataset may have to be read;
 * lists and stops get ten seconds. Job ids are escaped as one path segment, while the billing
 * check builds its query by hand.
 */
import type { JsonObject } from './apiError'
import { AS_LONG_AS_IT_TAKES, AT_LENGTH, get, path, post, remove, SOON } from './requests'

export const checkGr00tReadiness = (options: JsonObject = {}) => post('/api/gr00t/hf-check', options)
export const prepareGr00t = (options: JsonObject = {}) => post('/api/gr00t/prepare', options)
/**
 * Reads the same route to which `prepareGr00t` posts.
 */
export const getGr00tPrepareStatus = () => get('/api/gr00t/prepare')

export const getLocalTrainJobs = () => get('/api/local/train-jobs', SOON)
export const getLocalTrainJob = (jobId: string) => get(path`/api/local/train-jobs/${jobId}`)
export const getLocalTrainJobLogs = (jobId: string) => get(path`/api/local/train-jobs/${jobId}/logs`)
export const startLocalTrainJob = (job: JsonObject) => post('/api/local/train-jobs', job, AT_LENGTH)
export const stopLocalTrainJob = (jobId: string) => post(path`/api/local/train-jobs/${jobId}/stop`, {}, SOON)
/**
 * Goes through `remove`, so a 404 counts as deleted unless its error name begins with `system.`;
 * repeating a delete whose answer was lost therefore succeeds.
 */
export const deleteLocalTrainJob = (jobId: string) => remove(path`/api/local/train-jobs/${jobId}`, AS_LONG_AS_IT_TAKES)

export const getCloudTrainJobs = () => get('/api/cloud/train-jobs', SOON)
export const getCloudTrainJob = (jobId: string) => get(path`/api/cloud/train-jobs/${jobId}`)
export const getCloudTrainJobLogs = (jobId: string) => get(path`/api/cloud/train-jobs/${jobId}/logs`)
export const startCloudTrainJob = (job: JsonObject) => post('/api/cloud/train-jobs', job, AT_LENGTH)
export const stopCloudTrainJob = (jobId: string) => post(path`/api/cloud/train-jobs/${jobId}/stop`, {}, SOON)
export const deleteCloudTrainJob = (jobId: string) => remove(path`/api/cloud/train-jobs/${jobId}`, AS_LONG_AS_IT_TAKES)
/** Copies the trained model into the local library. */
export const pullCloudTrainJob = (jobId: string) =>
  post(path`/api/cloud/train-jobs/${jobId}/pull-to-local`, {}, AT_LENGTH)

export const getCloudTrainingModels = () => get('/api/cloud/training-models', SOON)

/** An estimate only: the cloud decides again when the job is created. */
export function getCloudTrainingBillingPrecheck(
  gpuType: string,
  trainSteps?: number | null,
  policyType?: string | null,
) {
  // Values that say nothing are left out instead of being sent empty: 0 steps and the policy type
  // " act " give only `model` and `policy_type=act`. Negative, null and NaN steps are dropped too.
  const query = new URLSearchParams({ model: gpuType })
  if (trainSteps && trainSteps > 0) query.set('train_steps', String(trainSteps))
  if (policyType?.trim()) query.set('policy_type', policyType.trim())
  return get(`/api/cloud/training-billing-precheck?${query}`)
}
