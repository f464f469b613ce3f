/*
 * Lays out a calibration as phases with end times and derives its state from them and the present
 * time, so no timer has to move it along. The plan made at the start runs by itself up to a stage
 * that waits for the operator; confirming that stage replans the rest from that moment. The record
 * for the API is computed anew on each request, and a completed calibration is finally written
 * into its setup.
 */
import type { Ending } from '../world/tasks'
import { changedAt, ENDLESS_MS, phaseIndex } from '../world/tasks'
import type { CalibrationData, Phase, Task } from '../world/world'
import { workStatus } from './arms-work'
import { JOINTS } from './motion'

const JOINT_SCAN_MS = 1400
/** How fast the virtual operator's hand moves a joint of an arm, one after the other. */
const JOINT_HAND_MS = 1600
/**
 * Read by index along with JOINTS, so both need the same length and order.
 */
const RECOMMENDED_TICKS = [2400, 2000, 2200, 2000, 3400, 1200]

/** The stages of one arm. One without a length waits for the operator. */
const STAGES: Record<CalibrationData['mode'], { name: string; ms?: number }[]> = {
  auto_feetech: [
    { name: 'auto_starting', ms: 900 },
    { name: 'auto_calibrating', ms: JOINTS.length * JOINT_SCAN_MS },
    { name: 'auto_importing', ms: 700 },
  ],
  manual: [{ name: 'center' }, { name: 'range', ms: JOINTS.length * JOINT_HAND_MS }, { name: 'finalizing', ms: 900 }],
  mechanical_zero: [{ name: 'zero' }, { name: 'finalizing', ms: 1200 }],
}

/**
 * The arm's name must stay in front and the stage's at the end: the record takes the device from
 * the part before the first underscore, and other checks match the ending.
 */
const stagesOf = ({ mode, arms }: CalibrationData) =>
  arms.flatMap((arm) => STAGES[mode].map(({ name, ms }) => ({ name: `${arm}_${name}`, ms })))

export const planCalibration = (data: CalibrationData, now: number) => schedule(stagesOf(data), now)

/**
 * End times add up, so a stage behind one that waits is out of reach until confirmStage replans.
 * From 1000, the automatic stages of one arm end at 1900, 10300 and 11000.
 */
function schedule(stages: { name: string; ms?: number }[], start: number): Phase[] {
  let endsAt = start
  return stages.map(({ name, ms = ENDLESS_MS }) => {
    endsAt += ms
    return { name, endsAt }
  })
}

/** Goes on after what the operator had to do; false when nothing waits for him. */
export function confirmStage(task: Task<'calibration'>, now: number) {
  const index = phaseIndex(task, now)
  const stage = task.phases[index]!
  if (!awaitsOperator(stage.name)) return false
  // Confirming center at 5000 makes the range end at 14600 and finalizing at 15500; a second arm's
  // center then waits without end again.
  const next = schedule(stagesOf(task.data).slice(index + 1), now)
  task.phases = [...task.phases.slice(0, index), { ...stage, endsAt: now }, ...next]
  return true
}

/**
 * Has to match the stages in STAGES that have no length. One that is missing here could not be
 * confirmed and would hold up the job.
 */
const awaitsOperator = (stage: string) => /_(center|zero)$/.test(stage)

export function calibrationRecord(task: Task<'calibration'>, now: number) {
  const { mode, arms, failure } = task.data
  const status = workStatus(task, now)
  const index = phaseIndex(task, now)
  const stage = task.phases[index]!.name
  const atWork = status === 'running' || status === 'stopping'
  const stageStart = task.phases[index - 1]?.endsAt ?? task.startedAt
  // A requested stop freezes the progress at that moment.
  const stageMs = (task.stopRequestedAt ?? now) - stageStart
  // Holds the index at the last joint when the scan's time is used up: 8400 / 1400 gives 6, but
  // the last index is 5.
  const joint = Math.min(JOINTS.length - 1, Math.floor(stageMs / JOINT_SCAN_MS))
  const scanning = stage.endsWith('auto_calibrating')
  return {
    job_id: task.id,
    status: status === 'running' ? runningStatus(stage) : status,
    phase: atWork ? stage : status,
    mode,
    target: arms.length === 2 ? 'both' : arms[0],
    current_device: stage.split('_')[0],
    ...(mode === 'auto_feetech'
      ? {
          step_index: JOINTS.length * arms.indexOf(stage.split('_')[0] as 'leader') + jointsDone(stage, joint),
          total_steps: JOINTS.length * arms.length,
        }
      : { step_index: index, total_steps: task.phases.length }),
    ...(scanning && { auto_scan_current_motor: JOINTS[joint], auto_scan_completed_motors: JOINTS.slice(0, joint) }),
    ...(stage.endsWith('_range') && handTravel(stageMs)),
    error: failure,
    created_at: new Date(task.startedAt).toISOString(),
    updated_at: new Date(changedAt(task, now)).toISOString(),
  }
}

function runningStatus(stage: string) {
  if (awaitsOperator(stage)) return 'awaiting_next'
  return stage.endsWith('_finalizing') ? 'in_progress' : 'running'
}

/**
 * Counts within one arm; the caller adds six for the follower when both arms are calibrated. Its
 * scan at joint index 2 thus gives step 8 of 12.
 */
function jointsDone(stage: string, joint: number) {
  if (stage.endsWith('auto_starting')) return 0
  return stage.endsWith('auto_importing') ? JOINTS.length : joint
}

/** How far the operator's hand has moved each joint by now. */
function handTravel(stageMs: number) {
  // Joints move one after the other: 2000 ms gives 1, 0.25 and then zeros, which makes 2400, 500
  // and 0 ticks.
  const shares = JOINTS.map((_, index) => Math.min(1, Math.max(0, stageMs / JOINT_HAND_MS - index)))
  const byJoint = (values: (index: number) => number) =>
    Object.fromEntries(JOINTS.map((joint, index) => [joint, values(index)]))
  return {
    range_joint_travel: byJoint((index) => Math.round(RECOMMENDED_TICKS[index]! * shares[index]!)),
    range_joint_recommended_ticks: byJoint((index) => RECOMMENDED_TICKS[index]!),
    range_joints_incomplete: JOINTS.filter((_, index) => shares[index]! < 1),
    range_joints_ready: shares.every((share) => share === 1),
  }
}

/** Arms that were measured anew have to be tried anew too. */
export function saveCalibration({ world, task, status }: Ending<'calibration'>) {
  const setup = world.setups.find(({ project_id }) => project_id === task.data.projectId)
  if (!setup || status !== 'completed') return
  // Ports calibrated earlier are kept, and the set prevents duplicates when an arm is calibrated
  // again.
  setup.calibrated_ports = [...new Set([...setup.calibrated_ports, ...task.data.ports])]
  setup.motion_confirmed = false
  setup.teleop_result = null
}
