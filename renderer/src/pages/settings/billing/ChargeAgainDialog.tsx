/*
 * Asks whether a purchase should be charged again, naming what is bought; the busy state and both
 * answers pass straight through to the general confirm dialog.
 */
import { useT } from '../../../shared/i18n'
import { ConfirmDialog } from '../../../shared/kit/ConfirmDialog'

interface ChargeAgainDialogProps {
  name: string
  busy: boolean
  onClose: () => void
  onConfirm: () => void
}

export function ChargeAgainDialog({ name, ...dialog }: ChargeAgainDialogProps) {
  const t = useT()
  return (
    <ConfirmDialog {...dialog} title={t('settings.chargeAgain.title')} confirmLabel={t('settings.chargeAgain.confirm')}>
      <p>{t('settings.chargeAgain.body', { name })}</p>
    </ConfirmDialog>
  )
}
