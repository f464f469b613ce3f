import type { ReactNode } from 'react'
import { Modal, type ModalProps } from './Modal'

interface GuidedFlowStep {
  current: number
  total: number
  label: string
}

interface GuidedFlowModalProps
  extends Pick<ModalProps, 'title' | 'hint' | 'size' | 'dismissible' | 'className' | 'children'> {
  step?: GuidedFlowStep
  onClose?: () => void
  footer: ReactNode
}

const ignoreClose = () => {}

/** A dialog that leads through several steps. */
export function GuidedFlowModal({ step, onClose, dismissible, children, ...modal }: GuidedFlowModalProps) {
  return (
    <Modal {...modal} onClose={onClose ?? ignoreClose} dismissible={dismissible ?? onClose !== undefined}>
      {step && <GuidedFlowStepBar {...step} />}
      {children}
    </Modal>
  )
}

function GuidedFlowStepBar({ current, total, label }: GuidedFlowStep) {
  const percent = Math.min(100, Math.max(0, (current / total) * 100))
  return (
    <div className="flow-step">
      <div
        className="progress-bar"
        role="progressbar"
        aria-label={label}
        aria-valuemin={1}
        aria-valuemax={total}
        aria-valuenow={current}
      >
        <div style={{ inlineSize: `${percent}%` }} />
      </div>
      <strong>{label}</strong>
      <span>
        {current} / {total}
      </span>
    </div>
  )
}
