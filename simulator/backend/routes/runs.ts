/*
 * Runs a model on the arms, either on this computer or on a rented cloud GPU. A run is one task
 * from start to release: it can be stopped, taken up again or given a new task text while it keeps
 * its id. Cloud runs can also be read as deployments, under an id derived from the same task and
 * only when signed in.
 */
import { readyArms } from '../arms/arms-work'
import {
  canReconnect,
  deploymentId,
  deploymentRecord,
  hourlyPrice,
  planRun,
  resumeRun,
  returnMachine,
  runLog,
  runRecord,
} from '../arms/run'
import { armFamily } from '../arms/setup'
import { answerText } from '../http/answers'
import type { Call, Route } from '../http/operation'
import { oneOf, optionalText, positiveNumber, requiredText } from '../http/request-body'
import { trainingsOf } from '../library/training'
import { BackendError, invalidRequest } from '../world/backend-error'
import { ENDLESS_MS, hasEnded, releaseArm, startTask, stopTask, taskStatus, tasksOf } from '../world/tasks'
import { signedIn } from './cloud'
import { fromIndex } from './resource-index'

export const runRoutes: Route[] = [
  ['GET', '/api/runs', fromIndex(({ world, now }) => tasksOf(world, 'run').map((task) => runRecord(task, now)))],
  ['GET', '/api/runs/local-device-options', () => ({ devices: ['cpu'] })],
  ['POST', '/api/runs', startRun],
  ['POST', '/api/runs/{runId}/stop', stopRun],
  ['POST', '/api/runs/{runId}/confirm-release', confirmRelease],
  ['POST', '/api/runs/{runId}/reconnect', reconnectRun],
  ['PATCH', '/api/runs/{runId}/task', updateTask],
  ['GET', '/api/runs/{runId}/logs', downloadLog],
  ['GET', '/api/inference/{deploymentId}', signedIn((call) => deploymentRecord(findDeployment(call), call.now))],
  ['GET', '/api/inference/{deploymentId}/logs', signedIn((call) => ({ text: runLog(findDeployment(call), call.now) }))],
]

function startRun(call: Call) {
  const { world, body, now } = call
  // The id comes from the body, so a missing model is reported as a run that can't start, not as
  // the 404 of findModel.
  const model = world.models.find(({ model_id }) => model_id === body.model_id)
  if (!model) throw new BackendError('run.source.not_ready', 'The model no longer exists.')
  const { setup, work } = readyArms(call, 'run', { cameras: true })
  // The arm families are compared only if the model names a robot type; an imported model may have
  // none.
  if (model.robot_type && armFamily(model.robot_type) !== armFamily(setup.robot_type)) {
    throw new BackendError('run.policy.dof_mismatch', 'The model was trained with another kind of arm.')
  }
  const isLocal = oneOf(body, 'run_backend', ['local_inference', 'cloud_inference']) === 'local_inference'
  // A local training blocks only local runs, since a cloud run doesn't compute here.
  if (isLocal && trainingsOf(world, 'local').some((task) => !hasEnded(task, now))) {
    throw new BackendError('run.blocked_by_active_training', 'A training is using this computer.')
  }
  // Only an evaluation has counted and timed attempts: a run_count of 5 with time_limit_seconds of
  // 30 gives five attempts of 30000 ms. Any other run is a single attempt without a practical end,
  // and those two fields are ignored.
  const isRecorded = body.run_purpose === 'evaluate_collect'
  const attempts = isRecorded ? positiveNumber(body, 'run_count') : 1
  if (!Number.isInteger(attempts)) throw invalidRequest('"run_count" must be a whole number.')
  const attemptMs = isRecorded ? positiveNumber(body, 'time_limit_seconds') * 1000 : ENDLESS_MS
  // Asked for last, and only for cloud runs, so local runs need no sign-in. A refusal here throws
  // before the task is created.
  const gpu = isLocal ? '' : rentGpu(call)
  const taskText = optionalText(body, 'task_text') ?? model.task_text
  const task = startTask(world, now, 'run', planRun(now, gpu, attempts, attemptMs), {
    ...work,
    modelId: model.model_id,
    policyType: model.policy_type,
    robotType: setup.robot_type,
    taskText,
    gpu,
    usedCredits: null,
    robotClientMode: optionalText(body, 'robot_client_mode') ?? 'lerobot_native',
    recorded: isRecorded ? { datasetName: `${model.display_name} evaluation`, fps: setup.fps } : null,
  })
  return runRecord(task, now)
}

/** A machine of the cloud, for an account that can pay an hour of it. */
const rentGpu = signedIn(({ world, body }) => {
  // The client may send the GPU with a prefix: "cloud:x" becomes "x", and a plain "x" stays as it
  // is.
  const gpu = requiredText(body, 'hardware_id').replace(/^cloud:/, '')
  const price = hourlyPrice(gpu)
  if (price === null) throw new BackendError('run.cloud.deployment_failed', 'The cloud has no such GPU.')
  // A balance equal to the price is enough: at a price of 2, credits of 2 pass and 1.9 are
  // refused. Nothing is deducted at this point.
  if (world.account.credits_remaining < price) {
    throw new BackendError('account.credits.insufficient', 'The balance does not cover an hour of this GPU.')
  }
  return gpu
}) as (call: Call) => string

function findRun({ world, path }: Call) {
  const task = tasksOf(world, 'run').find(({ id }) => id === path.runId)
  if (!task) throw new BackendError('session.not_active', 'The run no longer exists.')
  return task
}

/**
 * Deployment ids aren't stored but worked out from each run for the comparison. A local run is
 * refused even if its id matches, as it has no machine in the cloud.
 */
function findDeployment({ world, path }: Call) {
  const task = tasksOf(world, 'run').find((candidate) => deploymentId(candidate) === path.deploymentId)
  if (!task?.data.gpu) throw new BackendError('run.cloud.response_invalid', 'The cloud knows no such deployment.')
  return task
}

function stopRun(call: Call) {
  const task = findRun(call)
  // Called before stopTask, so it sees the task as it was before the stop changes it.
  returnMachine(call.world, task, call.now)
  stopTask(task, call.now)
  return runRecord(task, call.now)
}

function confirmRelease(call: Call) {
  const task = findRun(call)
  releaseArm(task, call.now, 'run.release.conflict')
  return runRecord(task, call.now)
}

function reconnectRun(call: Call) {
  const task = findRun(call)
  if (!canReconnect(task)) {
    throw new BackendError('run.reconnect.unavailable', 'This run cannot be taken up again.', { status: 409 })
  }
  // Called for its checks alone; the result isn't needed because the task keeps the data it
  // started with.
  readyArms(call, 'run', { cameras: true })
  resumeRun(task, call.now)
  return runRecord(task, call.now)
}

function updateTask(call: Call) {
  const task = findRun(call)
  // Any status but running is refused, so a run that is still stopping can't get a new text
  // either.
  if (taskStatus(task, call.now) !== 'running') throw invalidRequest('The run has ended.')
  task.data.taskText = requiredText(call.body, 'task_text')
  return runRecord(task, call.now)
}

/**
 * The log is made at the moment of the request, so a run still going on gives a longer or
 * different one later.
 */
function downloadLog(call: Call) {
  const task = findRun(call)
  return answerText(`${task.id}.log`, `${runLog(task, call.now)}\n`)
}
