/*
 * Serves the library of recorded arm motions and the jobs that record or play them. An action
 * holds the motion itself, while a job is a task that refers to it by actionId and moves through
 * planned phases. Starting a job checks the arms through readyArms, then creates the task; later
 * requests find it by id and kind, or as the one active task. Handlers that need a settled motion
 * go through findIdleAction, which refuses an action the arm is working with.
 */
import { randomUUID } from 'node:crypto'
import {
  type ActionTask,
  actionJobRecord,
  actionTasks,
  activeActionTask,
  liveMotion,
  planPlayback,
  planRecording,
  runtimeRecord,
  stopActionTask,
} from '../arms/action-job'
import { isOver, readyArms } from '../arms/arms-work'
import { armFamily } from '../arms/setup'
import { answerArchive } from '../http/answers'
import type { Call, Route } from '../http/operation'
import { oneOf, positiveNumber, requiredText } from '../http/request-body'
import { zip } from '../library/zip'
import { BackendError } from '../world/backend-error'
import { numberedName } from '../world/numbered-name'
import { ENDLESS_MS, releaseArm, startTask } from '../world/tasks'
import type { Action, Setup, World } from '../world/world'
import { readDescription } from './archive-description'
import { fromIndex } from './resource-index'

export const actionRoutes: Route[] = [
  ['GET', '/api/actions', fromIndex(({ world }) => world.actions.map(actionRecord))],
  ['PATCH', '/api/actions/{actionId}', renameAction],
  ['DELETE', '/api/actions/{actionId}', deleteAction],
  ['GET', '/api/actions/{actionId}/trajectory', getTrajectory],
  ['GET', '/api/actions/{actionId}/export', exportAction],
  ['POST', '/api/actions/import', importAction, 'upload'],
  ['GET', '/api/actions/runtime', ({ world, now }) => runtimeRecord(world, now)],
  ['POST', '/api/actions/runtime/confirm-release', confirmRelease],
  ['POST', '/api/actions/stop-active', (call) => stopActive(call)],
  ['POST', '/api/actions/recordings/start', startRecording],
  ['GET', '/api/actions/recordings/{jobId}', (call) => actionJobRecord(findJob(call, 'actionRecording'), call.now)],
  ['POST', '/api/actions/recordings/{jobId}/stop', (call) => stopJob(call, 'actionRecording')],
  ['POST', '/api/actions/recordings/stop-active', (call) => stopActive(call, 'actionRecording')],
  ['POST', '/api/actions/{actionId}/playback/start', startPlayback],
  ['GET', '/api/actions/playbacks/{jobId}', (call) => actionJobRecord(findJob(call, 'actionPlayback'), call.now)],
  ['POST', '/api/actions/playbacks/{jobId}/stop', (call) => stopJob(call, 'actionPlayback')],
  ['POST', '/api/actions/playbacks/stop-active', (call) => stopActive(call, 'actionPlayback')],
]

/**
 * In seconds, so two hours at most.
 */
const LONGEST_PLAYBACK_S = 7200

/**
 * Leaves the samples out of lists and replies, and sends their number and the last timestamp
 * instead. An action without samples has a duration of 0.
 */
function actionRecord({ timestamps_s, series, ...record }: Action) {
  return { ...record, frame_count: timestamps_s.length, duration_s: timestamps_s.at(-1) ?? 0 }
}

function findAction({ world, path }: Call) {
  const action = world.actions.find(({ action_id }) => action_id === path.actionId)
  if (!action) throw new BackendError('action.not_found', 'The action no longer exists.', { status: 404 })
  return action
}

/** For what needs the whole motion, and for what would take it away from under the arm. */
function findIdleAction(call: Call) {
  const action = findAction(call)
  // With no active task the left side is undefined and equals no id, so the action counts as idle.
  if (activeActionTask(call.world, call.now)?.data.actionId === action.action_id) {
    throw new BackendError('recording.bridge.busy', 'The arm is at work with this action.')
  }
  return action
}

