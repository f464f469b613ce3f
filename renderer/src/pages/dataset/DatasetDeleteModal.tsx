/*
 * Asks before a dataset is deleted, showing its name and task text in a danger-toned dialog. It
 * keeps no state and deletes nothing itself: the caller does that in onConfirm, reports progress
 * through busy and removes the dialog on onClose.
 */
import { Trash2 } from 'lucide-react'
import type { JsonObject } from '../../shared/api'
import { datasetDisplayName, datasetTaskText } from '../../shared/dataset'
import { useT } from '../../shared/i18n'
import { ConfirmDialog } from '../../shared/kit/ConfirmDialog'

interface DatasetDeleteModalProps {
  dataset: JsonObject
  busy: boolean
  onClose: () => void
  /**
   * The result is left open, so an async handler fits as well; it goes to ConfirmDialog untouched.
   */
  onConfirm: () => unknown
}

export function DatasetDeleteModal({ dataset, busy, onClose, onConfirm }: DatasetDeleteModalProps) {
  const t = useT()
  const name = datasetDisplayName(dataset)
  return (
    <ConfirmDialog
      title={t('data.delete.title')}
      hint={<span className="clamped">{t('data.delete.confirm', { name })}</span>}
      onClose={onClose}
      onConfirm={onConfirm}
      busy={busy}
      dismissible
      confirmTone="danger"
      confirmIcon={<Trash2 aria-hidden />}
      confirmLabel={t('common.delete')}
    >
      <p className="dataset-delete">
        <strong className="clamped">{name}</strong>
        <span className="clamped">{datasetTaskText(dataset)}</span>
      </p>
      <p>{t('data.delete.warning')}</p>
    </ConfirmDialog>
  )
}
