import { BackendError, invalidRequest } from '../backend-error'
import type { Call, Route } from '../operation'
import { optionalText, positiveNumber, requiredText } from '../request-body'
import { runRecord } from '../run'
import { activeSetup, setupRecord } from '../setup'
import { armsTask, ENDLESS_MS, startTask, stopTask, taskStatus, tasksOf } from '../tasks'
import { fromIndex } from './resource-index'

export const runRoutes: Route[] = [
  ['GET', '/api/runs', fromIndex(({ world, now }) => tasksOf(world, 'run').map((task) => runRecord(task, now)))],
  ['POST', '/api/runs', startRun],
  ['POST', '/api/runs/{runId}/stop', stopRun],
  ['POST', '/api/runs/{runId}/confirm-release', confirmRelease],
  ['PATCH', '/api/runs/{runId}/task', updateTask],
]

const LOADING_MS = 2500

function startRun({ world, body, now }: Call) {
  if (body.run_backend !== 'local_inference') {
    throw new BackendError('system.request.not_simulated', 'Cloud runs are not simulated yet.', { status: 501 })
  }
  const model = world.models.find(({ model_id }) => model_id === body.model_id)
  if (!model) throw new BackendError('run.source.not_ready', 'The model no longer exists.')
  const setup = activeSetup(world)
  if (!setup || !setupRecord(world, setup).completed) {
    throw new BackendError('run.hardware.follower_not_ready', 'Finish the device setup first.')
  }
  if (armsTask(world, now)) throw new BackendError('run.already_active', 'Another task is using the arm.')

  const limitMs = body.time_limit_seconds ? positiveNumber(body, 'time_limit_seconds') * 1000 : ENDLESS_MS
  const phases = [
    { name: 'starting', endsAt: now + LOADING_MS },
    { name: 'running', endsAt: now + LOADING_MS + limitMs },
  ]
  const taskText = optionalText(body, 'task_text') ?? model.task_text
  const data = { projectId: setup.project_id, modelId: model.model_id, policyType: model.policy_type, taskText }
  return runRecord(startTask(world, now, 'run', phases, data), now)
}

function findRun({ world, path }: Call) {
  const task = tasksOf(world, 'run').find(({ id }) => id === path.runId)
  if (!task) throw new BackendError('session.not_active', 'The run no longer exists.')
  return task
}

function stopRun(call: Call) {
  const task = findRun(call)
  stopTask(task, call.now)
  return runRecord(task, call.now)
}

function confirmRelease(call: Call) {
  const task = findRun(call)
  if (taskStatus(task, call.now) !== 'damped_hold') {
    throw new BackendError('run.release.conflict', 'The arm is not being held.', { status: 409 })
  }
  task.releasedAt = call.now
  return runRecord(task, call.now)
}

function updateTask(call: Call) {
  const task = findRun(call)
  if (taskStatus(task, call.now) !== 'running') throw invalidRequest('The run has ended.')
  task.data.taskText = requiredText(call.body, 'task_text')
  return runRecord(task, call.now)
}
