/*
 * Describes simulated transfers to and from the hub and carries out their results when they end.
 * An upload copies a dataset into `world.hub.repositories`, a download copies one back into
 * `world.datasets`; nothing is kept of a transfer that did not complete. `finishDownload` notes
 * the new dataset in the task, and `downloadRecord` relies on that note to tell success from
 * failure.
 */
import type { Ending } from '../world/tasks'
import { taskProgress, taskStatus, tasksOf } from '../world/tasks'
import type { Task, World } from '../world/world'
import { addDataset, datasetNameTaken, datasetRecord } from './datasets'

const STATUS = {
  running: 'uploading',
  stopping: 'cancelling',
  stopped: 'cancelled',
  damped_hold: 'cancelled',
  completed: 'ready',
} as const

export const repositoryAddress = (repoId: string) => `https://huggingface.co/datasets/${repoId}`

/** Both directions tell how far they are in the same words. */
function progressOf(task: Task<'hubUpload' | 'hubDownload'>, now: number) {
  const percent = Math.round(100 * taskProgress(task, now))
  return { progress_percent: percent, progress_message: `Simulated transfer: ${percent} %`, error: null }
}

export function uploadRecord(task: Task<'hubUpload'>, now: number) {
  const { datasetId, repoId } = task.data
  return {
    job_id: task.id,
    status: STATUS[taskStatus(task, now)],
    dataset_id: datasetId,
    repo_name: repoId.split('/')[1],
    repo_id: repoId,
    repo_url: repositoryAddress(repoId),
    ...progressOf(task, now),
  }
}

/** The latest upload of a dataset. */
export function hubUploadOf(world: World, now: number, datasetId: string) {
  const task = tasksOf(world, 'hubUpload').find(({ data }) => data.datasetId === datasetId)
  return task ? uploadRecord(task, now) : null
}

export function downloadRecord(world: World, task: Task<'hubDownload'>, now: number) {
  const status = STATUS[taskStatus(task, now)]
  const record = { job_id: task.id, repo_id: task.data.repoId, ...progressOf(task, now) }
  // The shared table speaks of uploads, so the running state is reworded; the cancelled ones fit
  // both directions.
  if (status !== 'ready') return { ...record, status: status === 'uploading' ? 'downloading' : status }
  const dataset = world.datasets.find(({ dataset_id }) => dataset_id === task.data.datasetId)
  if (dataset) return { ...record, status, dataset: datasetRecord(dataset) }
  // The task completed but its dataset is not there: `finishDownload` added none, or it has been
  // removed since.
  const error = { name: 'dataset.hf.import_failed', message: 'The dataset could not be stored under this name.' }
  return { ...record, status: 'failed', error }
}

export function finishUpload({ world, task, status }: Ending<'hubUpload'>) {
  const dataset = world.datasets.find(({ dataset_id }) => dataset_id === task.data.datasetId)
  // The dataset may have been deleted while the upload ran.
  if (status !== 'completed' || !dataset) return
  const { robot_type, fps, episodes } = dataset
  // A clone, so that later changes to the dataset do not reach what was uploaded.
  const repository = {
    repo_id: task.data.repoId,
    private: task.data.private,
    dataset: structuredClone({ robot_type, fps, episodes }),
  }
  // Uploading to the same `repo_id` again replaces the earlier content.
  const others = world.hub.repositories.filter(({ repo_id }) => repo_id !== repository.repo_id)
  world.hub.repositories = [...others, repository]
}

export function finishDownload({ world, task, status }: Ending<'hubDownload'>) {
  const { repoId, projectId, datasetName } = task.data
  const repository = world.hub.repositories.find(({ repo_id }) => repo_id === repoId)
  // Another dataset may have taken the name in the meantime.
  if (status !== 'completed' || !repository || datasetNameTaken(world, projectId, datasetName)) return
  // The dataset dates from the planned end of the last phase, not from when that end was noticed.
  const { dataset_id } = addDataset(world, task.phases.at(-1)!.endsAt, {
    ...repository.dataset,
    project_id: projectId,
    dataset_name: datasetName,
    made_by: 'import',
    source_dataset_ids: [],
  })
  // Without this the record would report a completed download as failed.
  task.data.datasetId = dataset_id
}
