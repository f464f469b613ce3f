/*
 * Plays the motion test that shows whether the bound arms move as they should. Starting one
 * creates a verification task that connects and then runs until it is stopped. Once it is over,
 * the operator's verdict is written both to the task and to the setup of the project the test
 * belongs to. Each answer is built from the task by verificationRecord, and the latest test is
 * also compared with the present ports and calibrations.
 */
import { armPorts, armsToWorkWith, isOver, workStatus } from '../arms/arms-work'
import { activeSetup, setupProgress } from '../arms/setup'
import type { Call, Route } from '../http/operation'
import { positiveNumber } from '../http/request-body'
import { BackendError } from '../world/backend-error'
import { ENDLESS_MS, phaseIndex, releaseArm, startTask, stopTask, tasksOf } from '../world/tasks'
import type { Setup, World } from '../world/world'

/**
 * The fixed paths active and latest stand before {verificationId}, so matching in order doesn't
 * take them for ids.
 */
export const motionVerificationRoutes: Route[] = [
  ['POST', '/api/setup/verify-motion/start', startVerification],
  ['GET', '/api/setup/verify-motion/active', getActiveVerification],
  ['GET', '/api/setup/verify-motion/latest', getLatestVerification],
  ['GET', '/api/setup/verify-motion/{verificationId}', (call) => verificationRecord(findVerification(call), call.now)],
  ['POST', '/api/setup/verify-motion/{verificationId}/stop', (call) => stopVerification(call, findVerification(call))],
  ['POST', '/api/setup/verify-motion/stop-active', stopActiveVerification],
  ['POST', '/api/setup/verify-motion/{verificationId}/confirm', confirmVerification],
  ['POST', '/api/setup/verify-motion/{verificationId}/acknowledge-failure', acknowledgeFailure],
  ['POST', '/api/setup/verify-motion/{verificationId}/confirm-release', confirmRelease],
]

const CONNECTING_MS = 1600

/**
 * Derived from the lookup, so it follows the type of verification tasks without a second
 * definition.
 */
type Verification = ReturnType<typeof findVerification>

function startVerification(call: Call) {
  const { world, body, now } = call
  const { setup, work } = armsToWorkWith(call)
  // Calibration is demanded only when there are ports to drive; work with no ports passes without
  // it.
  if (work.ports.length > 0 && !setupProgress(world, setup).readiness.calibration) {
    throw new BackendError('setup.calibration.required', 'Calibrate the arms first.')
  }
  // Ends are points in time, not durations. With now at 0, preparing ends at 1600 and running at
  // 1600 + ENDLESS_MS, so in practice only a stop ends the test.
  const phases = [
    { name: 'preparing', endsAt: now + CONNECTING_MS },
    { name: 'running', endsAt: now + CONNECTING_MS + ENDLESS_MS },
  ]
  // A missing fps falls back to the setup's, while one that is sent has to pass positiveNumber.
  const fps = body.fps === undefined ? setup.fps : positiveNumber(body, 'fps')
  const data = { ...work, fps, verdict: null }
  return verificationRecord(startTask(world, now, 'verification', phases, data), now)
}

function verificationRecord(task: Verification, now: number) {
  const { verdict, fps, failure } = task.data
  const released = task.releasedAt !== null
  const status = workStatus(task, now)
  // While the task runs, the client sees the phase name, preparing or running; a stopped task
  // shows as released. A normal verdict overrides all of this with confirmed below, whereas an
  // abnormal one only sets failure_acknowledged.
  const shown =
    status === 'running' ? task.phases[phaseIndex(task, now)]!.name : status === 'stopped' ? 'released' : status
  return {
    verification_id: task.id,
    status: verdict === 'normal' ? 'confirmed' : shown,
    phase: verdict === 'normal' ? 'confirmed' : shown,
    released: released && !failure,
    confirmed: verdict === 'normal',
    failure_acknowledged: verdict === 'abnormal',
    fps,
    error: failure,
  }
}

const runningVerification = ({ world, now }: Call) => tasksOf(world, 'verification').find((task) => !isOver(task, now))

function getActiveVerification(call: Call) {
  const task = runningVerification(call)
  return task ? verificationRecord(task, call.now) : {}
}

