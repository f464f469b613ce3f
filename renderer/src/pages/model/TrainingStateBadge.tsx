import type { TrainingTone } from './trainingJob'

const TONES = { active: 'warn', bad: 'bad', good: 'good', neutral: 'neutral' } as const

/** Coloured by the state itself: its words differ by language. */
export function TrainingStateBadge({ label, tone }: { label: string; tone: TrainingTone }) {
  return (
    <span className="status-badge" data-tone={TONES[tone]}>
      {label}
    </span>
  )
}
