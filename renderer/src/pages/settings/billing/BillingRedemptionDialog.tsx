/*
 * Asks for a benefit code and sends it through the redemption it is given, which also holds the
 * typed text. The dialog closes itself only when that call reports success.
 */
import { useT } from '../../../shared/i18n'
import { Button } from '../../../shared/kit/Button'
import { submitOnEnter } from '../../../shared/kit/keyboard'
import { Modal } from '../../../shared/kit/Modal'
import type { useBillingRedemption } from './useBillingRedemption'

/**
 * Taken from the hook's return type, so the dialog follows the hook without a second description.
 */
export type Redemption = ReturnType<typeof useBillingRedemption>

interface BillingRedemptionDialogProps {
  redemption: Redemption
  disabled: boolean
  onClose: () => void
}

/** Stays open with the code until the code is accepted. */
export function BillingRedemptionDialog({ redemption, disabled, onClose }: BillingRedemptionDialogProps) {
  const t = useT()
  // Spaces alone do not count as a code.
  const incomplete = disabled || !redemption.code.trim()

  async function redeem() {
    // Enter in the field calls this directly and passes by the disabled button, so the condition
    // is checked here too. Otherwise Enter could send a code twice while the first try is running.
    if (!incomplete && (await redemption.redeemBillingBenefitCode())) onClose()
  }

  return (
    <Modal
      title={t('settings.benefits.redeemTitle')}
      hint={t('settings.benefits.redeemHint')}
      onClose={onClose}
      footer={
        <>
          <Button variant="secondary" onClick={onClose}>
            {t('common.cancel')}
          </Button>
          <Button variant="primary" disabled={incomplete} onClick={redeem}>
            {t('settings.benefits.redeem')}
          </Button>
        </>
      }
    >
      <input
        data-autofocus
        aria-label={t('settings.benefits.redeemPlaceholder')}
        placeholder={t('settings.benefits.redeemPlaceholder')}
        maxLength={256}
        autoComplete="off"
        spellCheck={false}
        readOnly={disabled}
        value={redemption.code}
        onChange={(event) => redemption.change(event.currentTarget.value)}
        onKeyDown={(event) => submitOnEnter(event, redeem)}
      />
    </Modal>
  )
}
