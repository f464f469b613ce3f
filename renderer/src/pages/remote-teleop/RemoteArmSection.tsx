/*
 * Draws the arm's state as a card with a badge, labelled rows and joint angles. The texts arrive
 * finished in the view model; only the badge's tone and the mark on the estop row are worked out
 * here.
 */
import { RefreshCw } from 'lucide-react'
import { ARM_TONES } from '../../shared/arms/armTones'
import { useT } from '../../shared/i18n'
import { Button } from '../../shared/kit/Button'
import { CardHeader } from '../../shared/kit/CardHeader'
import { PanelCard } from '../../shared/kit/PanelCard'
import type { RemoteArmSectionViewModel } from './remoteArmViewModel'

interface RemoteArmSectionProps {
  arm: RemoteArmSectionViewModel
  /** Present once the arm's state is no longer read. */
  onRetry?: () => unknown
}

/**
 * Connected and ready share a tone, so only the label tells them apart. The lookup has no
 * fallback: a new badge tone needs an entry here.
 */
const TONES = { connected: ARM_TONES.live, ready: ARM_TONES.live, muted: ARM_TONES.unknown } as const

export function RemoteArmSection({ arm, onRetry }: RemoteArmSectionProps) {
  const t = useT()
  // React writes data-fault out as text, so rows without a fault carry the value false, and a
  // style has to ask for true.
  return (
    <PanelCard className="remote-arm">
      <CardHeader title={t('remote.arm.statusTitle')}>
        <span className="status-badge" data-tone={TONES[arm.badgeTone]}>
          {arm.badgeLabel}
        </span>
      </CardHeader>
      <dl className="remote-arm__rows">
        {arm.rows.map(({ key, label, value }) => (
          <div key={key}>
            <dt>{label}</dt>
            <dd data-fault={key === 'estop' && arm.faulted}>{value}</dd>
          </div>
        ))}
      </dl>
      {onRetry && (
        <Button variant="secondary" icon={<RefreshCw aria-hidden />} onClick={onRetry}>
          {t('remote.service.retry')}
        </Button>
      )}
      {arm.joints.length > 0 && (
        <dl className="remote-arm__joints">
          {arm.joints.map(({ key, name, angle }) => (
            <div key={key}>
              <dt>{name}</dt>
              <dd>{angle}</dd>
            </div>
          ))}
        </dl>
      )}
    </PanelCard>
  )
}
