import { str } from '../records/record'

export interface DeviceServo {
  /** As the arm's bus knows it. */
  id: number
  name: string
}

const numbered = (firstId: number, ...names: string[]): readonly DeviceServo[] =>
  names.map((name, index) => ({ id: firstId + index, name }))

const SEVEN_JOINTS = ['shoulder_pan', 'shoulder_lift', 'elbow_flex', 'wrist_flex', 'wrist_yaw', 'wrist_roll', 'gripper']
const K330_SERVOS = numbered(1, ...SEVEN_JOINTS)
const SO_ARM_SERVOS = numbered(1, ...SEVEN_JOINTS.filter((joint) => joint !== 'wrist_yaw'))

const SERVO_TABLES: ReadonlyMap<string, readonly DeviceServo[]> = new Map([
  ['halvek_k330_rs_follower', K330_SERVOS],
  ['halvek_k330_dm_follower', K330_SERVOS],
  ['halvek_k330_rs_leader', K330_SERVOS],
  ['halvek_k330_dm_leader', K330_SERVOS],
  ['so100_follower', SO_ARM_SERVOS],
  ['so101_follower', SO_ARM_SERVOS],
  ['so100_leader', SO_ARM_SERVOS],
  ['so101_leader', SO_ARM_SERVOS],
  ['polvo_arm_q57_leader', numbered(0, ...SEVEN_JOINTS)],
])

/** The servos of an arm; null for one that has none to check, as a virtual arm. */
export function followerServoTable(robotType: unknown): readonly DeviceServo[] | null {
  return SERVO_TABLES.get(str(robotType, '')) ?? null
}
