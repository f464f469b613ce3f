/*
 * Holds the state of the delete dialog and runs the deletion. The first confirm only moves the
 * dialog to its final step; the second one deletes. Which ids are being deleted is kept apart from
 * the dialog, so it can be closed or opened for another project meanwhile.
 */
import { useState } from 'react'
import { api } from '../../shared/api'
import { writeOrSee } from '../../shared/api/writeOrFind'
import type { AsyncAction } from '../../shared/hooks/useAsyncAction'
import { t } from '../../shared/i18n'
import { findProject } from '../../shared/project/projectList'
import type { ProjectCardViewModel } from './projectCardViewModel'

export type DeleteStep = 'first' | 'final'

/** Deletes a project with all that it holds, after two confirmations. */
export function useProjectDeleteWorkflow({ action, reload }: { action: AsyncAction; reload: () => unknown }) {
  const [deletion, setDeletion] = useState<{ target: ProjectCardViewModel; step: DeleteStep } | null>(null)
  /** Their deletion is under way, and may take long. */
  const [deletingIds, setDeletingIds] = useState<readonly string[]>([])
  // Concerns the project in the dialog only: while a is being deleted, b can still be confirmed.
  const busy = deletingIds.includes(deletion?.target.id ?? '')

  async function confirm() {
    if (!deletion || busy) return
    const { target, step } = deletion
    if (step === 'first') {
      setDeletion({ target, step: 'final' })
      return
    }
    // The second function answers from a freshly read list whether the project is gone.
    const removal = () =>
      writeOrSee(
        () => api.deleteProject(target.id),
        async () => !findProject(await api.getProjects(), target.id),
      )
    setDeletingIds((ids) => [...ids, target.id])
    const deleted = await action.run(removal, t('projects.alert.deleted'))
    // Done after a failure too, so that a dialog still open at its final step can be confirmed
    // again.
    setDeletingIds((ids) => ids.filter((id) => id !== target.id))
    if (!deleted) return
    // By now, the dialog may ask about another project.
    setDeletion((current) => (current?.target.id === target.id ? null : current))
    reload()
  }

  return {
    target: deletion?.target,
    step: deletion?.step ?? 'first',
    busy,
    begin: (target: ProjectCardViewModel) => setDeletion({ target, step: 'first' }),
    close: () => setDeletion(null),
    confirm,
  }
}
