/*
 * Turns arms work that was still going on at lastAliveAt into failed work: each such task gets a
 * failure named after its kind and is then ended as of that moment, not as of the present.
 */
import { BackendError } from '../world/backend-error'
import type { ErrorName } from '../world/error-codes'
import { hasEnded } from '../world/tasks'
import type { TaskKind, World } from '../world/world'
import { endWork, isArmsWork } from './arms-work'
import { INTERRUPTED_RUN } from './run'

const NAMES: { [Kind in TaskKind]?: ErrorName } = {
  run: INTERRUPTED_RUN,
  calibration: 'setup.calibration.failed',
  sessionZero: 'setup.session_zero.failed',
  verification: 'setup.teleop.failed',
  gravity: 'setup.gravity_compensation.unavailable',
}

/** Nothing moves an arm while no backend runs: what an earlier one was doing ended with it. */
export function interruptArmsWork(world: World, lastAliveAt: number) {
  for (const task of world.tasks) {
    if (!isArmsWork(task) || hasEnded(task, lastAliveAt)) continue
    // A kind without an entry in NAMES, such as a recording, gets the recording's own error.
    const name = NAMES[task.kind] ?? 'recording.session.interrupted'
    const { errorName, code, message } = new BackendError(name, 'The backend ended in the middle of this work.')
    task.data.failure = { name: errorName, code, user_message: message }
    endWork(task, lastAliveAt)
  }
}