function renameAction(call: Call) {
  const action = findAction(call)
  // Passing the action itself lets it keep its own name, or change only the case of it.
  action.name = untakenName(call, action)
  return actionRecord(action)
}

function deleteAction(call: Call) {
  const action = findIdleAction(call)
  call.world.actions = call.world.actions.filter((other) => other !== action)
}

function getTrajectory(call: Call) {
  const action = findAction(call)
  // The live view applies only if the active task works with this very action; otherwise the
  // stored motion is sent.
  const task = call.query.get('live') === 'true' ? activeActionTask(call.world, call.now) : undefined
  const { timestamps_s, series } =
    task?.data.actionId === action.action_id ? liveMotion(task, action, call.now) : action
  return { action_id: action.action_id, frame_count: timestamps_s.length, timestamps_s, series }
}

function exportAction(call: Call) {
  const { name, recorded_robot_type, timestamps_s, series } = findIdleAction(call)
  // importAction reads these same fields under the same file name and kind, so both have to change
  // together.
  const description = JSON.stringify({ kind: 'action', name, recorded_robot_type, timestamps_s, series })
  return answerArchive(`${name}.zip`, zip({ 'action.json': description }))
}

function importAction({ world, archives, uploadId, now }: Call) {
  const { name, recorded_robot_type, timestamps_s, series } = readDescription(
    archives.pathOf(uploadId),
    'action.json',
    'action',
  )
  // The archive comes from outside, so its shape is checked before anything is stored. The robot
  // type is not required and becomes an empty text when absent.
  if (typeof name !== 'string' || !isNumbers(timestamps_s) || !isSeries(series, timestamps_s.length)) {
    throw new BackendError('action.archive.invalid', 'The archive holds no complete motion.', { status: 422 })
  }
  // An import gets a new id, date and the active project. From each joint only name and values are
  // taken over, so other keys in the archive are dropped.
  const action: Action = {
    action_id: `action_${randomUUID()}`,
    project_id: world.activeProjectId,
    name: freeName(world, name),
    recorded_robot_type: String(recorded_robot_type ?? ''),
    created_at: new Date(now).toISOString(),
    timestamps_s,
    series: series.map((joint) => ({ name: joint.name, values: joint.values })),
  }
  world.actions.unshift(action)
  return actionRecord(action)
}

function isNumbers(value: unknown): value is number[] {
  // Number.isFinite converts nothing, so texts, null and NaN are refused. An empty list is refused
  // too, which gives every imported action at least one sample.
  return Array.isArray(value) && value.length > 0 && value.every(Number.isFinite)
}

/**
 * Each joint needs one value for each timestamp, since the two lists are matched by position.
 */
function isSeries(value: unknown, samples: number): value is Action['series'] {
  return (
    Array.isArray(value) &&
    value.every(
      (joint) => typeof joint?.name === 'string' && isNumbers(joint.values) && joint.values.length === samples,
    )
  )
}

function startRecording(call: Call) {
  const { world, now } = call
  const { setup, work } = readyArms(call, 'actionRecording')
  // Checked before the action is added, so a refused name leaves no empty entry in the library.
  const name = untakenName(call)
  // The action exists from the start of the recording, still without samples, so that the job can
  // refer to it.
  const action: Action = {
    action_id: `action_${randomUUID()}`,
    project_id: setup.project_id,
    name,
    recorded_robot_type: setup.robot_type,
    created_at: new Date(now).toISOString(),
    timestamps_s: [],
    series: [],
  }
  world.actions.unshift(action)
  const data = { ...work, ...jobData(action, setup) }
  return actionJobRecord(startTask(world, now, 'actionRecording', planRecording(now), data), now)
}

