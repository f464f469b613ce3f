import type { ReactNode } from 'react'
import { useT } from '../../../shared/i18n'
import { Button } from '../../../shared/kit/Button'

interface DeviceStepFooterAction {
  label: string
  onClick: () => unknown
  disabled?: boolean
  busy?: boolean
  title?: string
}

interface DeviceStepFooterProps {
  backAction?: DeviceStepFooterAction
  /** Stands where a step without a way back would have it. */
  leading?: ReactNode
  leadingAccessory?: ReactNode
  secondary?: ReactNode
  helpLink?: { label: string; href: string }
  summary?: ReactNode
  /** Why the step cannot be left yet. */
  blockedReason?: string
  primaryAction: DeviceStepFooterAction
  /** The step itself has something that comes first. */
  quiet?: boolean
}

/** Ends every step; it stays in sight, so that the next step is always in the same place. */
export function DeviceStepFooter({
  backAction,
  leading,
  leadingAccessory,
  secondary,
  helpLink,
  summary,
  blockedReason,
  primaryAction,
  quiet = false,
}: DeviceStepFooterProps) {
  const t = useT()
  return (
    <nav className="step-footer device-footer" aria-label={t('device.footer.label')}>
      <div className="device-footer__side">
        {backAction ? <FooterButton variant="secondary" action={backAction} /> : leading}
        {leadingAccessory}
      </div>
      <div className="device-footer__side">
        {secondary}
        {helpLink && (
          <a href={helpLink.href} target="_blank" rel="noopener noreferrer">
            {helpLink.label}
          </a>
        )}
        {summary}
        {blockedReason && <p className="device-footer__reason">{blockedReason}</p>}
        <FooterButton variant={quiet ? 'secondary' : 'primary'} action={primaryAction} />
      </div>
    </nav>
  )
}

function FooterButton({ variant, action }: { variant: 'primary' | 'secondary'; action: DeviceStepFooterAction }) {
  const { label, onClick, ...state } = action
  return (
    <Button variant={variant} {...state} onClick={() => onClick()}>
      {label}
    </Button>
  )
}
