/*
 * Shows the question for one of two steps of deleting a project and reports the user's answer. It
 * holds no state: the caller owns the step and the busy flag, and has to move from the first step
 * to the final one when onConfirm fires. The same onConfirm therefore means "go on" in the first
 * step and "delete" in the last.
 */
import { Trash2 } from 'lucide-react'
import { useT } from '../../shared/i18n'
import { ConfirmDialog } from '../../shared/kit/ConfirmDialog'
import { Notice } from '../../shared/kit/layout'
import type { ProjectCardViewModel } from './projectCardViewModel'
import type { DeleteStep } from './useProjectDeleteWorkflow'

interface ProjectDeleteModalProps {
  project: ProjectCardViewModel
  step: DeleteStep
  busy: boolean
  onClose: () => void
  onConfirm: () => void
}

/** Asks one question; each step is a dialog of its own. */
export function ProjectDeleteModal({ project, step, busy, onClose, onConfirm }: ProjectDeleteModalProps) {
  const t = useT()

  const { name, description, robotModel, resourceCount, datasetCount, modelCount } = project
  // Any step other than 'first' gets the final texts, so a third step would need a branch of its
  // own here.
  const texts =
    step === 'first'
      ? {
          title: t('projects.delete.title'),
          hint: t('projects.delete.confirm', { name }),
          warning: t('projects.delete.warning'),
          confirmLabel: t('projects.delete.continue'),
        }
      : {
          title: t('projects.delete.finalTitle'),
          hint: t('projects.delete.finalConfirm', { name }),
          warning: t('projects.delete.finalWarning'),
          confirmLabel: t('projects.delete.finalAction'),
        }
  // The dialog stays dismissible while busy, so a deletion that takes long does not lock the user
  // in. Closing it only calls onClose; nothing here cancels the request.
  return (
    <ConfirmDialog
      title={texts.title}
      hint={<span className="clamped">{texts.hint}</span>}
      confirmLabel={texts.confirmLabel}
      confirmTone="danger"
      confirmIcon={<Trash2 aria-hidden />}
      busy={busy}
      dismissible
      onClose={onClose}
      onConfirm={onConfirm}
    >
      <div className="project-delete__summary">
        <strong className="clamped">{name}</strong>
        <p className="clamped">{description}</p>
        <small>
          {t('projects.card.deleteMeta', {
            model: robotModel || '—',
            resources: resourceCount,
            datasets: datasetCount,
            models: modelCount,
          })}
        </small>
      </div>
      <Notice tone={step === 'first' ? 'warning' : 'bad'}>{texts.warning}</Notice>
    </ConfirmDialog>
  )
}
