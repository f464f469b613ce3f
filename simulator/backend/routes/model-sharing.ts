/*
 * Simulates the upload of a model to the hub as a timed task of 10 seconds. Starting needs a
 * connected account; following and cancelling go by the job id alone. The past "modelShare" tasks
 * also serve as the memory of which repositories exist.
 */
import type { Call, Route } from '../http/operation'
import { oneOf, requiredText } from '../http/request-body'
import { shareRecord } from '../library/model-share'
import { BackendError } from '../world/backend-error'
import { hasEnded, startTask, stopTask, taskStatus, tasksOf } from '../world/tasks'
import { requireSession } from './hub'
import { findModel } from './models'

export const modelSharingRoutes: Route[] = [
  ['POST', '/api/models/{modelId}/share', startShare],
  ['GET', '/api/models/share-jobs/{shareJobId}', (call) => shareRecord(findShare(call), call.now)],
  ['POST', '/api/models/share-jobs/{shareJobId}/cancel', cancelShare],
]

const UPLOAD_MS = 10_000

function startShare(call: Call) {
  const { world, body, now } = call
  requireSession(world)
  // Called for its check alone: a target other than this one is refused, and the result is not
  // needed.
  oneOf(body, 'target', ['huggingface'])
  const { model_id: modelId } = findModel(call)
  const name = requiredText(body, 'repo_name')
  if (!/^[\w.-]+$/.test(name)) throw new BackendError('model.share.repo_name_invalid', 'The hub refuses this name.')
  const repoId = `${world.hub.namespace}/${name}`
  const uploads = tasksOf(world, 'modelShare')
  // Goes by the model, not the repository, so one model cannot be uploaded twice at once even
  // under two names.
  if (uploads.some((task) => task.data.modelId === modelId && !hasEnded(task, now))) {
    throw new BackendError('model.share.busy', 'This model is being shared already.', { status: 409 })
  }
  // Just a completed upload makes a repository here, so the name of a cancelled one can be used
  // again without update_existing.
  const exists = uploads.some((task) => task.data.repoId === repoId && taskStatus(task, now) === 'completed')
  if (exists && body.update_existing !== true) {
    throw new BackendError('model.share.repo_exists', 'The hub has a repository of this name.', { status: 409 })
  }
  const phases = [{ name: 'uploading', endsAt: now + UPLOAD_MS }]
  // Private unless false is sent, so a missing field does not publish the model.
  const data = { modelId, repoId, private: body.private !== false }
  return shareRecord(startTask(world, now, 'modelShare', phases, data), now)
}

function findShare({ world, path }: Call) {
  const task = tasksOf(world, 'modelShare').find(({ id }) => id === path.shareJobId)
  if (!task) throw new BackendError('model.share.not_found', 'The upload no longer exists.', { status: 404 })
  return task
}

/**
 * An unknown id ends with the 404 of findShare before anything is stopped.
 */
function cancelShare(call: Call) {
  const task = findShare(call)
  stopTask(task, call.now)
  return shareRecord(task, call.now)
}
