/*
 * Shows the state of the remote service, with a link to its page and, when the overview has
 * stopped, a button to retry. The label comes from `remoteServiceBadge`, the sentence below it
 * from `stateText`, and both read the same overview.
 */
import { RefreshCw } from 'lucide-react'
import { useT } from '../../shared/i18n'
import { Button } from '../../shared/kit/Button'
import { CardHeader } from '../../shared/kit/CardHeader'
import { PanelCard } from '../../shared/kit/PanelCard'
import { remoteServiceBadge } from './remoteOverviewViewModel'
import type { RemoteOverview } from './useRemoteOverview'

interface RemoteServiceOverviewCardProps {
  overview: RemoteOverview
  /** The arm is ready for it. */
  isNextStep: boolean
}

export function RemoteServiceOverviewCard({ overview, isNextStep }: RemoteServiceOverviewCardProps) {
  const t = useT()
  // The pairing code is shown only while the service is on, even if the overview still holds one.
  const { serviceOn, pairingCode, stopped } = overview
  const badge = remoteServiceBadge(overview, t)
  return (
    <PanelCard className="workspace-remote">
      <CardHeader eyebrow="REMOTE SERVICE" title={t('remote.service.title')} />
      <strong className="readout" data-tone={badge.tone}>
        {badge.label}
      </strong>
      <div>
        <p>{stateText()}</p>
        {serviceOn && pairingCode && <p>{t('remote.overview.serviceValid', { code: pairingCode })}</p>}
      </div>
      <div className="workspace-card__actions">
        <a className="button" data-variant={isNextStep ? 'primary' : 'secondary'} href="#/remote">
          {t('remote.overview.enter')}
        </a>
        {stopped && (
          <Button variant="secondary" icon={<RefreshCw aria-hidden />} onClick={overview.retry}>
            {t('remote.service.retry')}
          </Button>
        )}
      </div>
    </PanelCard>
  )

  // Hoisted, so the JSX above can call it. With the service off, a ready arm gets the hint and one
  // that isn't ready the plain "off" text; `stopped` matters only while the service is on.
  function stateText() {
    if (serviceOn) return t(stopped ? 'remote.service.edgeUnreachable' : 'remote.overview.serviceOn')
    return t(isNextStep ? 'remote.service.hint' : 'remote.overview.serviceOff')
  }
}
