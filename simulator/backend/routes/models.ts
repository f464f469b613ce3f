/*
 * Serves the models kept in the shared world object: reading, renaming, deleting, importing an
 * uploaded archive, and packaging one for download. Handlers change the world in place and answer
 * with modelRecord, to which the two plain reads add the state of a share. Packaging is a
 * modelArchive task whose state is worked out from the clock on each request, so the client has to
 * poll for it. Starting a build clears the earlier ones, which keeps one such task at most.
 */
import { randomUUID } from 'node:crypto'
import { answerArchive } from '../http/answers'
import type { Call, Route } from '../http/operation'
import { requiredText } from '../http/request-body'
import { WEIGHTS_BYTES } from '../library/model-archive'
import { shareRecord } from '../library/model-share'
import { BackendError } from '../world/backend-error'
import { ofProject } from '../world/of-project'
import { hasEnded, isInUse, startTask, stopTask, taskProgress, taskStatus, tasksOf } from '../world/tasks'
import type { Model, Task, World } from '../world/world'
import { readDescription } from './archive-description'
import { fromIndex } from './resource-index'

export const modelRoutes: Route[] = [
  ['GET', '/api/models', fromIndex(listModels)],
  ['GET', '/api/models/{modelId}', fromIndex((call) => sharedModel(call.world, findModel(call), call.now))],
  ['PATCH', '/api/models/{modelId}', renameModel],
  ['DELETE', '/api/models/{modelId}', deleteModel],
  ['POST', '/api/models/import-file', importModel, 'upload'],
  ['GET', '/api/models/export-build/active', getActiveBuild],
  ['POST', '/api/models/{modelId}/export-build', startBuild],
  ['GET', '/api/models/{modelId}/export-progress', getBuild],
  ['POST', '/api/models/{modelId}/export-build/cancel', cancelBuild],
  ['GET', '/api/models/{modelId}/export', getDownloadAddress],
  ['GET', '/api/models/{modelId}/archive', downloadArchive],
]

const PACKAGING_MS = 4000

/**
 * Taking archive_id out of the record keeps the internal upload id from reaching the client. The
 * single robot_type becomes a list of one, or an empty list when the model has none.
 */
export function modelRecord({ archive_id, ...record }: Model) {
  return { ...record, supported_robot_types: record.robot_type ? [record.robot_type] : [] }
}

function listModels({ world, now }: Call) {
  return world.models.filter(ofProject(world.activeProjectId)).map((model) => sharedModel(world, model, now))
}

/** With the latest upload to the hub. */
function sharedModel(world: World, model: Model, now: number) {
  // Takes the first matching task, so this is the latest upload only as long as tasksOf lists new
  // tasks first.
  const task = tasksOf(world, 'modelShare').find(({ data }) => data.modelId === model.model_id)
  // Spreading undefined adds nothing, so a model that was never shared has no share key at all,
  // rather than a null one.
  return { ...modelRecord(model), ...(task && { share: shareRecord(task, now) }) }
}

/**
 * Names are compared without regard to case, and only within one project. Passing own leaves that
 * model out by identity, so "Arm" can be renamed to "arm"; an import passes none and is compared
 * with every model of the project.
 */
function refuseTakenName(world: World, projectId: string | null, name: string, own?: Model) {
  const others = world.models.filter(ofProject(projectId)).filter((model) => model !== own)
  if (others.some(({ display_name }) => display_name.toLowerCase() === name.toLowerCase())) {
    throw new BackendError('model.rename.conflict', 'Another model already has this name.')
  }
}

function renameModel(call: Call) {
  const model = findModel(call)
  const name = requiredText(call.body, 'name')
  refuseTakenName(call.world, model.project_id, name, model)
  model.display_name = name
  return modelRecord(model)
}

function deleteModel(call: Call) {
  const { world, now } = call
  const model = findModel(call)
  // Running work looks its model up by id, so the model has to stay until that work has ended.
  if (isInUse(world, now, 'modelId', model.model_id)) {
    throw new BackendError('model.in_use', 'The model is in use. End the run, upload or export first.', { status: 409 })
  }
  world.models = world.models.filter((other) => other !== model)
}

/**
 * Searches the models of all projects, not just the active one. It throws instead of returning
 * undefined, so callers can use the result unchecked.
 */
export function findModel({ world, path }: Call) {
  const model = world.models.find(({ model_id }) => model_id === path.modelId)
  if (!model) throw new BackendError('model.not_found', 'The model no longer exists.', { status: 404 })
  return model
}

