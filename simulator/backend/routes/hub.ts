/*
 * Simulates the account at the dataset hub and the transfers of datasets to and from it.
 * Connecting sets a flag in the world's hub, and requireSession stands before inspecting a
 * repository and before starting a transfer. Uploads and downloads are timed tasks of 9 seconds;
 * the page follows or cancels them by their job id, and that needs no session. Their answers are
 * built by uploadRecord and downloadRecord from the task and the present time.
 */
import type { Call, Route } from '../http/operation'
import { oneOf, optionalText, requiredText } from '../http/request-body'
import { datasetNameTaken } from '../library/datasets'
import { downloadRecord, repositoryAddress, uploadRecord } from '../library/hub'
import { BackendError } from '../world/backend-error'
import { hasEnded, startTask, stopTask, tasksOf } from '../world/tasks'
import type { World } from '../world/world'
import { datasetOf } from './datasets'

export const hubRoutes: Route[] = [
  ['GET', '/api/huggingface/session', ({ world }) => sessionRecord(world)],
  ['PUT', '/api/huggingface/session', connect],
  ['PATCH', '/api/huggingface/session', selectNamespace],
  ['DELETE', '/api/huggingface/session', disconnect],
  ['POST', '/api/datasets/huggingface/inspect', inspectRepository],
  ['POST', '/api/datasets/{datasetId}/huggingface/upload', startUpload],
  ['GET', '/api/datasets/huggingface/upload-jobs/{jobId}', (call) => uploadRecord(findUpload(call), call.now)],
  ['POST', '/api/datasets/huggingface/upload-jobs/{jobId}/cancel', cancelUpload],
  ['POST', '/api/datasets/huggingface/download', startDownload],
  ['GET', '/api/datasets/huggingface/download-jobs/{jobId}', getDownload],
  ['POST', '/api/datasets/huggingface/download-jobs/{jobId}/cancel', cancelDownload],
]

const TRANSFER_MS = 9000
const NAMESPACES = ['simulated-operator', 'simulated-lab']

function sessionRecord({ hub: { connected, namespace } }: World) {
  // The namespace is hidden, not erased: disconnect leaves it in the world, so the chosen one is
  // back after the next connect.
  if (!connected) return { connected: false, namespace: '', username: '', can_clear_token: false }
  const account = { username: NAMESPACES[0], available_namespaces: NAMESPACES }
  return { connected: true, namespace, ...account, can_clear_token: true }
}

function connect({ world, body }: Call) {
  // Checks the form alone, and the token is not kept: "hf_abc" passes, while "hf_" and "hf_a-b"
  // are refused.
  if (!/^hf_\w+$/.test(requiredText(body, 'token'))) {
    throw new BackendError(
      'huggingface.token.refused',
      'The hub does not know this token. Its tokens begin with "hf_".',
    )
  }
  world.hub.connected = true
  return sessionRecord(world)
}

function selectNamespace({ world, body }: Call) {
  requireSession(world)
  world.hub.namespace = oneOf(body, 'namespace', NAMESPACES)
  return sessionRecord(world)
}

function disconnect({ world }: Call) {
  world.hub.connected = false
  return sessionRecord(world)
}

/**
 * Throws instead of returning a flag, so callers put it ahead of their other checks. Model sharing
 * uses it as well.
 */
export function requireSession({ hub }: World) {
  if (!hub.connected) throw new BackendError('huggingface.session.missing', 'No hub account is connected.')
}

/**
 * Tells two cases apart: a malformed name throws, while a well-formed but unknown one gives
 * undefined. startUpload relies on this, as a new repository is no mistake there.
 */
function findRepository(world: World, repoId: string) {
  if (!/^[\w.-]+\/[\w.-]+$/.test(repoId)) {
    throw new BackendError('dataset.hf.repo_name_invalid', 'A repository is named "owner/name".')
  }
  return world.hub.repositories.find(({ repo_id }) => repo_id === repoId)
}

function requireRepository(world: World, repoId: string) {
  if (!findRepository(world, repoId)) {
    throw new BackendError('dataset.hf.repo_not_found', 'The hub has no such dataset.')
  }
}

