import { projectTrainJobSucceeded } from './project/project'
import { asRecord, firstPresent, type JsonObject, str } from './records/record'

export type TrainingMode = 'local' | 'cloud'

/** What keeps the result of a finished cloud training from the local models; "inactive" when nothing does. */
type CloudTrainLocalPullState = 'inactive' | 'not_started' | 'active' | 'failed' | 'expired' | 'cancelled'

const STATE_BY_STATUS: Readonly<Record<string, CloudTrainLocalPullState>> = {
  queued: 'active',
  downloading: 'active',
  extracting: 'active',
  cancelling: 'active',
  failed: 'failed',
  error: 'failed',
  cancelled: 'cancelled',
  canceled: 'cancelled',
  // The training has ended, but nobody fetches its result, as after a restart of the backend.
  '': 'not_started',
}

/** Whether the model that a cloud training has made is on this computer. */
export function cloudTrainResultIsHere(job: JsonObject): boolean {
  const here =
    firstPresent(job, 'model_registered', 'modelRegistered') ??
    firstPresent(asRecord(job.metadata), 'pulled_from_cloud', 'pulledFromCloud')
  return Boolean(here)
}

export function cloudTrainLocalPullState(job: JsonObject, mode: TrainingMode): CloudTrainLocalPullState {
  if (mode !== 'cloud' || !projectTrainJobSucceeded(job) || cloudTrainResultIsHere(job)) return 'inactive'
  const pull = asRecord(firstPresent(asRecord(job.metadata), 'local_model_pull', 'localModelPull'))
  if (pull.give_up === true || pull.giveUp === true) return 'expired'
  const status = typeof pull.status === 'string' ? str(pull.status, '').toLowerCase() : ''
  return Object.hasOwn(STATE_BY_STATUS, status) ? STATE_BY_STATUS[status]! : 'inactive'
}
