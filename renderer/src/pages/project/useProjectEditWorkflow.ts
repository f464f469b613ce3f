/*
 * Holds what is typed in the edit dialog and saves it. Beginning copies a card into the typed
 * values, and submitting trims and checks them, saves, and only then closes the dialog and reloads
 * the list.
 */
import { api } from '../../shared/api'
import { saveOrFind } from '../../shared/api/writeOrFind'
import type { AsyncAction } from '../../shared/hooks/useAsyncAction'
import { useTyped } from '../../shared/hooks/useTyped'
import { t } from '../../shared/i18n'
import { pushToast } from '../../shared/kit/toast'
import { findProject } from '../../shared/project/projectList'
import type { ProjectDetails } from './ProjectFormModal'
import type { ProjectCardViewModel } from './projectCardViewModel'

interface Dependencies {
  action: AsyncAction
  cards: readonly ProjectCardViewModel[]
  reload: () => unknown
}

/** Changes a project's name and description. */
export function useProjectEditWorkflow({ action, cards, reload }: Dependencies) {
  const [values, setValues] = useTyped<(ProjectDetails & { id: string }) | null>('project', () => null)

  async function submit() {
    if (!values || action.busy) return
    const { id } = values
    const name = values.name.trim()
    // Case does not count: blocks collides with another card's Blocks. The project's own card is
    // left out, so it can keep its name or change just the case.
    const isTaken = cards.some((card) => card.id !== id && card.name.toLowerCase() === name.toLowerCase())
    if (!name || isTaken) {
      pushToast(t(name ? 'common.nameDuplicate' : 'projects.modal.name'), 'warning')
      return
    }
    const changes = { name, description: values.description.trim() }
    const save = () =>
      saveOrFind(
        changes,
        () => api.updateProject(id, changes),
        async () => findProject(await api.getProjects(), id),
      )
    // After a failure the dialog stays open with what was typed.
    if (!(await action.run(save, t('projects.alert.saved.edit')))) return
    // By now, another project may be open in the dialog, or more have been typed.
    setValues((current) => (current === values ? null : current))
    reload()
  }

  return {
    /** Null while no project is being edited. */
    values,
    // Starts from descriptionValue, because description would put the dash that stands for a
    // missing text into the field.
    begin: ({ id, name, descriptionValue }: ProjectCardViewModel) =>
      setValues({ id, name, description: descriptionValue }),
    // A change that arrives after closing finds null and leaves it, so it cannot open the dialog
    // again.
    change: (part: Partial<ProjectDetails>) => setValues((current) => current && { ...current, ...part }),
    close: () => setValues(null),
    submit,
  }
}
