/*
 * Asks for confirmation before an update is applied, with its version and status above a warning.
 * Only those two are used here; the busy flag and both callbacks pass straight on to
 * ConfirmDialog, which therefore needs the same prop names.
 */
import { useT } from '../../shared/i18n'
import { ConfirmDialog } from '../../shared/kit/ConfirmDialog'
import { Notice } from '../../shared/kit/layout'

interface SettingsApplyUpdateModalProps {
  version: string
  status: string
  busy: boolean
  onClose: () => void
  onConfirm: () => unknown
}

export function SettingsApplyUpdateModal({ version, status, ...dialog }: SettingsApplyUpdateModalProps) {
  const t = useT()
  return (
    <ConfirmDialog
      {...dialog}
      title={t('settings.update.applyTitle')}
      hint={t('settings.update.applyHint')}
      confirmLabel={t('settings.update.apply')}
      confirmTone="danger"
    >
      <p>
        <strong>{version}</strong>
        <br />
        {status}
      </p>
      <Notice tone="warning">{t('settings.update.applyWarning')}</Notice>
    </ConfirmDialog>
  )
}
