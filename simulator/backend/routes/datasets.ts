/*
 * Lists, edits, copies, repairs, merges and deletes the datasets held in the world. Names, tasks
 * and review marks are changed in place, while leaving out episodes, repairing and merging add a
 * new dataset that names its sources. Handlers for a single dataset find it through datasetOf,
 * which the preview, replay and integrity routes use too.
 */
import type { Call, Route } from '../http/operation'
import { optionalText, requiredText } from '../http/request-body'
import {
  addDataset,
  datasetDetail,
  datasetRecord,
  findDataset,
  findEpisode,
  freeDatasetName,
  remainingEpisodes,
  repairDiagnosis,
  repairedEpisodes,
} from '../library/datasets'
import { hubUploadOf } from '../library/hub'
import { BackendError, invalidRequest } from '../world/backend-error'
import { ofProject } from '../world/of-project'
import { isInUse } from '../world/tasks'
import type { Dataset, Episode, World } from '../world/world'
import { fromIndex } from './resource-index'

/**
 * Deleting episodes and making a filtered copy are the same operation here; they differ only in
 * the body member that lists the episodes.
 */
export const datasetRoutes: Route[] = [
  ['GET', '/api/datasets', fromIndex(listDatasets)],
  ['GET', '/api/datasets/{datasetId}', fromIndex((call) => datasetDetail(datasetOf(call)))],
  ['GET', '/api/datasets/{datasetId}/repair-diagnosis', (call) => repairDiagnosis(datasetOf(call))],
  ['PATCH', '/api/datasets/{datasetId}', updateDataset],
  ['DELETE', '/api/datasets/{datasetId}', deleteDataset],
  ['POST', '/api/datasets/{datasetId}/delete-episodes', (call) => copyWithout(call, call.body.episode_indices)],
  ['POST', '/api/datasets/{datasetId}/filtered-copy', (call) => copyWithout(call, call.body.exclude_episode_indices)],
  ['POST', '/api/datasets/{datasetId}/repair', repairDataset],
  ['POST', '/api/datasets/{datasetId}/episodes/{episodeIndex}/review', reviewEpisode],
  ['POST', '/api/datasets/merge', mergeDatasets],
]

export const datasetOf = ({ world, path }: Call) => findDataset(world, path.datasetId)

function listDatasets({ world, now }: Call) {
  // Only datasets of the active project are listed. The project name and the upload state are
  // looked up at each request and are not part of the dataset's own record.
  return world.datasets.filter(ofProject(world.activeProjectId)).map((dataset) => ({
    ...datasetRecord(dataset),
    project_name: world.projects.find(({ project_id }) => project_id === dataset.project_id)?.name,
    hf_upload: hubUploadOf(world, now, dataset.dataset_id),
  }))
}

function updateDataset(call: Call) {
  const { world, body } = call
  const dataset = datasetOf(call)
  if (body.dataset_name !== undefined) dataset.dataset_name = freeDatasetName(world, dataset.project_id, body, dataset)
  const taskText = optionalText(body, 'task_text')
  if (taskText !== undefined) {
    // One task for all episodes can be set only while none has a text; an empty text counts as
    // none. After that, a task can only be changed through task_rename.
    if (dataset.episodes.some(({ task_text }) => task_text)) {
      throw new BackendError('dataset.edit.not_allowed', 'The episodes have tasks of their own.')
    }
    for (const episode of dataset.episodes) episode.task_text = taskText
  }
  // Runs after task_text, so a rename in the same request can already match the text just set.
  if (body.task_rename) {
    const rename = body.task_rename as Record<string, unknown>
    const [from, to] = [requiredText(rename, 'from_task'), requiredText(rename, 'to_task')]
    // The match is exact, including case and spaces, and every episode with that task is renamed.
    const episodes = dataset.episodes.filter(({ task_text }) => task_text === from)
    if (episodes.length === 0) throw new BackendError('dataset.edit.not_allowed', 'No episode has this task.')
    for (const episode of episodes) episode.task_text = to
  }
  // An empty task_rename such as null counts as not given, so a request holding nothing else is
  // refused.
  if (body.dataset_name === undefined && taskText === undefined && !body.task_rename) {
    throw invalidRequest('Nothing was named that should change.')
  }
  return datasetRecord(dataset)
}

