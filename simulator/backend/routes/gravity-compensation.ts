/*
 * Runs gravity compensation as a task that occupies the arms until it is stopped. A session begins
 * with a short starting phase, goes over to the active one by the clock, and ends through endWork,
 * be it by a stop or by a silent motor. The probe asks the motors without a session and writes its
 * result to the world's log, which can be downloaded. Both use silentServos and report the same
 * error.
 */
import { armsToWorkWith, endWork, isOver, workStatus } from '../arms/arms-work'
import { answeringServos, servosOf } from '../arms/bench'
import { activeSetup } from '../arms/setup'
import { answerText } from '../http/answers'
import type { Call, Route } from '../http/operation'
import { BackendError } from '../world/backend-error'
import { ENDLESS_MS, phaseIndex, startTask, tasksOf } from '../world/tasks'
import type { Setup } from '../world/world'

export const gravityCompensationRoutes: Route[] = [
  ['GET', '/api/setup/gravity-compensation/probe', probeFollower],
  ['GET', '/api/setup/gravity-compensation/diagnostics/logs', downloadLog],
  ['GET', '/api/setup/gravity-compensation/active', getActiveSession],
  ['POST', '/api/setup/gravity-compensation/start', startSession],
  ['GET', '/api/setup/gravity-compensation/{sessionId}', (call) => sessionRecord(findSession(call), call.now)],
  ['POST', '/api/setup/gravity-compensation/{sessionId}/stop', (call) => stopSession(call, findSession(call))],
  [
    'POST',
    '/api/setup/gravity-compensation/stop-active',
    (call) => stopSession(call, activeSession(call) ?? notFound()),
  ],
]

const STARTING_MS = 900
/** Lines; each look at the motors writes one. */
const LONGEST_LOG = 1000

/**
 * Taken from findSession, so the type follows the task data of the "gravity" kind without being
 * written out again.
 */
type Session = ReturnType<typeof findSession>

/** Only the K330 with DM motors can carry its own weight. */
function capableSetup({ world }: Call): Setup {
  const setup = activeSetup(world)
  // A missing setup fails this comparison too and gets the same error as an unsuitable arm.
  if (setup?.robot_type === 'halvek_k330_dm_follower') return setup
  throw new BackendError('setup.gravity_compensation.unavailable', 'This arm has no gravity compensation.')
}

/**
 * Silent motors are a finding, not a failed request: the answer is an ordinary one with ok set to
 * false, and the log gets its line in both cases.
 */
function probeFollower(call: Call) {
  const { robot_port } = capableSetup(call)
  const silent = silentServos(call, robot_port)
  const answer =
    silent.length === 0
      ? { ok: true, error: null }
      : { ok: false, error: { code: 2302, name: 'device.dm.communication_failed', user_message: silentText(silent) } }
  const line = `${new Date(call.now).toISOString()} ${answer.ok ? 'all motors answer' : silentText(silent)}`
  // The newest lines are kept: at 1000 lines, the next one pushes out the oldest.
  call.world.gravityLog = [...call.world.gravityLog, line].slice(-LONGEST_LOG)
  return answer
}

/**
 * Keeps the order of servosOf: with 1, 2 and 3 expected and 1 and 3 answering, the result is [2].
 */
function silentServos({ world }: Call, port: string) {
  const answering = answeringServos(world, port)
  return servosOf(port).filter((id) => !answering.includes(id))
}

const silentText = (servos: number[]) => `No answer from motor ${servos.join(', ')}`

function downloadLog({ world }: Call) {
  if (world.gravityLog.length === 0) {
    throw new BackendError('setup.gravity_compensation.log_not_found', 'Nothing has been diagnosed yet.')
  }
  return answerText('simulated-gravity-compensation.log', `${world.gravityLog.join('\n')}\n`)
}

function startSession(call: Call) {
  const { world, now } = call
  const { robot_port } = capableSetup(call)
  const { work } = armsToWorkWith(call)
  // The ends are points in time, not lengths, so the second phase has to count the 900 ms of the
  // first as well.
  const phases = [
    { name: 'starting', endsAt: now + STARTING_MS },
    { name: 'active', endsAt: now + STARTING_MS + ENDLESS_MS },
  ]
  // The task is started before the motors are looked at. A failed start thus still has a session
  // id, under which its error can be read later.
  const task = startTask(world, now, 'gravity', phases, work)
  const silent = silentServos(call, robot_port)
  if (silent.length > 0) {
    task.data.failure = { code: 2302, name: 'device.dm.communication_failed', user_message: silentText(silent) }
    endWork(task, now)
  }
  return sessionRecord(task, now)
}

function sessionRecord(task: Session, now: number) {
  const status = workStatus(task, now)
  // While the work runs, the name of its phase stands in as the status, so the page reads
  // "starting" and then "active". Once it is over, the status of the work itself is given.
  return {
    session_id: task.id,
    status: status === 'running' ? task.phases[phaseIndex(task, now)]!.name : status,
    error: task.data.failure,
  }
}

const activeSession = ({ world, now }: Call) => tasksOf(world, 'gravity').find((task) => !isOver(task, now))

/**
 * No running session is a normal answer here, namely null; the route that stops the active session
 * answers the same case with an error.
 */
function getActiveSession(call: Call) {
  const session = activeSession(call)
  return session ? sessionRecord(session, call.now) : null
}

/**
 * The return type never lets this stand after ??, leaving the left side as a session that surely
 * exists.
 */
function notFound(): never {
  throw new BackendError('setup.gravity_compensation.not_found', 'There is no such session.')
}

function findSession({ world, path }: Call) {
  return tasksOf(world, 'gravity').find(({ id }) => id === path.sessionId) ?? notFound()
}

function stopSession({ now }: Call, session: Session) {
  endWork(session, now)
  return sessionRecord(session, now)
}