function importModel({ world, query, archives, uploadId, now }: Call) {
  const description = readDescription(archives.pathOf(uploadId), 'manifest.json', 'model')
  // The manifest comes from the uploaded file, so a field of the wrong type counts as blank
  // instead of ending up in the model.
  const text = (field: string) => (typeof description[field] === 'string' ? description[field] : '')
  // A blank name falls through to the next source: a query name of " " is trimmed away and the
  // manifest's display_name is used. Two imports without any name both become "Imported model",
  // and the second is refused in the same project.
  const display_name = query.get('name')?.trim() || text('display_name') || 'Imported model'
  refuseTakenName(world, world.activeProjectId, display_name)
  const model: Model = {
    model_id: `model_${randomUUID()}`,
    project_id: world.activeProjectId,
    display_name,
    task_text: text('task_text'),
    policy_type: text('policy_type'),
    robot_type: text('robot_type'),
    source_kind: 'imported',
    train_steps: typeof description.train_steps === 'number' ? description.train_steps : null,
    status: 'ready',
    created_at: new Date(now).toISOString(),
    archive_id: uploadId,
  }
  // New models go to the front, so lists show the newest import first.
  world.models.unshift(model)
  return modelRecord(model)
}

function startBuild(call: Call) {
  const { world, archives, now } = call
  const model = findModel(call)
  // One build at a time for the whole world: a build of any model blocks this one, even in another
  // project.
  if (activeBuild(world, now)) {
    throw new BackendError('model.export.busy', 'Another model is still being packaged.', { status: 409 })
  }
  const bytesTotal = model.archive_id ? archives.size(model.archive_id) : WEIGHTS_BYTES
  // The check above has ruled out a running build, so only ended ones are dropped here. A model
  // packaged earlier then reports idle again, because buildOf no longer finds its task.
  world.tasks = world.tasks.filter((task) => task.kind !== 'modelArchive')
  return buildRecord(
    startTask(world, now, 'modelArchive', [{ name: 'packaging', endsAt: now + PACKAGING_MS }], {
      modelId: model.model_id,
      bytesTotal,
    }),
    now,
  )
}

function activeBuild(world: World, now: number) {
  return tasksOf(world, 'modelArchive').find((task) => !hasEnded(task, now))
}

function buildOf({ world, path }: Call) {
  return tasksOf(world, 'modelArchive').find((task) => task.data.modelId === path.modelId)
}

/**
 * A build that is stopping still shows as packaging. The cast in buildRecord hides a missing entry
 * from the compiler, so a new task status needs a line here or the client gets no status.
 */
const BUILD_STATUS = { running: 'packaging', stopping: 'packaging', completed: 'ready', stopped: 'cancelled' } as const

/**
 * Bytes are derived from the task's progress, not counted: at a progress of 0.5, a total of 1001
 * is reported as 501. Without a task the answer is an idle record, which has no model_id.
 */
function buildRecord(task: Task<'modelArchive'> | undefined, now: number) {
  if (!task) return { status: 'idle', bytes_done: 0, bytes_total: 0, error: null }
  const { modelId, bytesTotal } = task.data
  return {
    status: BUILD_STATUS[taskStatus(task, now) as keyof typeof BUILD_STATUS],
    model_id: modelId,
    bytes_done: Math.round(bytesTotal * taskProgress(task, now)),
    bytes_total: bytesTotal,
    error: null,
  }
}

function getActiveBuild({ world, now }: Call) {
  return buildRecord(activeBuild(world, now), now)
}

/**
 * Doesn't look the model up, so an unknown id is answered as idle and not with 404.
 */
function getBuild(call: Call) {
  return buildRecord(buildOf(call), call.now)
}

/**
 * Cancelling when there is no build isn't an error; the answer is the idle record.
 */
function cancelBuild(call: Call) {
  const task = buildOf(call)
  if (task) stopTask(task, call.now)
  return buildRecord(task, call.now)
}

function getDownloadAddress(call: Call) {
  const model = findModel(call)
  if (!model.archive_id) {
    throw new BackendError('model.export.not_ready', 'The model has not been packaged yet.', { status: 409 })
  }
  return { download_url: `/api/models/${encodeURIComponent(model.model_id)}/archive` }
}

function downloadArchive(call: Call) {
  const model = findModel(call)
  if (!model.archive_id)
    throw new BackendError('model.not_found', 'There is no package of this model.', { status: 404 })
  // The file name follows the present display_name, so a rename also changes the name of later
  // downloads.
  return answerArchive(`${model.display_name}.zip`, call.archives.pathOf(model.archive_id))
}
