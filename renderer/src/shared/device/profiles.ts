/*
 * Holds the known arm pairs, the labels of robot types, and the checks that sort followers into
 * families. The family checks first map a virtual follower to the physical arm it behaves like, so
 * both get the same answer. `isPhysicalK330RsFollower` skips that step, for callers that must tell
 * real hardware from emulated. Apart from the constant tables there is no state.
 */
import { normalizedStatus, stringValue } from './normalization'

/** Display labels by robot type or model text, reduced to its letters and digits. */
const HARDWARE_TYPE_LABELS: ReadonlyMap<string, string> = new Map(
  Object.entries({
    SOARM: ['so100', 'so100follower', 'so100leader'],
    SO101: ['so101', 'so101follower', 'so101leader'],
    'SOARM (Software)': ['vantorelvirtualso100follower', 'vantorelvirtualso100leader'],
    'SO101 (Software)': ['vantorelvirtualso101follower', 'vantorelvirtualso101leader'],
    'Polvo Arm Q57 (Software)': ['vantorelvirtualpolvoarmq57leader'],
    'K330 DM (Software)': ['vantorelvirtualk330dmfollower'],
    'K330 RS (Software)': ['vantorelvirtualk330rsfollower'],
    'K330 DM': [
      'k330dm',
      'k330dmfollower',
      'k330dmleader',
      'halvekk330dm',
      'halvekk330dmfollower',
      'halvekk330dmleader',
    ],
    'K330 RS': [
      'k330rs',
      'k330rsfollower',
      'k330rsleader',
      'halvekk330rs',
      'halvekk330rsfollower',
      'halvekk330rsleader',
    ],
    'Polvo Arm Q57': ['polvoarmq57', 'polvoarmq57leader'],
  }).flatMap(([label, types]) => types.map((type) => [type, label] as const)),
)

/** The label of a robot type or model text; a text that no label knows shows as it is. */
export function formatRobotTypeLabel(value: unknown, fallback = '—'): string {
  const text = stringValue(value)
  // 'HALVEK_K330_RS_FOLLOWER' is reduced to 'halvekk330rsfollower' and found as 'K330 RS'. ' SO100
  // (Software) ' becomes 'so100software', which no label lists, so the trimmed text itself is
  // shown. Only blank or missing values reach the fallback.
  return HARDWARE_TYPE_LABELS.get(text.toLowerCase().replace(/[^a-z0-9]/g, '')) ?? (text || fallback)
}

export type DeviceProfileId =
  | 'so100'
  | 'so101'
  | 'k330-dm'
  | 'k330-rs'
  | 'software-so100'
  | 'software-so101'
  | 'software-k330-dm'
  | 'software-k330-rs'

/** A leader and a follower that are chosen together. */
export interface DeviceProfile {
  id: DeviceProfileId
  leaderType: string
  robotType: string
  robotModel: string
}

/**
 * The two K330 profiles have the same leader type, so a leader alone does not identify a profile;
 * the robot type does.
 */
export const DEVICE_HARDWARE_PROFILES: readonly DeviceProfile[] = [
  { id: 'so100', leaderType: 'so100_leader', robotType: 'so100_follower', robotModel: 'SO100' },
  { id: 'so101', leaderType: 'so101_leader', robotType: 'so101_follower', robotModel: 'SO101' },
  { id: 'k330-dm', leaderType: 'polvo_arm_q57_leader', robotType: 'halvek_k330_dm_follower', robotModel: 'K330 DM' },
  { id: 'k330-rs', leaderType: 'polvo_arm_q57_leader', robotType: 'halvek_k330_rs_follower', robotModel: 'K330 RS' },
]

/** Arms that the backend emulates. */
export const DEVICE_SOFTWARE_PROFILES: readonly DeviceProfile[] = [
  {
    id: 'software-so100',
    leaderType: 'vantorel_virtual_so100_leader',
    robotType: 'vantorel_virtual_so100_follower',
    robotModel: 'SO100 (Software)',
  },
  {
    id: 'software-so101',
    leaderType: 'vantorel_virtual_so101_leader',
    robotType: 'vantorel_virtual_so101_follower',
    robotModel: 'SO101 (Software)',
  },
  {
    id: 'software-k330-dm',
    leaderType: 'vantorel_virtual_polvo_arm_q57_leader',
    robotType: 'vantorel_virtual_k330_dm_follower',
    robotModel: 'K330 DM (Software)',
  },
  {
    id: 'software-k330-rs',
    leaderType: 'vantorel_virtual_polvo_arm_q57_leader',
    robotType: 'vantorel_virtual_k330_rs_follower',
    robotModel: 'K330 RS (Software)',
  },
]

/**
 * Look-ups use trimmed lowercase text, so a key with a capital letter would never match. Leaders
 * are left out: the map serves followers only. A new virtual follower needs an entry here, or the
 * family checks will not recognise it.
 */
const SOFTWARE_ROBOT_BEHAVIOR_TYPES: ReadonlyMap<string, string> = new Map([
  ['vantorel_virtual_so100_follower', 'so100_follower'],
  ['vantorel_virtual_so101_follower', 'so101_follower'],
  ['vantorel_virtual_k330_dm_follower', 'halvek_k330_dm_follower'],
  ['vantorel_virtual_k330_rs_follower', 'halvek_k330_rs_follower'],
])

/** The physical arm that a follower behaves like; a physical one behaves like itself. */
export function deviceBehaviorRobotType(value: unknown): string {
  const type = normalizedStatus(value)
  // ' Vantorel_Virtual_SO100_Follower ' gives 'so100_follower'. A type without an entry, be it
  // physical, a leader or unknown, comes back in its normalized form, and a missing one as ''.
  return SOFTWARE_ROBOT_BEHAVIOR_TYPES.get(type) ?? type
}

export function isK330RsFollower(value: unknown): boolean {
  return deviceBehaviorRobotType(value) === 'halvek_k330_rs_follower'
}

export function isK330DmFollower(value: unknown): boolean {
  return deviceBehaviorRobotType(value) === 'halvek_k330_dm_follower'
}

export function isSoArmFollower(value: unknown): boolean {
  // True for four types: SO100 and SO101, each physical or virtual.
  return ['so100_follower', 'so101_follower'].includes(deviceBehaviorRobotType(value))
}

/**
 * Compares the type itself, not its behavior, so the virtual RS arm fails here. The choice between
 * CAN and serial relies on that difference.
 */
export function isPhysicalK330RsFollower(value: unknown): boolean {
  return normalizedStatus(value) === 'halvek_k330_rs_follower'
}
