/*
 * Keeps the zeroing of the arms before work as a timed task in the world. The start builds the
 * list of phases, and later requests find the task again and work out its phase from the time of
 * the call. A K330 setup passes from preparing to waiting_confirmation and stays there until the
 * confirm request rewrites the phases; other setups get no phases at all. The routes answer with
 * the same record, except that the active one gives null when no session is open.
 */
import { armsToWorkWith, endWork, isK330, isOver, workStatus } from '../arms/arms-work'
import { setupProgress } from '../arms/setup'
import type { Call, Route } from '../http/operation'
import { oneOf } from '../http/request-body'
import { BackendError } from '../world/backend-error'
import { ENDLESS_MS, phaseIndex, startTask, tasksOf } from '../world/tasks'

export const sessionZeroRoutes: Route[] = [
  ['POST', '/api/setup/session-zero/start', startSessionZero],
  ['GET', '/api/setup/session-zero/active', getActiveSessionZero],
  ['GET', '/api/setup/session-zero/{sessionZeroId}', (call) => sessionRecord(findSession(call), call.now)],
  ['POST', '/api/setup/session-zero/{sessionZeroId}/confirm', confirmZero],
  ['POST', '/api/setup/session-zero/{sessionZeroId}/stop', stopSession],
]

const LOOKING_MS = 900
const TAKING_OVER_MS = 800

type Session = ReturnType<typeof findSession>

/** The SO arms know their zero from their calibration; the K330 arms are brought to it by hand before each session. */
function startSessionZero(call: Call) {
  const { world, body, now } = call
  const scope = oneOf(body, 'scope', ['run', 'verify_motion'])
  const { setup, work } = armsToWorkWith(call)
  if (!setupProgress(world, setup).readiness.calibration) {
    throw new BackendError('setup.calibration.required', 'Calibrate the arms first.')
  }
  // The ends are absolute times, so each phase begins where the one before it stops. Started at
  // 10000, preparing ends at 10900 and the wait lasts ENDLESS_MS beyond that.
  const phases = isK330(setup)
    ? [
        { name: 'preparing', endsAt: now + LOOKING_MS },
        { name: 'waiting_confirmation', endsAt: now + LOOKING_MS + ENDLESS_MS },
      ]
    : []
  return sessionRecord(startTask(world, now, 'sessionZero', phases, { ...work, scope }), now)
}

function sessionRecord(task: Session, now: number) {
  const status = workStatus(task, now)
  // Without phases there is nothing at this index. The name is read only in the running case,
  // which needs a phase.
  const phase = task.phases[phaseIndex(task, now)]
  return {
    session_zero_id: task.id,
    scope: task.data.scope,
    status: status === 'running' ? phase!.name : task.phases.length === 0 ? 'skipped' : status,
    stop_pending: status === 'stopping',
    prompt: 'Bring both simulated arms into the mechanical-zero pose and close their grippers.',
    current_device: 'K330',
    error: task.data.failure,
  }
}

function getActiveSessionZero({ world, now }: Call) {
  const session = tasksOf(world, 'sessionZero').find((task) => !isOver(task, now))
  return session ? sessionRecord(session, now) : null
}

function findSession({ world, path }: Call) {
  const session = tasksOf(world, 'sessionZero').find(({ id }) => id === path.sessionZeroId)
  if (!session) throw new BackendError('setup.session_zero.not_found', 'There is no such Session Zero.')
  return session
}

function confirmZero(call: Call) {
  const { now } = call
  const session = findSession(call)
  const index = phaseIndex(session, now)
  const phase = session.phases[index]
  // A confirmation sent during preparing is refused with 409, and so is one for a session that is
  // already stopping.
  if (workStatus(session, now) !== 'running' || phase?.name !== 'waiting_confirmation') {
    throw new BackendError('setup.session_zero.conflict', 'Nothing waits to be confirmed.', { status: 409 })
  }
  // Cuts the wait short at this moment and puts the last phase behind it. Confirmed at 5000, the
  // wait ends at 5000 and running ends at 5800.
  session.phases = [
    ...session.phases.slice(0, index),
    { ...phase, endsAt: now },
    { name: 'running', endsAt: now + TAKING_OVER_MS },
  ]
  return sessionRecord(session, now)
}

function stopSession(call: Call) {
  const session = findSession(call)
  endWork(session, call.now)
  return sessionRecord(session, call.now)
}
