/*
 * Tells how the sharing of a model stands, whether the session for it can be used, and what
 * repository name a model name gives. The checks of a job compare what jobStatus returns, which is
 * lower case, so the words listed here must be too. A job without an id never counts as active.
 */
import { hubAddress } from '../../shared/hubAddress'
import type { Translator } from '../../shared/i18n'
import { firstPresent, type JsonObject, str } from '../../shared/records/record'
import { jobStatus } from './trainingJob'

export const shareJobId = (job: JsonObject) => str(firstPresent(job, 'share_job_id', 'shareJobId', 'id'), '')

export const shareJobIsActive = (job: JsonObject) =>
  shareJobId(job) !== '' && ['queued', 'uploading'].includes(jobStatus(job))

export const shareJobSucceeded = (job: JsonObject) =>
  ['succeeded', 'success', 'ready', 'completed'].includes(jobStatus(job))

export const shareJobCancellationRequested = (job: JsonObject) =>
  Boolean(firstPresent(job, 'cancellation_requested', 'cancellationRequested'))

export function shareJobDisplayStatus(job: JsonObject, t: Translator): string {
  // The request shows only while the job is active; afterwards the job's own status tells the
  // outcome.
  const isCancelling = shareJobIsActive(job) && shareJobCancellationRequested(job)
  return isCancelling ? t('model.manage.shareCancelling') : str(job.status)
}

/** Where the model went; empty for an address that isn't the hub's. */
export const hfRepoUrl = (job: JsonObject) => hubAddress(firstPresent(job, 'hf_repo_url', 'hfRepoUrl'))

export const shareEnvironmentNamespace = (session: JsonObject | null) => str(session?.namespace, '')

export const shareEnvironmentReady = (session: JsonObject | null) =>
  Boolean(session?.connected) && shareEnvironmentNamespace(session) !== ''

/** A name as the hub takes it. */
export function huggingFaceRepoName(name: string, fallback = 'model'): string {
  // Lower case comes first, since the pattern knows only a-z. ' My Model (v2)! ' becomes
  // '-my-model-v2-' and then 'my-model-v2'. A name made only of other characters shrinks to
  // nothing and gives the fallback.
  const repository = name
    .toLowerCase()
    .replace(/[^a-z0-9._-]+/g, '-')
    .replace(/^[.-]+|[.-]+$/g, '')
    .replace(/-{2,}/g, '-')
  return repository || fallback
}
