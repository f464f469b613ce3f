/*
 * Turns a job record into the text and the toast that explain its failure. Both exported functions
 * pick their payload through errorPayload: the job itself, or the record of the local pull in its
 * metadata when only that one carries an error. The toast takes the finished message along as the
 * fallback for its notice.
 */
import { describeTaskError, describeTaskErrorNotice } from '../../shared/api'
import { pushErrorToast } from '../../shared/kit/toast'
import { asRecord, firstPresent, type JsonObject, str } from '../../shared/records/record'
import { jobId } from './trainingJob'

const ERROR_KEYS = ['error', 'error_detail', 'errorDetail', 'task_error', 'taskError']

function hasError(record: JsonObject): boolean {
  const status = str(firstPresent(record, 'status', 'state'), '').toLowerCase()
  if (['failed', 'error', 'download_failed'].includes(status)) return true
  // A blank string is no error, and neither is an empty object; an object needs at least one key
  // to count.
  return ERROR_KEYS.some((key) => {
    const value = record[key]
    return typeof value === 'string' ? value.trim() !== '' : Object.keys(asRecord(value)).length > 0
  })
}

/** What went wrong with the job, or else with the way of its result to this computer. */
function errorPayload(job: JsonObject): JsonObject {
  const pull = asRecord(firstPresent(asRecord(job.metadata), 'local_model_pull', 'localModelPull'))
  return !hasError(job) && hasError(pull) ? pull : job
}

export function trainingJobErrorMessage(job: JsonObject): string {
  const payload = errorPayload(job)
  const own =
    payload === job
      ? describeTaskError(job, str(firstPresent(job, 'message', 'error_message', 'errorMessage'), ''))
      : ''
  // For a pull, own is always empty, so the pull is described below, without its plain `message`
  // as a fallback.
  if (own || !hasError(payload)) return own
  return describeTaskError(payload, str(firstPresent(payload, 'error_message', 'errorMessage'), ''))
}

export function showTrainingFailure(job: JsonObject): void {
  const notice = describeTaskErrorNotice(errorPayload(job), trainingJobErrorMessage(job))
  // The job's id in the key keeps failures of different jobs apart.
  if (notice?.message) pushErrorToast(notice, { key: `training-failed-${jobId(job)}` })
}
