/*
 * Shows the welcome credits in two places: a compact entry button, and a dialog that offers the
 * claim. Neither keeps state or sends a request. The caller hands in the benefit and learns of
 * clicks through the callbacks, and the progress and failure of a claim return as `busy` and
 * `error`. Each draws nothing when the benefit gives no reason to.
 */
import { Gift } from 'lucide-react'
import { rendererAssetUrl } from '../shared/desktop/rendererAssets'
import { useT } from '../shared/i18n'
import { Button } from '../shared/kit/Button'
import { Modal } from '../shared/kit/Modal'
import {
  isWelcomeBenefitClaimable,
  isWelcomeBenefitEntryVisible,
  type WelcomeBenefitState,
} from '../shared/welcomeBenefitState'
import { useNextStepFocus } from './useNextStepFocus'

interface WelcomeBenefitTriggerProps {
  benefit: WelcomeBenefitState | null
  onOpen: () => void
}

export function WelcomeBenefitTrigger({ benefit, onOpen }: WelcomeBenefitTriggerProps) {
  const t = useT()
  if (!isWelcomeBenefitEntryVisible(benefit)) return null
  return (
    <Button
      className="welcome-entry"
      variant="secondary"
      compact
      icon={<Gift aria-hidden />}
      title={t('welcome.entry')}
      onClick={onOpen}
    >
      <span>{t('welcome.entry')}</span>
    </Button>
  )
}

interface WelcomeBenefitReminderProps {
  benefit: WelcomeBenefitState | null
  busy: boolean
  /**
   * Empty while there is nothing to tell; otherwise it is announced inside the dialog, which stays
   * open.
   */
  error: string
  /** Whether it is known in which currency to claim. */
  regionReady?: boolean
  unasked?: boolean
  /**
   * Serves the "later" button as well as closing the modal itself.
   */
  onLater: () => void
  onOpenClaim: () => void
}

export function WelcomeBenefitReminder({
  benefit,
  busy,
  error,
  regionReady = true,
  unasked,
  onLater,
  onOpenClaim,
}: WelcomeBenefitReminderProps) {
  const t = useT()
  const nextStep = useNextStepFocus(busy)
  const claimable = isWelcomeBenefitClaimable(benefit)
  // A benefit that cannot be claimed still gets the dialog if its provider is unavailable, with
  // other texts and a disabled claim button.
  if (!benefit || !(claimable || benefit.providerUnavailable)) return null
  // The reported amount is shown only with a claimable benefit; otherwise the text for "unknown"
  // takes its place.
  const credits = claimable ? String(benefit.credits) : t('common.unknown')
  // A missing region blocks the claim but not the offer: title and amount stay, the claim button
  // is disabled, and the autofocus mark moves to "later". Callers that leave `regionReady` out are
  // not held back.
  const mayClaim = claimable && regionReady
  return (
    <Modal
      className="welcome-reminder"
      title={
        <>
          <img src={rendererAssetUrl('welcome-gift.svg')} alt="" />
          {t(claimable ? 'welcome.title' : 'welcome.page.unavailableTitle')}
        </>
      }
      hint={
        <>
          <span className="welcome-reminder__amount">
            <strong>{credits}</strong> {t('common.credits')}
          </span>{' '}
          {claimable ? t('welcome.creditsDescription', { credits }) : t('welcome.page.providerUnavailableDescription')}
        </>
      }
      onClose={onLater}
      unasked={unasked}
      footer={
        <>
          <Button variant="secondary" data-autofocus={!mayClaim || undefined} onClick={onLater}>
            {t('welcome.later')}
          </Button>
          <Button
            ref={nextStep}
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
      {error && <p role="alert">{error}</p>}
    </Modal>
  )
}
