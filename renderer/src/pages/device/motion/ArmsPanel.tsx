import type { ReactNode } from 'react'
import type { ErrorNoticeData } from '../../../shared/api'
import { ARM_TONES, type ArmTone } from '../../../shared/arms/armTones'
import { StopButton } from '../../../shared/arms/StopButton'
import { ErrorNotice } from '../../../shared/kit/layout'

/** How the arms stand, in a word that is read from across the cell, and what to do about it. */
export interface ArmsState {
  tone: ArmTone
  label: string
  detail: string
}

interface ArmsPanelProps {
  state: ArmsState
  /** Why nobody can tell at the moment whether this still holds. */
  unobserved?: ErrorNoticeData | null
  stop?: { label: string; stopping: boolean; onStop: () => unknown } | null
  /** What the operator compares the arms with. */
  picture?: ReactNode
  children?: ReactNode
}

/** What the arms do now. The stop comes first, so that it is always in the same place. */
export function ArmsPanel({ state, unobserved, stop, picture, children }: ArmsPanelProps) {
  return (
    <section className="arms-panel">
      <div className="arms-bar arms-panel__bar">
        {stop && <StopButton {...stop} />}
        <strong className="readout" data-tone={unobserved ? ARM_TONES.unknown : state.tone} role="status">
          {state.label}
        </strong>
      </div>
      <div className="arms-panel__body">
        <div className="arms-panel__task">
          {unobserved && <ErrorNotice error={unobserved} />}
          {state.detail && <p className="arms-panel__detail">{state.detail}</p>}
          {children}
        </div>
        {picture && <div className="arms-panel__picture">{picture}</div>}
      </div>
    </section>
  )
}
