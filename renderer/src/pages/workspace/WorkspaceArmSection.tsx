/*
 * Draws the arm card from a finished view model: the state on top, then the configuration or the
 * steps towards one, then the actions. A re-check is started here but run by the owner of
 * `onRecheck`, and its result comes back as a new `arm`. The link to configure the arms is left
 * out once they are connected, while the re-check stays.
 */
import { Cable, RefreshCw } from 'lucide-react'
import { ARM_TONES } from '../../shared/arms/armTones'
import { useT } from '../../shared/i18n'
import { Button } from '../../shared/kit/Button'
import { PanelCard } from '../../shared/kit/PanelCard'
import type { WorkspaceArmViewModel } from './workspaceDashboardViewModel'

/**
 * Needs an entry for each status the view model can have, since the status is used as the key
 * without a fallback.
 */
const TONES = { connected: ARM_TONES.ready, disconnected: ARM_TONES.failed, unknown: ARM_TONES.unknown } as const

interface WorkspaceArmSectionProps {
  arm: WorkspaceArmViewModel
  /**
   * A check is under way; handed to the re-check button.
   */
  busy: boolean
  /** Nothing else goes on before the arms are found. */
  isNextStep: boolean
  onRecheck: () => void
}

/**
 * `configRows` decides between the two bodies by being there at all: an empty array would still
 * draw the list, without rows. `emptyLead` and `emptySteps` are read only when it is missing.
 */
export function WorkspaceArmSection({ arm, busy, isNextStep, onRecheck }: WorkspaceArmSectionProps) {
  const t = useT()
  return (
    <PanelCard className="workspace-arm">
      <header className="workspace-card__header">
        <h2>{t('arm.title')}</h2>
        {arm.status !== 'unknown' && <small>{arm.checkedAt}</small>}
      </header>
      <div className="workspace-arm__state" role="status">
        {/* That nobody has looked is no news to be read from afar. */}
        <strong className={arm.status === 'unknown' ? 'status-badge' : 'readout'} data-tone={TONES[arm.status]}>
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
        <Button
          variant={isNextStep ? 'primary' : 'secondary'}
          icon={<RefreshCw aria-hidden />}
          busy={busy}
          onClick={onRecheck}
        >
          {t('arm.recheck')}
        </Button>
        {arm.status !== 'connected' && (
          <a className="button" data-variant="secondary" href={arm.configure.href}>
            <Cable aria-hidden />
            {arm.configure.label}
          </a>
        )}
      </footer>
    </PanelCard>
  )
}
