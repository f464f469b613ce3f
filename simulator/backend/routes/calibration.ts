/*
 * Lets the operator calibrate the arms step by step. Starting a job checks the arms, settles mode
 * and arms, and stores the plan as a task in the world. The other job routes find that task and
 * describe it with `calibrationRecord` for the time of the call, so no timer is kept here.
 * Confirming a step or stopping changes the task first and describes it afterwards.
 */
import { armPorts, armsToWorkWith, endWork, isK330, isOver, workStatus } from '../arms/arms-work'
import { refuseWhileArmsAreBusy } from '../arms/bench'
import { calibrationRecord, confirmStage, planCalibration } from '../arms/calibration'
import { activeSetup } from '../arms/setup'
import type { Call, Route } from '../http/operation'
import { oneOf } from '../http/request-body'
import { BackendError } from '../world/backend-error'
import { startTask, tasksOf } from '../world/tasks'
import type { CalibrationData } from '../world/world'

export const calibrationRoutes: Route[] = [
  ['POST', '/api/calibration/start', startCalibration],
  ['GET', '/api/calibration/active', (call) => ({ job: jobRecord(call, activeJob(call)) })],
  ['GET', '/api/calibration/latest', (call) => ({ job: jobRecord(call, latestJob(call)) })],
  ['GET', '/api/calibration/{jobId}', (call) => calibrationRecord(findJob(call), call.now)],
  ['POST', '/api/calibration/{jobId}/next', confirmStep],
  ['POST', '/api/calibration/{jobId}/stop', (call) => stopJob(call, findJob(call))],
  ['POST', '/api/calibration/stop-active', (call) => stopJob(call, activeJob(call) ?? notFound())],
  ['POST', '/api/setup/calibration/invalidate', invalidateCalibration],
]

type Job = ReturnType<typeof findJob>

function startCalibration(call: Call) {
  const { world, body, now } = call
  const { setup, work } = armsToWorkWith(call)
  // An absent mode means that the operator moves the arms by hand. The one mode that can be asked
  // for is "auto_feetech"; `oneOf` deals with other values.
  const automatic = body.mode !== undefined && oneOf(body, 'mode', ['auto_feetech']) === 'auto_feetech'
  if (automatic && isK330(setup)) {
    throw new BackendError('setup.calibration.conflict', 'These arms cannot calibrate themselves.')
  }
  const target = body.target === undefined ? 'both' : oneOf(body, 'target', ['both', 'leader', 'follower'])
  // A single port is taken to be the follower's. With two ports the leader comes first, and a
  // target of "leader" narrows the list to that arm.
  const present = armPorts(world, setup).length === 1 ? (['follower'] as const) : (['leader', 'follower'] as const)
  const arms = present.filter((arm) => target === 'both' || target === arm)
  // The K330 arms always get "mechanical_zero", since the automatic mode was refused for them
  // above.
  const data: CalibrationData = {
    ...work,
    mode: automatic ? 'auto_feetech' : isK330(setup) ? 'mechanical_zero' : 'manual',
    arms,
  }
  return calibrationRecord(startTask(world, now, 'calibration', planCalibration(data, now), data), now)
}

/**
 * Looks at the jobs of all projects, unlike `latestJob`, which keeps to the active one and also
 * finds jobs that are over.
 */
const activeJob = ({ world, now }: Call) => tasksOf(world, 'calibration').find((task) => !isOver(task, now))

const latestJob = ({ world }: Call) =>
  tasksOf(world, 'calibration').find(({ data }) => data.projectId === world.activeProjectId)

const jobRecord = ({ now }: Call, job: Job | undefined) => (job ? calibrationRecord(job, now) : null)

/**
 * The return type `never` allows it after `??`, so the callers are left with a job that surely
 * exists.
 */
function notFound(): never {
  throw new BackendError('setup.calibration.not_found', 'There is no such calibration.')
}

function findJob({ world, path }: Call) {
  return tasksOf(world, 'calibration').find(({ id }) => id === path.jobId) ?? notFound()
}

function confirmStep(call: Call) {
  const job = findJob(call)
  // The order matters: `confirmStage` both tests and confirms, so it must not be reached for a job
  // that is not running.
  if (workStatus(job, call.now) !== 'running' || !confirmStage(job, call.now)) {
    // While a range is being measured, the refusal has its own code, so the page can tell an
    // unfinished range from a step that cannot be confirmed at all.
    const ranging = calibrationRecord(job, call.now).phase.endsWith('_range')
    throw new BackendError(
      ranging ? 'setup.calibration.range_incomplete' : 'setup.calibration.conflict',
      'The calibration does not wait for the operator now.',
      { status: 409 },
    )
  }
  return calibrationRecord(job, call.now)
}

function stopJob({ now }: Call, job: Job) {
  // Ended before it is described, so the answer already shows the stop.
  endWork(job, now)
  return calibrationRecord(job, now)
}

/** The arms count as never measured, and what was tried with them as never tried. */
function invalidateCalibration(call: Call) {
  const job = activeJob(call)
  // One that waits for the operator has not begun to measure.
  if (!job || calibrationRecord(job, call.now).status !== 'awaiting_next') refuseWhileArmsAreBusy(call)
  const setup = activeSetup(call.world)
  if (!setup) throw new BackendError('setup.profile.missing', 'Choose the arms first.', { status: 409 })
  const ports = [setup.robot_port, setup.leader_port]
  // Takes out just the two ports of the active setup; calibrations of other ports stay.
  setup.calibrated_ports = setup.calibrated_ports.filter((path) => !ports.includes(path))
  setup.motion_confirmed = false
  return {}
}
