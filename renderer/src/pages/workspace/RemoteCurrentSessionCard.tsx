/*
 * Shows whether a remote operator is connected at the moment. The flags of the overview choose a
 * badge for the header and, apart from it, a body: the session's details, a note that the service
 * can't be reached, or a "no session" text. A service that waits for a connection and one that is
 * off share that last body, so the badge is what tells them apart.
 */
import { ARM_TONES } from '../../shared/arms/armTones'
import { useT } from '../../shared/i18n'
import { CardHeader } from '../../shared/kit/CardHeader'
import { PanelCard } from '../../shared/kit/PanelCard'
import type { RemoteOverview } from './useRemoteOverview'

export function RemoteCurrentSessionCard({ overview }: { overview: RemoteOverview }) {
  const t = useT()
  const { connected, serviceOn, deviceId, stopped } = overview
  // With the service off, `stopped` alone makes nothing unknown.
  const isUnknown = serviceOn && stopped
  // The first match wins: on, not stopped and not connected gives the waiting badge.
  const badge = isUnknown
    ? { label: t('common.unavailable'), tone: ARM_TONES.unknown }
    : connected
      ? { label: t('remote.status.badge.connected'), tone: ARM_TONES.live }
      : serviceOn
        ? { label: t('remote.overview.waitingConnection'), tone: ARM_TONES.live }
        : { label: t('remote.status.badge.idle'), tone: ARM_TONES.rest }
  return (
    <PanelCard>
      <CardHeader eyebrow="CURRENT SESSION" title={t('remote.overview.currentSession')}>
        <span className="status-badge" data-tone={badge.tone}>
          {badge.label}
        </span>
      </CardHeader>
      {connected ? (
        <dl className="workspace-arm__config">
          <div>
            <dt>{t('remote.session.operator')}</dt>
            <dd>{t('remote.session.operatorMasked')}</dd>
          </div>
          <div>
            <dt>{t('remote.session.webId')}</dt>
            <dd>{deviceId || '—'}</dd>
          </div>
        </dl>
      ) : isUnknown ? (
        <p>{t('remote.service.edgeUnreachable')}</p>
      ) : (
        <div>
          <strong>{t('remote.overview.noSessionTitle')}</strong>
          <p>{t('remote.overview.noSessionBody')}</p>
        </div>
      )}
    </PanelCard>
  )
}
