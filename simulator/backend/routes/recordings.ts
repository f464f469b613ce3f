/*
 * Records episodes with the arms as a task whose phases are planned in full at the start. Starting
 * checks the arms, the dataset name and the numbers, then hands the data to planRecording. Later
 * requests find the task by id, change it in place and answer with its record as of now.
 */
import { readyArms } from '../arms/arms-work'
import { advance, planRecording, recordingRecord, rerecord } from '../arms/recording'
import type { Call, Route } from '../http/operation'
import { positiveNumber, requiredText } from '../http/request-body'
import { datasetNameTaken } from '../library/datasets'
import { BackendError, invalidRequest } from '../world/backend-error'
import { releaseArm, startTask, stopTask, taskStatus, tasksOf } from '../world/tasks'
import { fromIndex } from './resource-index'

export const recordingRoutes: Route[] = [
  ['GET', '/api/recordings', fromIndex(listRecordings)],
  ['POST', '/api/recordings/start', startRecording],
  ['POST', '/api/recordings/{recordingId}/stop', stopRecording],
  ['POST', '/api/recordings/{recordingId}/advance-current-phase', (call) => changePhase(call, advance)],
  ['POST', '/api/recordings/{recordingId}/rerecord-current-episode', (call) => changePhase(call, rerecord)],
  ['POST', '/api/recordings/{recordingId}/confirm-release', confirmRelease],
]

const MOST_EPISODES = 10_000

function listRecordings({ world, now }: Call) {
  return tasksOf(world, 'recording').map((task) => recordingRecord(task, now))
}

function startRecording(call: Call) {
  const { world, body, now } = call
  const { setup, work } = readyArms(call, 'recording', { leader: true, cameras: true })
  const datasetName = requiredText(body, 'dataset_name')
  // The name has to be free in the project the work belongs to, and is checked before any task
  // exists.
  if (datasetNameTaken(world, work.projectId, datasetName)) {
    throw new BackendError('recording.dataset.name_exists', 'Another dataset already has this name.')
  }
  const episodes = positiveNumber(body, 'num_episodes')
  // A second check is needed for fractions and the upper limit: 2.5 and 10001 are refused, 10000
  // is accepted.
  if (!Number.isInteger(episodes) || episodes > MOST_EPISODES) {
    throw invalidRequest(`"num_episodes" must be a whole number up to ${MOST_EPISODES}.`)
  }
  // Durations arrive in seconds and are kept in milliseconds. The rest is lenient where the
  // episode length is not: a missing, unreadable or negative value becomes 0, and "2" becomes
  // 2000.
  const data = {
    ...work,
    datasetName,
    taskText: requiredText(body, 'task_text'),
    episodes,
    episodeMs: positiveNumber(body, 'episode_duration_s') * 1000,
    restMs: Math.max(0, Number(body.rest_duration_s) || 0) * 1000,
    fps: setup.fps,
    robotType: setup.robot_type,
    datasetId: null,
  }
  // The plan and the task get the same now, so the phases begin exactly when the task does.
  return recordingRecord(startTask(world, now, 'recording', planRecording(data, now), data), now)
}

function findRecording({ world, path }: Call) {
  const task = tasksOf(world, 'recording').find(({ id }) => id === path.recordingId)
  if (!task) throw new BackendError('recording.not_found', 'The recording no longer exists.')
  return task
}

function stopRecording(call: Call) {
  const task = findRecording(call)
  stopTask(task, call.now)
  return recordingRecord(task, call.now)
}

/**
 * Shared by advancing and recording again. The status is tested first, so change is never called
 * on a recording that isn't running; a falsy result from it means the present phase doesn't allow
 * the step.
 */
function changePhase(call: Call, change: typeof advance) {
  const task = findRecording(call)
  if (taskStatus(task, call.now) !== 'running' || !change(task, call.now)) {
    throw new BackendError('recording.phase.conflict', 'The recording is in a phase that does not allow this.')
  }
  return recordingRecord(task, call.now)
}

function confirmRelease(call: Call) {
  const task = findRecording(call)
  releaseArm(task, call.now, 'recording.release.conflict')
  return recordingRecord(task, call.now)
}