function inspectRepository({ world, body }: Call) {
  requireSession(world)
  const repo_id = requiredText(body, 'repo_id')
  requireRepository(world, repo_id)
  // A name that is taken is reported as a conflict and does not fail the request, so the page can
  // ask for another one before the download. A missing name is looked up as an empty text.
  const taken = datasetNameTaken(world, world.activeProjectId, String(body.dataset_name ?? ''))
  return { repo_id, repo_url: repositoryAddress(repo_id), conflicts: taken ? ['local_dataset_name'] : [] }
}

function startUpload(call: Call) {
  const { world, body, now } = call
  requireSession(world)
  const { dataset_id: datasetId } = datasetOf(call)
  // Ended uploads are dropped, so they block neither a new upload of the dataset nor the name of
  // its repository.
  const uploads = tasksOf(world, 'hubUpload').filter((task) => !hasEnded(task, now))
  const running = uploads.find(({ data }) => data.datasetId === datasetId)
  if (running) {
    // The id of the running job goes along with the error, so the page can follow that upload
    // instead of starting its own.
    const context = { operation: 'upload_dataset_to_huggingface', dataset_id: datasetId, job_id: running.id }
    throw new BackendError('dataset.hf.upload_job_active', 'This dataset is being uploaded already.', { context })
  }
  // The owner is the selected namespace: with "simulated-lab" and the name "cubes" this gives
  // "simulated-lab/cubes". findRepository below also refuses a name with a slash or a blank in it.
  const repoId = `${world.hub.namespace}/${requiredText(body, 'repo_name')}`
  // The hub has a repository as soon as its first upload begins.
  const exists = findRepository(world, repoId) || uploads.some(({ data }) => data.repoId === repoId)
  // The running uploads of other datasets count here too, so two datasets do not get into one
  // repository unnoticed. Just a literal true permits the update.
  if (exists && body.update_existing !== true) {
    throw new BackendError('dataset.hf.repo_exists', 'The hub has a repository of this name.', { status: 409 })
  }
  const phases = [{ name: 'uploading', endsAt: now + TRANSFER_MS }]
  // Public unless true is sent; sharing a model has it the other way round.
  const data = { datasetId, repoId, private: body.private === true }
  return uploadRecord(startTask(world, now, 'hubUpload', phases, data), now)
}

function findUpload({ world, path }: Call) {
  const task = tasksOf(world, 'hubUpload').find(({ id }) => id === path.jobId)
  if (!task) throw new BackendError('dataset.hf.job_not_found', 'The upload no longer exists.', { status: 404 })
  return task
}

function cancelUpload(call: Call) {
  const task = findUpload(call)
  // Stopped first and recorded afterwards, so that the answer shows the state after the stop.
  stopTask(task, call.now)
  return uploadRecord(task, call.now)
}

function startDownload({ world, body, now }: Call) {
  requireSession(world)
  const repoId = requiredText(body, 'repo_id')
  requireRepository(world, repoId)
  // Without a name of its own the dataset takes the last part of the address:
  // "simulated-lab/cubes" becomes "cubes". The second part surely exists, because
  // requireRepository has checked the form "owner/name".
  const datasetName = optionalText(body, 'dataset_name') || repoId.split('/')[1]!
  if (datasetNameTaken(world, world.activeProjectId, datasetName)) {
    throw new BackendError('dataset.name.duplicate', 'Another dataset already has this name.')
  }
  if (!world.activeProjectId) throw new BackendError('project.not_found', 'Open a project first.')
  const phases = [{ name: 'downloading', endsAt: now + TRANSFER_MS }]
  // The project is noted in the task, so the download stays tied to the one open at its start even
  // if another is opened meanwhile. There is no dataset yet, hence the null.
  const data = { projectId: world.activeProjectId, repoId, datasetName, datasetId: null }
  return downloadRecord(world, startTask(world, now, 'hubDownload', phases, data), now)
}

function findDownload({ world, path }: Call) {
  // Searches the downloads alone, so the job id of an upload is answered with a 404 here.
  const task = tasksOf(world, 'hubDownload').find(({ id }) => id === path.jobId)
  if (!task) throw new BackendError('dataset.hf.job_not_found', 'The download no longer exists.', { status: 404 })
  return task
}

function getDownload(call: Call) {
  return downloadRecord(call.world, findDownload(call), call.now)
}

function cancelDownload(call: Call) {
  const task = findDownload(call)
  stopTask(task, call.now)
  return downloadRecord(call.world, task, call.now)
}
