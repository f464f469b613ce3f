/** How the arms stand, as every screen shows it: one state, one face. */
export const ARM_TONES = {
  /** Moves, is held, or may move at any moment. */
  live: 'warn',
  /** Checked, and at rest. */
  ready: 'good',
  rest: 'rest',
  failed: 'bad',
  /** Nobody knows, or nobody can tell at the moment. */
  unknown: 'neutral',
} as const

export type ArmTone = (typeof ARM_TONES)[keyof typeof ARM_TONES]
