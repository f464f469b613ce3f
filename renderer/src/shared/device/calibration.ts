/*
 * Works out from a backend job record how far a calibration is, for SO arms that scan themselves,
 * SO arms moved by hand and the mechanical zero of the K330 arms. No state is kept between calls;
 * each one reads the record anew. The two SO views share the joint table and the row builder and
 * differ in the function that gives a joint its state. The manual view is empty for automatic
 * jobs, so the two do not both give rows for one job.
 */
import { asRecord, firstPresent } from '../records/record'
import { normalizedStatus, stringValue } from './normalization'
import { calibrationIsCompleted, calibrationMode } from './workflowRecords'

export type CalibrationArm = 'leader' | 'follower'
export type CalibrationProgressState = 'pending' | 'active' | 'complete'

/**
 * The order matters: it sets the joint numbers, from 1 for shoulder_pan to 6 for gripper, and
 * decides which unfinished joint comes next in the manual range stage.
 */
const JOINTS = [
  { motor: 'shoulder_pan', labelKey: 'device.calibration.joint.shoulderPan' },
  { motor: 'shoulder_lift', labelKey: 'device.calibration.joint.shoulderLift' },
  { motor: 'elbow_flex', labelKey: 'device.calibration.joint.elbowFlex' },
  { motor: 'wrist_flex', labelKey: 'device.calibration.joint.wristFlex' },
  { motor: 'wrist_roll', labelKey: 'device.calibration.joint.wristRoll' },
  { motor: 'gripper', labelKey: 'device.calibration.joint.gripper' },
] as const

export type CalibrationMotor = (typeof JOINTS)[number]['motor']

/** One joint of an SO arm, and how far its calibration is. */
export interface CalibrationJointRow {
  /**
   * Arm and joint number together, such as follower_j3 for the follower's elbow_flex.
   */
  id: string
  device: CalibrationArm
  jointIndex: number
  motor: CalibrationMotor
  labelKey: (typeof JOINTS)[number]['labelKey']
  state: CalibrationProgressState
}

function jointRows(
  device: CalibrationArm,
  stateOf: (motor: CalibrationMotor) => CalibrationProgressState,
): CalibrationJointRow[] {
  return JOINTS.map(({ motor, labelKey }, index) => ({
    id: `${device}_j${index + 1}`,
    device,
    jointIndex: index + 1,
    motor,
    labelKey,
    state: stateOf(motor),
  }))
}

/** The joints of SO arms that calibrate themselves, arm by arm. */
export function autoCalibrationJointRows(value: unknown): CalibrationJointRow[] {
  const job = asRecord(value)
  if (calibrationMode(job) !== 'auto_feetech') return []
  const phase = stringValue(firstPresent(job, 'phase', 'status'))
  const current = armNamedIn(firstPresent(job, 'current_device', 'currentDevice'), phase)
  const done = motors(firstPresent(job, 'auto_scan_completed_motors', 'autoScanCompletedMotors'))
  const moving = normalizedStatus(firstPresent(job, 'auto_scan_current_motor', 'autoScanCurrentMotor'))
  const target = normalizedStatus(job.target)
  // A target that names neither arm, such as 'both' or none at all, selects both.
  const arms = (['leader', 'follower'] as const).filter((arm) => target === arm || !isArm(target))
  return arms.flatMap((arm) =>
    jointRows(arm, (motor) => {
      // Work on the follower implies that the leader is through. This must come before the next
      // check, which would show the leader as pending for not being the current arm.
      if (phase === 'completed' || (arm === 'leader' && current === 'follower')) return 'complete'
      // The finished motors are listed without their arm, so the list may be applied to the
      // current arm only.
      if (arm !== current) return 'pending'
      if (done.includes(motor)) return 'complete'
      // A motor counts as moving only while the arm is being scanned: in leader_auto_importing a
      // current motor of gripper stays pending.
      return phase.endsWith('_auto_calibrating') && motor === moving ? 'active' : 'pending'
    }),
  )
}

