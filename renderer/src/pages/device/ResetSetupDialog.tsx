/*
 * Fills ConfirmDialog with the translated reset texts and a danger tone; it keeps no state, so the
 * caller owns busy and decides in onConfirm and onClose what happens next.
 */
import { useT } from '../../shared/i18n'
import { ConfirmDialog } from '../../shared/kit/ConfirmDialog'

interface ResetSetupDialogProps {
  busy: boolean
  onClose: () => void
  onConfirm: () => unknown
}

/** Asks before anything that gives up ports, cameras and calibration. */
export function ResetSetupDialog({ busy, onClose, onConfirm }: ResetSetupDialogProps) {
  const t = useT()
  return (
    <ConfirmDialog
      title={t('device.reset.title')}
      hint={t('device.reset.hint')}
      confirmLabel={t('device.reset.action')}
      confirmTone="danger"
      busy={busy}
      onClose={onClose}
      onConfirm={onConfirm}
    >
      <p>{t('device.reset.warning')}</p>
    </ConfirmDialog>
  )
}