/** The last test of the project, and whether it still speaks for the arms as they are bound and calibrated now. */
function getLatestVerification({ world, now }: Call) {
  const setup = activeSetup(world)
  const task = tasksOf(world, 'verification').find(({ data }) => data.projectId === world.activeProjectId)
  // Without a setup or an earlier test there is nothing to compare, and the answer is an empty
  // object.
  if (!setup || !task) return {}
  return {
    session: verificationRecord(task, now),
    proof_matches_current_binding: speaksFor(world, task, setup),
    failure_acknowledged: task.data.verdict === 'abnormal',
  }
}

/**
 * A calibration started after the test makes its result out of date, whichever project it was for.
 * Ports are compared as joined text, so order counts: "a,b" doesn't match "b,a", and swapped arms
 * need a new test.
 */
function speaksFor(world: World, { startedAt, data }: Verification, setup: Setup) {
  const calibratedSince = tasksOf(world, 'calibration').some((task) => task.startedAt > startedAt)
  return !calibratedSince && armPorts(world, setup).join() === data.ports.join()
}

function findVerification({ world, path }: Call) {
  const task = tasksOf(world, 'verification').find(({ id }) => id === path.verificationId)
  if (!task) throw new BackendError('setup.motion_verification.not_found', 'There is no such test.')
  return task
}

function stopVerification({ now }: Call, task: Verification) {
  stopTask(task, now)
  return verificationRecord(task, now)
}

/**
 * Finding no running test is a normal answer with performed false, so the client can call this
 * without asking first.
 */
function stopActiveVerification(call: Call) {
  const task = runningVerification(call)
  return task ? { performed: true, session: stopVerification(call, task) } : { performed: false, session: null }
}

function conflict(message: string) {
  return new BackendError('setup.motion_verification.conflict', message, { status: 409 })
}

/**
 * Both verdicts pass through here, so a test can't be judged while it is still going on.
 */
function endedVerification(call: Call) {
  const task = findVerification(call)
  if (!isOver(task, call.now)) throw conflict('The test has not ended yet.')
  return task
}

/** The operator's word is the proof. Cameras that were unplugged are let go on this occasion. */
function confirmVerification(call: Call) {
  const { world, now } = call
  const task = endedVerification(call)
  // Looks up the setup by the test's own project, which need not be the one open now.
  const setup = world.setups.find(({ project_id }) => project_id === task.data.projectId)
  // Checked before anything is written, so a refused confirmation leaves task and setup as they
  // were.
  if (!setup || task.data.failure) throw conflict('This test proves nothing.')
  task.data.verdict = 'normal'
  setup.motion_confirmed = true
  setup.teleop_result = 'normal'
  return { ...verificationRecord(task, now), auto_unbound_camera_roles: unbindMissingCameras(world, setup) }
}

function unbindMissingCameras(world: World, setup: Setup) {
  // A role is missing its camera when it has an id that no connected camera carries; a camera that
  // is known but unplugged counts as missing. A role with a null id was never bound and is passed
  // over.
  const roles = (['front', 'wrist'] as const).filter((role) => {
    const id = setup[`camera_${role}_stable_id`]
    return id !== null && !world.cameras.some(({ stable_id, connected }) => connected && stable_id === id)
  })
  for (const role of roles) {
    // Index and stable id are cleared together, so the binding never keeps one without the other.
    setup[`camera_${role}_index`] = null
    setup[`camera_${role}_stable_id`] = null
  }
  // Answers with the role names the client uses: the wrist slot goes by camera_wrist_role, or
  // "side" if that is unset. The loop above leaves that field alone, so it can still be read here.
  return roles.map((role) => (role === 'front' ? 'front' : (setup.camera_wrist_role ?? 'side')))
}

function acknowledgeFailure(call: Call) {
  const { world, now } = call
  const task = endedVerification(call)
  // Unlike a confirmation, this needs neither a setup nor a test without failure. It also replaces
  // an earlier normal verdict, and the setup loses its confirmation with it.
  task.data.verdict = 'abnormal'
  const setup = world.setups.find(({ project_id }) => project_id === task.data.projectId)
  if (setup) {
    setup.motion_confirmed = false
    setup.teleop_result = 'abnormal'
  }
  return verificationRecord(task, now)
}

function confirmRelease(call: Call) {
  const task = findVerification(call)
  releaseArm(task, call.now, 'setup.motion_verification.conflict')
  return verificationRecord(task, call.now)
}
