import { Cable, RefreshCw } from 'lucide-react'
import { useT } from '../../shared/i18n'
import { Button } from '../../shared/kit/Button'
import { PanelCard } from '../../shared/kit/PanelCard'
import type { WorkspaceArmViewModel } from './workspaceDashboardViewModel'

const TONES = { connected: 'good', disconnected: 'bad', unknown: 'neutral' } as const

interface WorkspaceArmSectionProps {
  arm: WorkspaceArmViewModel
  busy: boolean
  onRecheck: () => void
}

export function WorkspaceArmSection({ arm, busy, onRecheck }: WorkspaceArmSectionProps) {
  const t = useT()
  return (
    <PanelCard className="workspace-arm">
      <header className="workspace-card__header">
        <h2>{t('arm.title')}</h2>
        <small>{arm.checkedAt}</small>
      </header>
      <div className="workspace-arm__state" role="status">
        <strong className="readout" data-tone={TONES[arm.status]}>
          {arm.statusTitle}
        </strong>
        <p>{arm.statusDescription}</p>
      </div>
      {arm.configRows ? (
        <dl className="workspace-arm__config">
          {arm.configRows.map(({ key, label, value }) => (
            <div key={key}>
              <dt>{label}</dt>
              <dd>{value}</dd>
            </div>
          ))}
        </dl>
      ) : (
        <div className="workspace-arm__empty">
          <p>{arm.emptyLead}</p>
          <ol>
            {arm.emptySteps.map(({ key, title, description }) => (
              <li key={key}>
                <strong>{title}</strong>
                <small>{description}</small>
              </li>
            ))}
          </ol>
        </div>
      )}
      <footer className="workspace-card__actions">
        {arm.status !== 'connected' && (
          // Without a configuration, setting up is the project's next step, which has its own button beside this card.
          <a className="button" data-variant={arm.configRows ? 'primary' : 'secondary'} href="#/device">
            <Cable aria-hidden />
            {arm.configureLabel}
          </a>
        )}
        <Button variant="secondary" icon={<RefreshCw aria-hidden />} busy={busy} onClick={onRecheck}>
          {t('arm.recheck')}
        </Button>
      </footer>
    </PanelCard>
  )
}