/** What the operator's hands have to do to an SO arm: put it into its centre pose, or move every joint to its ends. */
export function soArmManualCalibrationGuidance(value: unknown): {
  centerPoseOf: CalibrationArm | null
  jointRows: CalibrationJointRow[]
} {
  const job = asRecord(value)
  const phase = normalizedStatus(firstPresent(job, 'phase', 'status'))
  const arm = (['leader', 'follower'] as const).find((name) => phase.startsWith(`${name}_`))
  // The last word of the phase is the stage, so leader_range gives 'range'.
  const stage = phase.split('_').at(-1)
  if (!arm || calibrationMode(job).toLowerCase() === 'auto_feetech') return { centerPoseOf: null, jointRows: [] }
  if (stage === 'center' || stage === 'zero') return { centerPoseOf: arm, jointRows: [] }
  if (stage !== 'range' && stage !== 'finalizing') return { centerPoseOf: null, jointRows: [] }

  const named = motors(firstPresent(job, 'range_joints_incomplete', 'rangeJointsIncomplete'))
  // The flag matters only while no joint is named. A joint listed as incomplete stays missing even
  // if the flag is true.
  const ready = firstPresent(job, 'range_joints_ready', 'rangeJointsReady') === true
  // Until the backend tells of the joints, none of them has been moved.
  const missing =
    stage === 'finalizing' ? [] : JOINTS.filter(({ motor }) => named.includes(motor) || (!ready && named.length === 0))
  // At most one row is active, the first missing joint in table order: with wrist_roll and gripper
  // left, wrist_roll is active and gripper pending.
  const [next] = missing
  return {
    centerPoseOf: null,
    jointRows: jointRows(arm, (motor) => {
      if (!missing.some((joint) => joint.motor === motor)) return 'complete'
      return motor === next?.motor ? 'active' : 'pending'
    }),
  }
}

type K330Stage = CalibrationArm | 'complete'

/** The mechanical zero of the K330 arms: first the leader's, then the follower's. */
export function k330CalibrationPresentation(value: unknown, { followerOnly = false } = {}) {
  const job = asRecord(value)
  const phase = normalizedStatus(job.phase)
  const status = normalizedStatus(job.status)
  const atFollower =
    phase.startsWith('follower_') ||
    normalizedStatus(firstPresent(job, 'current_device', 'currentDevice')) === 'follower'
  // A follower-only run is at the follower from the start, but atFollower is kept apart for the
  // percentage: an empty job then shows the follower at 0, not 50.
  const arm: CalibrationArm = atFollower || followerOnly ? 'follower' : 'leader'
  const completed = calibrationIsCompleted(job)
  // Status and phase can disagree, so failure is tested before stopping and both before
  // completion. Null leaves the labels to the current arm.
  const ending =
    ['failed', 'error'].includes(status) || phase === 'failed'
      ? 'failed'
      : ['stopped', 'cancelled', 'canceled'].includes(status) || phase === 'stopped'
        ? 'stopped'
        : completed
          ? 'complete'
          : null
  // This drives the status label only. The prompt changes to saving just in the arm's own
  // finalizing phase.
  const saving = phase.endsWith('_finalizing') || status === 'in_progress'
  const stages: K330Stage[] = followerOnly ? ['follower', 'complete'] : ['leader', 'follower', 'complete']
  // Stages before this index are complete and those after it pending: follower_zero gives index 1
  // of three, thus complete, active, pending. With followerOnly the arm is the follower, so it is
  // found in the shorter list too.
  const active = stages.indexOf(completed ? 'complete' : arm)
  return {
    phaseLabelKey: `device.calibration.k330.phase.${ending ?? arm}`,
    statusLabelKey: `device.calibration.k330.status.${ending ?? (saving ? 'saving' : 'awaitingConfirm')}`,
    promptKey:
      ending === 'complete' && followerOnly
        ? 'device.calibration.k330.prompt.completeFollower'
        : `device.calibration.k330.prompt.${ending ?? `${arm}${phase === `${arm}_finalizing` ? 'Saving' : 'Zero'}`}`,
    progressPercent: completed ? 100 : atFollower ? 50 : 0,
    stages: stages.map((id, index) => ({
      id,
      labelKey: `device.calibration.k330.stage.${id}`,
      state: (completed || index < active
        ? 'complete'
        : index === active
          ? 'active'
          : 'pending') as CalibrationProgressState,
    })),
  } as const
}

const isArm = (name: string): name is CalibrationArm => name === 'leader' || name === 'follower'

/**
 * A device named outright wins. Otherwise the phase decides, but only with '_auto_' after the arm,
 * so 'completed' gives null.
 */
function armNamedIn(device: unknown, phase: string): CalibrationArm | null {
  const name = normalizedStatus(device)
  if (isArm(name)) return name
  return (['leader', 'follower'] as const).find((arm) => phase.startsWith(`${arm}_auto_`)) ?? null
}

/**
 * Names are normalized so that they can be compared with those in the joint table; anything but a
 * list counts as empty.
 */
function motors(list: unknown): string[] {
  return Array.isArray(list) ? list.map(normalizedStatus) : []
}
