import { useState } from 'react'
import { api } from '../../shared/api'
import { writeOrSee } from '../../shared/api/writeOrFind'
import type { AsyncAction } from '../../shared/hooks/useAsyncAction'
import { t } from '../../shared/i18n'
import { findProject } from '../../shared/projectList'
import type { ProjectCardViewModel } from './projectCardViewModel'

export type DeleteStep = 'first' | 'final'

/** Deletes a project with all that it holds, after two confirmations. */
export function useProjectDeleteWorkflow({ action, reload }: { action: AsyncAction; reload: () => unknown }) {
  const [deletion, setDeletion] = useState<{ target: ProjectCardViewModel; step: DeleteStep } | null>(null)

  async function confirm() {
    if (!deletion || action.busy) return
    const { target, step } = deletion
    if (step === 'first') {
      setDeletion({ target, step: 'final' })
      return
    }
    const removal = () =>
      writeOrSee(
        () => api.deleteProject(target.id),
        async () => !findProject(await api.getProjects(), target.id),
      )
    if (!(await action.run(removal, t('projects.alert.deleted')))) return
    // By now, the dialog may ask about another project.
    setDeletion((current) => (current?.target === target ? null : current))
    reload()
  }

  return {
    target: deletion?.target,
    step: deletion?.step ?? 'first',
    begin: (target: ProjectCardViewModel) => setDeletion({ target, step: 'first' }),
    close: () => setDeletion(null),
    confirm,
  }
}
