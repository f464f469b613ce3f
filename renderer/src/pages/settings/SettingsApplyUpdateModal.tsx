import { ConfirmDialog } from '../../shared/ConfirmDialog'
import { useT } from '../../shared/i18n'
import { Notice } from '../../shared/layout'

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