function deleteDataset(call: Call) {
  const { world, now } = call
  const dataset = datasetOf(call)
  // Running work refers to the dataset by its id, so the dataset must stay until that work has
  // ended.
  if (isInUse(world, now, 'datasetId', dataset.dataset_id)) {
    throw new BackendError('dataset.in_use', 'The dataset is in use. End the replay, training or upload first.', {
      status: 409,
    })
  }
  world.datasets = world.datasets.filter((other) => other !== dataset)
}

/**
 * The copy takes project, arm and fps from its source, because the episodes only fit those, but
 * gets its name from the request. The source stays in the list.
 */
function addCopy({ world, now, body }: Call, source: Dataset, made_by: Dataset['made_by'], episodes: Episode[]) {
  const { project_id, robot_type, fps } = source
  const dataset_name = freeDatasetName(world, project_id, body)
  const source_dataset_ids = [source.dataset_id]
  return datasetRecord(
    addDataset(world, now, { project_id, robot_type, fps, dataset_name, made_by, episodes, source_dataset_ids }),
  )
}

/**
 * The indices arrive as raw body data, hence the type unknown; remainingEpisodes turns them into
 * the episodes to keep.
 */
function copyWithout(call: Call, indices: unknown) {
  const source = datasetOf(call)
  return addCopy(call, source, 'copy', remainingEpisodes(source, indices))
}

function repairDataset(call: Call) {
  const source = datasetOf(call)
  // Refused up front, as otherwise a dataset without damage would just be duplicated under a new
  // name.
  if (!repairDiagnosis(source).repairable) {
    throw new BackendError('dataset.edit.not_allowed', 'There is nothing to repair in this dataset.')
  }
  return addCopy(call, source, 'repair', repairedEpisodes(source))
}

function reviewEpisode(call: Call) {
  const dataset = datasetOf(call)
  // Only a literal true sets the mark. Anything else, including a missing member or the text
  // "true", clears it.
  findEpisode(dataset, call.path.episodeIndex).review = call.body.review === true
  return datasetDetail(dataset)
}

function mergeDatasets({ world, now, body }: Call) {
  // Repeated ids count once, so naming the same dataset twice is refused as too few. A body
  // without a list is treated as an empty one and refused the same way.
  const ids = Array.isArray(body.source_dataset_ids) ? [...new Set(body.source_dataset_ids)] : []
  const sources = ids.map((id) => findDataset(world, id))
  const [first, second] = sources
  if (!first || !second) throw new BackendError('dataset.merge.incompatible', 'A merge needs two datasets.')
  refuseUnlike(sources, 'project_id', 'dataset.project_mismatch')
  refuseUnlike(sources, 'robot_type', 'dataset.merge.incompatible')
  refuseUnlike(sources, 'fps', 'dataset.merge.incompatible')
  // The checks above have shown these three values to be the same in all sources, so the first can
  // speak for them.
  const { project_id, robot_type, fps } = first
  // The episodes follow one another in the order in which the request named the datasets.
  const merged = addDataset(world, now, {
    project_id,
    robot_type,
    fps,
    dataset_name: freeDatasetName(world, project_id, body),
    made_by: 'merge',
    episodes: sources.flatMap(({ episodes }) => episodes),
    source_dataset_ids: sources.map(({ dataset_id }) => dataset_id),
  })
  return datasetRecord(merged)
}

function refuseUnlike(
  datasets: World['datasets'],
  member: 'project_id' | 'robot_type' | 'fps',
  error: 'dataset.project_mismatch' | 'dataset.merge.incompatible',
) {
  // A set keeps each value once: fps of 30, 30 and 60 leave two values, and the merge is refused.
  if (new Set(datasets.map((dataset) => dataset[member])).size > 1) {
    throw new BackendError(error, `The datasets differ in "${member}".`)
  }
}
