/*
 * Draws an ordered list of steps, with a check mark on those that are done.
 */
import { Check } from 'lucide-react'

export interface WorkspaceStep {
  key: string
  label: string
  state: string
  done: boolean
  current: boolean
}

/**
 * React writes `data-done` as "true" or "false" on every item, while an undefined `aria-current`
 * leaves the attribute out.
 */
export function WorkspaceSteps({ steps }: { steps: readonly WorkspaceStep[] }) {
  return (
    <ol className="workspace-steps">
      {steps.map(({ key, label, state, done, current }) => (
        <li key={key} data-done={done} aria-current={current ? 'step' : undefined}>
          <span className="workspace-steps__mark">{done && <Check aria-hidden />}</span>
          <strong>{label}</strong>
          <small>{state}</small>
        </li>
      ))}
    </ol>
  )
}
