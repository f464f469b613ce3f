import type { ReactNode } from 'react'
import type { ErrorNoticeData } from '../../shared/api'
import { ErrorNotice } from '../../shared/layout'
import { StopButton } from '../../shared/StopButton'

/** How the arms stand, in a word that is read from across the cell, and what to do about it. */
export interface ArmsState {
  tone: 'neutral' | 'good' | 'warn' | 'bad'
  label: string
  detail: string
}

interface ArmsPanelProps {
  state: ArmsState
  /** Why nobody can tell at the moment whether this still holds. */
  unobserved?: ErrorNoticeData | null
  stop?: { label: string; stopping: boolean; onStop: () => unknown } | null
  /** The one next step. */
  action?: ReactNode
  children?: ReactNode
}

/** What the arms do now. While they can be stopped, it stays in sight. */
export function ArmsPanel({ state, unobserved, stop, action, children }: ArmsPanelProps) {
  return (
    <section className="arms-panel" data-stoppable={Boolean(stop)}>
      <div role="status" className="arms-panel__state">
        <strong className="readout" data-tone={state.tone}>
          {state.label}
        </strong>
        {state.detail && <p>{state.detail}</p>}
      </div>
      {unobserved && <ErrorNotice error={unobserved} />}
      {children}
      {(stop || action) && (
        <div className="arms-panel__actions">
          {stop && <StopButton {...stop} />}
          {action}
        </div>
      )}
    </section>
  )
}
