/*
 * Simulates a dataset check that takes five seconds. Starting one only stores a task with a single
 * timed phase; later requests derive its state from the clock. Once the time is up, the report is
 * built from the dataset's repair diagnosis at every read and is not stored on the task.
 */
import type { Call, Route } from '../http/operation'
import { repairDiagnosis } from '../library/datasets'
import { BackendError } from '../world/backend-error'
import { startTask, taskProgress, taskStatus, tasksOf } from '../world/tasks'
import type { Task, World } from '../world/world'
import { datasetOf } from './datasets'

export const datasetIntegrityRoutes: Route[] = [
  ['POST', '/api/datasets/{datasetId}/integrity-check', startCheck],
  ['GET', '/api/datasets/{datasetId}/integrity-check', getLatestCheck],
  ['GET', '/api/datasets/integrity-checks/{jobId}', getCheck],
]

const CHECKING_MS = 5000

function startCheck(call: Call) {
  const { world, now } = call
  const { dataset_id: datasetId } = datasetOf(call)
  const phases = [{ name: 'checking', endsAt: now + CHECKING_MS }]
  return checkRecord(world, startTask(world, now, 'integrityCheck', phases, { datasetId }), now)
}

function getLatestCheck(call: Call) {
  const { dataset_id } = datasetOf(call)
  // The first match counts as the latest, so this relies on tasksOf listing newer checks first. A
  // dataset that was never checked gives null, not an error.
  const latest = tasksOf(call.world, 'integrityCheck').find(({ data }) => data.datasetId === dataset_id)
  return latest ? checkRecord(call.world, latest, call.now) : null
}

/**
 * Looks the check up by its own id without resolving the dataset, so a check can still be read, as
 * failed, after its dataset was deleted.
 */
function getCheck({ world, path, now }: Call) {
  const task = tasksOf(world, 'integrityCheck').find(({ id }) => id === path.jobId)
  if (!task) throw new BackendError('dataset.integrity.not_found', 'The check no longer exists.', { status: 404 })
  return checkRecord(world, task, now)
}

function checkRecord(world: World, task: Task<'integrityCheck'>, now: number) {
  const record = { job_id: task.id, dataset_id: task.data.datasetId, error: null }
  // The running state is answered before the dataset is looked at, so a deletion in the meantime
  // shows up only when the five seconds are over.
  if (taskStatus(task, now) === 'running') {
    const percent = Math.round(100 * taskProgress(task, now))
    return { ...record, status: 'running', progress_message: `Reading episodes: ${percent} %`, report: null }
  }
  const report = reportOf(world, task.data.datasetId)
  if (report) return { ...record, status: 'ready', progress_message: '', report }
  return { ...record, status: 'failed', progress_message: '', error: { message: 'The dataset was deleted.' } }
}

function reportOf(world: World, datasetId: string) {
  const dataset = world.datasets.find(({ dataset_id }) => dataset_id === datasetId)
  if (!dataset) return null
  const { bad_episodes, frame_mismatches, signals } = repairDiagnosis(dataset)
  const troubles = Object.entries(signals)
  // Only short episodes count as failures; mismatched pictures and logged troubles are warnings at
  // most. Episode indices start at 0, but the messages count from 1.
  const sections = [
    section(
      'episodes',
      'Complete episodes',
      bad_episodes.map(({ episode_index, frame_count }) => ({
        severity: 'fail',
        message: `Episode ${episode_index + 1} has only ${frame_count} frames`,
      })),
      `${dataset.episodes.length} episodes were read`,
    ),
    section(
      'videos',
      'Films and states go together',
      frame_mismatches.map(({ episode_index, length, target_length }) => ({
        severity: 'warn',
        message: `Episode ${episode_index + 1} has ${length} states and ${target_length} pictures`,
      })),
      'Every state has its picture',
    ),
    section(
      'recording',
      'Log of the recording',
      troubles.map(([name, count]) => ({ severity: 'warn', message: `${name}: ${count}` })),
      'No trouble was logged',
    ),
  ]
  const count = (status: string) => sections.filter((each) => each.status === status).length
  const overall = { pass: count('pass'), warn: count('warn'), fail: count('fail'), skipped: 0 }
  // The worst section decides the whole. One failed, one warned and one passed section give the
  // counts 1, 1 and 1 and the overall status "fail".
  return { overall_status: overall.fail ? 'fail' : overall.warn ? 'warn' : 'pass', overall, sections }
}

/**
 * One failing problem makes the section fail, and any other problem makes it warn. Without
 * problems the section passes and carries allIsWell as a single info entry, so its issues are
 * never empty.
 */
function section(id: string, title: string, problems: { severity: string; message: string }[], allIsWell: string) {
  const status = problems.some(({ severity }) => severity === 'fail') ? 'fail' : problems.length > 0 ? 'warn' : 'pass'
  return { id, title, status, issues: problems.length > 0 ? problems : [{ severity: 'info', message: allIsWell }] }
}
