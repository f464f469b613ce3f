/*
 * Asks before a training job is stopped or deleted. The action picks texts and icon, and the
 * answer goes to the caller's handlers; nothing is stopped or deleted here.
 */
import { Square, Trash2 } from 'lucide-react'
import { useT } from '../../shared/i18n'
import { ConfirmDialog } from '../../shared/kit/ConfirmDialog'
import { Notice } from '../../shared/kit/layout'
import type { TrainingJobTarget } from './trainingJob'

/**
 * Keyed by the action prop, so a new action needs an entry here.
 */
const TEXTS = {
  stop: {
    title: 'model.confirm.stopTitle',
    hint: 'model.confirm.stopHint',
    warning: 'model.confirm.stopWarning',
    confirm: 'run.stop',
  },
  delete: {
    title: 'model.confirm.deleteTitle',
    hint: 'model.confirm.deleteHint',
    warning: 'model.confirm.deleteWarning',
    confirm: 'common.delete',
  },
} as const

interface ModelTrainingJobConfirmModalProps {
  action: 'stop' | 'delete'
  target: TrainingJobTarget
  /** Its model could still be fetched, and goes with it. */
  losesResult: boolean
  busy: boolean
  onClose: () => void
  onConfirm: () => void
}

export function ModelTrainingJobConfirmModal(props: ModelTrainingJobConfirmModalProps) {
  // What remains in handlers is onClose and onConfirm, spread onto the dialog last. A prop added
  // to the interface must be taken out here, or it reaches the dialog too. losesResult is shown
  // whatever the action is, so it has to be false for a stop.
  const { action, target, losesResult, busy, ...handlers } = props
  const t = useT()
  const texts = TEXTS[action]
  return (
    <ConfirmDialog
      title={t(texts.title)}
      hint={t(texts.hint)}
      confirmLabel={t(texts.confirm)}
      confirmIcon={action === 'stop' ? <Square aria-hidden /> : <Trash2 aria-hidden />}
      confirmTone="danger"
      busy={busy}
      dismissible
      {...handlers}
    >
      <p className="model-summary">
        <strong>{target.id}</strong>
        {t(target.mode === 'cloud' ? 'model.cloudJobs' : 'model.localJobs')}
      </p>
      <p>{t(texts.warning)}</p>
      {losesResult && <Notice tone="warning">{t('model.confirm.deleteLosesResult')}</Notice>}
    </ConfirmDialog>
  )
}
