import { asRecord, firstPresent, str } from '../records/record'

/** The arm joints of the K330 RS follower whose stiffness can be set; the gripper has a value of its own. */
export const RS_MIT_KP_JOINTS = [
  'shoulder_pan',
  'shoulder_lift',
  'elbow_flex',
  'wrist_flex',
  'wrist_yaw',
  'wrist_roll',
] as const

export type RsMitKpJoint = (typeof RS_MIT_KP_JOINTS)[number]

/** The stiffness values as they are typed. */
export interface RsMitKpDraft {
  mitKp: Record<RsMitKpJoint, string>
  gripperMitKp: string
}

/** How far the target may move in one control cycle: "default", "0" for no cap, or a number of degrees. */
export function rsMotionCapSelectValue(motion: unknown): string {
  const record = asRecord(motion)
  if (firstPresent(record, 'motion_cap_enabled', 'motionCapEnabled') === false) return '0'
  if (!firstPresent(record, 'stored_configured', 'storedConfigured')) return 'default'
  const cap = Number(firstPresent(record, 'stored_max_relative_target_deg', 'storedMaxRelativeTargetDeg'))
  return Number.isFinite(cap) && cap > 0 ? String(cap) : '0'
}

export function rsMotionCapApiPayload(choice: string) {
  const text = choice.trim()
  return { max_relative_target_deg: text === '' || text === 'default' ? null : Number(text) }
}

export function rsMitKpControlValues(motion: unknown): RsMitKpDraft {
  const record = asRecord(motion)
  const gains = asRecord(firstPresent(record, 'effective_mit_kp', 'effectiveMitKp', 'stored_mit_kp', 'storedMitKp'))
  const gripper = ['effective_gripper_mit_kp', 'effectiveGripperMitKp', 'stored_gripper_mit_kp', 'storedGripperMitKp']
  return {
    mitKp: forEachJoint((joint) => str(gains[joint], '')),
    gripperMitKp: str(firstPresent(record, ...gripper), ''),
  }
}

/** Throws, with the reason, when a value cannot be sent. */
export function rsMitKpApiPayload({ mitKp, gripperMitKp }: RsMitKpDraft) {
  if (Object.keys(mitKp).sort().join() !== [...RS_MIT_KP_JOINTS].sort().join()) {
    throw new Error('RS MIT Kp requires a complete six-joint mapping')
  }
  return {
    mit_kp: forEachJoint((joint) => stiffness(joint, mitKp[joint])),
    gripper_mit_kp: stiffness('gripper_mit_kp', gripperMitKp),
  }
}

/** Motor degrees a second. */
export function rsNativeGripperSpeedControlValue(motion: unknown): string {
  const speed = firstPresent(
    asRecord(motion),
    'effective_native_gripper_speed_deg_s',
    'effectiveNativeGripperSpeedDegS',
    'stored_native_gripper_speed_deg_s',
    'storedNativeGripperSpeedDegS',
  )
  return str(speed, '30')
}

/** Throws, with the reason, when the speed cannot be sent. */
export function rsNativeGripperSpeedApiPayload(typed: string) {
  const speed = finiteNumber('native_gripper_speed_deg_s', typed)
  if (speed <= 0 || speed > 720) throw new Error('native_gripper_speed_deg_s must be within (0, 720]')
  return { native_gripper_speed_deg_s: speed }
}

function forEachJoint<Value>(read: (joint: RsMitKpJoint) => Value) {
  return Object.fromEntries(RS_MIT_KP_JOINTS.map((joint) => [joint, read(joint)])) as Record<RsMitKpJoint, Value>
}

function stiffness(label: string, typed: string): number {
  const value = finiteNumber(label, typed)
  if (value < 0 || value > 500) throw new Error(`${label} must be between 0 and 500`)
  return value
}

function finiteNumber(label: string, typed: string): number {
  const value = Number(typed)
  if (typed.trim() === '' || !Number.isFinite(value)) throw new Error(`${label} must be a finite number`)
  return value
}
