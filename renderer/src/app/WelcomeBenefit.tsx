import { Gift } from 'lucide-react'
import { Button } from '../shared/Button'
import { useT } from '../shared/i18n'
import { Modal } from '../shared/Modal'
import {
  isWelcomeBenefitClaimable,
  isWelcomeBenefitEntryVisible,
  type WelcomeBenefitState,
} from '../shared/welcomeBenefitState'

interface WelcomeBenefitTriggerProps {
  benefit: WelcomeBenefitState | null
  onOpen: () => void
}

export function WelcomeBenefitTrigger({ benefit, onOpen }: WelcomeBenefitTriggerProps) {
  const t = useT()
  if (!isWelcomeBenefitEntryVisible(benefit)) return null
  return (
    <Button variant="secondary" compact icon={<Gift aria-hidden />} onClick={onOpen}>
      {t('welcome.entry')}
    </Button>
  )
}

interface WelcomeBenefitReminderProps {
  benefit: WelcomeBenefitState | null
  busy: boolean
  error: string
  /** Whether it is known in which currency to claim. */
  regionReady?: boolean
  onLater: () => void
  onOpenClaim: () => void
}

export function WelcomeBenefitReminder({
  benefit,
  busy,
  error,
  regionReady = true,
  onLater,
  onOpenClaim,
}: WelcomeBenefitReminderProps) {
  const t = useT()
  const claimable = isWelcomeBenefitClaimable(benefit)
  if (!benefit || !(claimable || benefit.providerUnavailable)) return null
  const credits = claimable ? String(benefit.credits) : t('common.unknown')
  const mayClaim = claimable && regionReady
  return (
    <Modal
      className="welcome-reminder"
      title={
        <>
          <Gift aria-hidden />
          {t(claimable ? 'welcome.title' : 'welcome.page.unavailableTitle')}
        </>
      }
      hint={
        <>
          <span className="welcome-reminder__amount">
            <strong>{credits}</strong> {t('common.credits')}
          </span>
          {claimable ? t('welcome.creditsDescription', { credits }) : t('welcome.page.providerUnavailableDescription')}
        </>
      }
      onClose={onLater}
      footer={
        <>
          <Button variant="secondary" data-autofocus={!mayClaim || undefined} onClick={onLater}>
            {t('welcome.later')}
          </Button>
          <Button
            variant="primary"
            busy={busy}
            disabled={!mayClaim}
            data-autofocus={mayClaim || undefined}
            onClick={onOpenClaim}
          >
            {t(busy ? 'welcome.claiming' : 'welcome.claimNow')}
          </Button>
        </>
      }
    >
      {error && (
        <p className="welcome-reminder__error" role="alert">
          {error}
        </p>
      )}
    </Modal>
  )
}
