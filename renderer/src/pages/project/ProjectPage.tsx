/*
 * Shows the projects as a grid of cards and hosts the dialogs that create, edit and delete them.
 * The project list, the setup and the active project are read separately and merged into cards;
 * the list alone decides whether the grid or a placeholder is drawn. The dialogs' state lives in
 * the workflow hooks, which each get their own action and a silent reload, so a change reaches the
 * grid through a fresh read. Opening a project is handled here, and the latest request wins.
 */
import { useRef, useState } from 'react'
import { api } from '../../shared/api'
import { useLeaveTo } from '../../shared/hooks/useLeaveTo'
import { useResource } from '../../shared/hooks/useResource'
import { useT } from '../../shared/i18n'
import { ErrorNotice } from '../../shared/kit/layout'
import { ScreenPlaceholder } from '../../shared/kit/ScreenPlaceholder'
import { openProject } from '../../shared/project/openProject'
import { projectRecordId } from '../../shared/project/projectList'
import { asRecord } from '../../shared/records/record'
import { useToldAction } from '../../shared/useToldAction'
import { ProjectDeleteModal } from './ProjectDeleteModal'
import { ProjectFormModal } from './ProjectFormModal'
import { ProjectGridSection } from './ProjectGridSection'
import { ProjectHeader } from './ProjectHeader'
import { buildProjectCardViewModels, type ProjectCardViewModel } from './projectCardViewModel'
import { useProjectCreateWorkflow } from './useProjectCreateWorkflow'
import { useProjectDeleteWorkflow } from './useProjectDeleteWorkflow'
import { useProjectEditWorkflow } from './useProjectEditWorkflow'
import '../../styles/project.css'

export function ProjectPage() {
  const t = useT()
  const leaveTo = useLeaveTo()
  // Fails without the list itself: "no projects" must never stand for "not read".
  const { status, data: projects, error, reload } = useResource(api.getProjects, [])
  // These only name the arms of one project, and so hold nothing back.
  const setup = asRecord(useResource(api.getSetup, []).data)
  const activeProject = asRecord(useResource(api.getActiveProject, []).data)
  // Each has its own: deleting many datasets takes long, and nothing else waits for it.
  const opening = useToldAction('project-open')
  const creating = useToldAction('project-create')
  const saving = useToldAction('project-edit')
  const deleting = useToldAction('project-delete')

  // The wanted project is kept twice: the state draws its card as opening, while the ref can be
  // read by a call of enterProject that is still waiting and would otherwise see only the value of
  // its own render.
  const [openingId, setOpeningId] = useState('')
  const wantedId = useRef('')
  const cards = buildProjectCardViewModels(projects, setup, activeProject, t)
  // The active project counts only if its card is in the list, and a card without an id never
  // matches. With no match this is empty, and the header then presents creating as the next step.
  const activeId = cards.find(({ id }) => id && id === projectRecordId(activeProject))?.id ?? ''
  const reloadSilently = () => reload({ silent: true })
  const creation = useProjectCreateWorkflow({ action: creating, reload: reloadSilently })
  const editing = useProjectEditWorkflow({ action: saving, cards, reload: reloadSilently })
  const deletion = useProjectDeleteWorkflow({ action: deleting, reload: reloadSilently })

  async function enterProject({ id }: ProjectCardViewModel) {
    // While one hangs, another can still be opened.
    if (id === wantedId.current) return
    // Set before the first wait, so that an older call finds itself replaced: open a, then b, and
    // when a answers, the ref holds b and the call for a ends without leaving the screen.
    wantedId.current = id
    setOpeningId(id)
    const opened = await opening.run(() =>
      openProject(id).catch((error) => {
        // Nobody waits any more for one that another has replaced.
        if (id === wantedId.current) throw error
      }),
    )
    // A replaced call stops here, even where its failure was swallowed above. Clearing the ids is
    // left to the call that took over.
    if (id !== wantedId.current) return
    // Cleared after a failure too; otherwise the check at the top would turn away a second try at
    // the same project.
    wantedId.current = ''
    setOpeningId('')
    if (opened) leaveTo('#/workspace')
  }

  // This must stay below the hooks, as React needs them in the same order at each render. An error
  // that comes while the list is ready is shown above the grid instead.
  if (status !== 'ready') return <ScreenPlaceholder title={t('projects.title')} error={error} onRetry={reload} />
  return (
    <div className="project">
      <ProjectHeader showCreate={cards.length > 0} isNextStep={!activeId} onCreate={creation.show} />
      <ErrorNotice error={error} />
      <ProjectGridSection
        projects={cards}
        activeId={activeId}
        openingId={openingId}
        onEdit={editing.begin}
        onDelete={deletion.begin}
        onOpen={enterProject}
        onCreate={creation.show}
      />
      {creation.shown && (
        <ProjectFormModal
          title={t('projects.modal.title')}
          hint={t('projects.modal.hint')}
          cancelLabel={t('projects.modal.cancel')}
          submitLabel={t('projects.modal.submit')}
          busy={creating.busy}
          values={creation.values}
          purpose={creation.values.purpose}
          onChange={creation.change}
          onClose={creation.close}
          onSubmit={creation.submit}
        />
      )}
      {editing.values && (
        <ProjectFormModal
          title={t('projects.edit.title')}
          hint={t('projects.edit.hint')}
          cancelLabel={t('common.cancel')}
          submitLabel={t('common.save')}
          busy={saving.busy}
          values={editing.values}
          onChange={editing.change}
          onClose={editing.close}
          onSubmit={editing.submit}
        />
      )}
      {deletion.target && (
        <ProjectDeleteModal
          key={deletion.step}
          project={deletion.target}
          step={deletion.step}
          busy={deletion.busy}
          onClose={deletion.close}
          onConfirm={deletion.confirm}
        />
      )}
    </div>
  )
}
