/*
 * Simulates the preparation of GR00T as one timed task of 12 seconds. Its state is not stored but
 * read from the task and the clock, so the page sees progress by asking again. The readiness check
 * uses that same record.
 */
import type { Call, Route } from '../http/operation'
import { startTask, taskProgress, taskStatus, tasksOf } from '../world/tasks'

export const gr00tRoutes: Route[] = [
  ['POST', '/api/gr00t/hf-check', checkReadiness],
  ['GET', '/api/gr00t/prepare', preparationRecord],
  ['POST', '/api/gr00t/prepare', prepare],
]

const PREPARATION_MS = 12_000

function preparationRecord({ world, now }: Call) {
  const [task] = tasksOf(world, 'gr00tPreparation')
  if (!task) return { status: 'idle', progress_percent: 0, message: '' }
  const isReady = taskStatus(task, now) === 'completed'
  // The share is turned into whole percent: 0.504 becomes 50.
  const progress_percent = Math.round(100 * taskProgress(task, now))
  return { status: isReady ? 'ready' : 'preparing', progress_percent, message: 'Simulated: nothing is installed.' }
}

function checkReadiness(call: Call) {
  const isPrepared = preparationRecord(call).status === 'ready'
  const { connected } = call.world.hub
  return {
    token_valid: connected,
    has_cosmos_access: connected,
    has_gr00t_runtime: isPrepared,
    has_models_cached: isPrepared,
    message: '',
  }
}

function prepare(call: Call) {
  const { world, now } = call
  // A running preparation is left alone, so asking twice does not start it over. Otherwise the old
  // task is removed first, because preparationRecord reads the first one it finds.
  if (preparationRecord(call).status !== 'preparing') {
    world.tasks = world.tasks.filter(({ kind }) => kind !== 'gr00tPreparation')
    startTask(world, now, 'gr00tPreparation', [{ name: 'preparing', endsAt: now + PREPARATION_MS }], {})
  }
  return preparationRecord(call)
}