function startPlayback(call: Call) {
  const { world, now, body } = call
  const action = findAction(call)
  const { setup, work } = readyArms(call, 'actionPlayback')
  // Compares families, not exact types, so a motion can be played on another model of the same
  // family.
  if (armFamily(action.recorded_robot_type) !== armFamily(setup.robot_type)) {
    throw new BackendError('action.robot.mismatch', 'The action was recorded with another kind of arm.', {
      status: 409,
    })
  }
  const mode = oneOf(body, 'mode', ['once', 'continuous', 'timed'])
  // Only the timed mode has a limit: 90 s become 90000 ms, and 9000 s are cut to 7200000 ms.
  const limitMs =
    mode === 'timed' ? Math.min(LONGEST_PLAYBACK_S, positiveNumber(body, 'duration_limit_s')) * 1000 : null
  // One pass through the motion, 2500 ms if the last timestamp is 2.5. The minimum of 100 ms keeps
  // a motion with a single sample at 0 from having a round of no length.
  const roundMs = Math.max(100, (action.timestamps_s.at(-1) ?? 0) * 1000)
  // A timed playback lasts for its limit, a single one for one round, and a continuous one until
  // it is stopped.
  const phases = planPlayback(limitMs ?? (mode === 'once' ? roundMs : ENDLESS_MS), now)
  const data = { ...work, ...jobData(action, setup), mode, limitMs, roundMs }
  return actionJobRecord(startTask(world, now, 'actionPlayback', phases, data), now)
}

/**
 * Copied into the task at its start, so a later rename of the action does not change the name in a
 * job's data.
 */
const jobData = ({ action_id, name }: Action, { robot_type }: Setup) => ({
  actionId: action_id,
  name,
  homesAfterStop: !robot_type.includes('k330_rs'),
})

function findJob<Kind extends ActionTask['kind']>({ world, path }: Call, kind: Kind) {
  // The kind must match as well, so the id of a playback is not found through the routes for
  // recordings.
  const task = actionTasks(world).find((candidate) => candidate.kind === kind && candidate.id === path.jobId)
  if (!task) throw jobNotFound(kind)
  return task
}

function jobNotFound(kind: ActionTask['kind']) {
  return kind === 'actionRecording'
    ? new BackendError('recording.action.recording_not_found', 'The recording no longer exists.')
    : new BackendError('recording.action.playback_not_found', 'The playback no longer exists.')
}

function stopJob(call: Call, kind: ActionTask['kind']) {
  const task = findJob(call, kind)
  // A job that is over can still be read through findJob, but stopping it is answered as if it
  // were gone.
  if (isOver(task, call.now)) throw jobNotFound(kind)
  stopActionTask(task, call.now)
  return actionJobRecord(task, call.now)
}

function stopActive({ world, now }: Call, kind?: ActionTask['kind']) {
  const task = activeActionTask(world, now)
  // Nothing to stop is no error here, unlike in stopJob; a job of the other kind is left running.
  if (!task || (kind && task.kind !== kind)) return null
  stopActionTask(task, now)
  return actionJobRecord(task, now)
}

function confirmRelease({ world, now }: Call) {
  const task = activeActionTask(world, now)
  releaseArm(task, now, 'action.release.conflict')
  // Read after the release, so the runtime record already reflects it.
  return { ...runtimeRecord(world, now), released: true }
}

/** The name that was sent, unless another action has it. */
function untakenName({ world, body }: Call, renamed?: Action) {
  const name = requiredText(body, 'name')
  // Compares without regard to case, across the actions of all projects. Without a renamed action,
  // none is exempt.
  const isTaken = world.actions.some(
    (action) => action !== renamed && action.name.trim().toLowerCase() === name.toLowerCase(),
  )
  if (isTaken) throw new BackendError('recording.action.name_exists', 'Another action already has this name.')
  return name
}

/** An archive that is imported twice gives two actions that can be told apart. */
function freeName(world: World, name: string) {
  // Gives numberedName the test for a taken name, where untakenName would refuse the request.
  return numberedName(name, (candidate) => world.actions.some((action) => action.name === candidate))
}
