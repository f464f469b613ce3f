/*
 * Puts a step counter with its progress bar above the content of a `Modal`. Without `onClose` the
 * dialog cannot be dismissed, unless `dismissible` says otherwise.
 */
import type { ReactNode } from 'react'
import { Modal, type ModalProps } from './Modal'
import { ProgressBar } from './ProgressBar'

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
  // The bar stays within its ends even when `current` does not: step 2 of 5 gives 40, and step 6
  // of 5 gives 100 instead of 120.
  const percent = Math.min(100, Math.max(0, (current / total) * 100))
  return (
    <div className="flow-step">
      <ProgressBar label={label} percent={percent} count={{ now: current, first: 1, last: total }} />
      <strong>{label}</strong>
      <span>
        {current} / {total}
      </span>
    </div>
  )
}
