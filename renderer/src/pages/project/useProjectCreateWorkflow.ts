import { useEffect, useRef, useState } from 'react'
import { api } from '../../shared/api'
import { trackAnalyticsEvent } from '../../shared/desktop/analytics'
import { routeQueryValue } from '../../shared/desktop/routeQuery'
import type { AsyncAction } from '../../shared/hooks/useAsyncAction'
import { useLeaveTo } from '../../shared/hooks/useLeaveTo'
import { t } from '../../shared/i18n'
import { pushToast } from '../../shared/kit/toast'
import { openProject } from '../../shared/project/openProject'
import type { ProjectPurpose } from '../../shared/project/project'
import { projectList, projectRecordId } from '../../shared/project/projectList'
import { asRecord, type JsonObject } from '../../shared/records/record'

const NOTHING_TYPED = { name: '', description: '', purpose: 'ai_training' as ProjectPurpose }

interface Dependencies {
  action: AsyncAction
  /** As the backend last listed them. */
  projects: unknown
  reload: () => unknown
}

interface Try {
  sent: ReturnType<typeof newProject> | null
  createdId: string
  /** The one that the backend has answered with. One that was found by its name may be somebody else's. */
  ownId: string
  idsBefore: Set<string>
}

const nothingTried = (): Try => ({ sent: null, createdId: '', ownId: '', idsBefore: new Set() })

const newProject = ({ name, description, purpose }: typeof NOTHING_TYPED) => ({
  name: name.trim(),
  description: description.trim(),
  // Its arms are chosen in its own device setup.
  robot_model: '',
  project_type: purpose,
})

/** Outlives the screen, which begins anew when the backend has returned. */
let typed = NOTHING_TYPED

/** Creates a project and opens it. What was typed outlives a cancelled dialog. */
export function useProjectCreateWorkflow({ action, projects, reload }: Dependencies) {
  const [shown, setShown] = useState(isCreateRequested)
  const [values, setValues] = useState(typed)
  const leaveTo = useLeaveTo()
  /** Somebody still looks at the dialog whose answer this is. */
  const awaited = useRef(false)
  // The last try, which may have left a project behind that only needs to be opened.
  const lastTry = useRef(nothingTried())

  useEffect(() => {
    // Once is enough: the way back must not ask again.
    if (isCreateRequested()) window.history.replaceState(null, '', '#/project')
    return () => {
      awaited.current = false
    }
  }, [])

  function type(next: typeof typed) {
    typed = next
    setValues(next)
  }

  async function submit() {
    const project = newProject(values)
    const { name } = project
    if (!name) pushToast(t('projects.modal.name'), 'warning')
    if (!name || action.busy) return
    const isSameDialog = awaited.current
    if (!isSameDialog && lastTry.current.sent?.name !== name) lastTry.current = nothingTried()
    const attempt = lastTry.current
    awaited.current = true
    const findCreated = (list: unknown, name: string) => {
      const listed = projectList(list).filter((project) => project.name === name)
      return listed.map(projectRecordId).find((id) => id && !attempt.idsBefore.has(id)) ?? ''
    }
    const createProject = async () => {
      try {
        attempt.ownId = await sendProject(project)
        return attempt.ownId
      } catch (error) {
        const id = findCreated(await api.getProjects().catch(() => null), name)
        if (!id) throw error
        return id
      }
    }
    const created = await action.run(async () => {
      if (attempt.sent) {
        attempt.createdId = findCreated(await api.getProjects(), attempt.sent.name)
      } else {
        // The list on the screen can be older: somebody else's project of this name would pass for the new one.
        const before = await api.getProjects().catch(() => projects)
        attempt.idsBefore = new Set(projectList(before).map(projectRecordId))
      }
      if (attempt.createdId && JSON.stringify(attempt.sent) !== JSON.stringify(project)) {
        // Its purpose can't be changed any more, and nobody has been in it: it gives way to what is wanted by now.
        if (isSameDialog && attempt.createdId === attempt.ownId) await api.deleteProject(attempt.createdId)
        attempt.idsBefore.add(attempt.createdId)
        attempt.createdId = ''
      }
      attempt.sent = project
      attempt.createdId ||= await createProject()
      if (!awaited.current) return
      await openProject(attempt.createdId)
    })
    reload()
    // By now, the next project may have been typed.
    if (created && typed === values) type(NOTHING_TYPED)
    if (!created || !awaited.current) return
    setShown(false)
    trackAnalyticsEvent('project_create', {
      project_id: attempt.createdId,
      project_type: values.purpose,
      success: true,
    })
    leaveTo('#/workspace')
  }

  async function sendProject(project: JsonObject): Promise<string> {
    const id = projectRecordId(asRecord(await api.createProject(project)))
    if (!id) throw new Error(t('projects.alert.createdMissingId'))
    return id
  }

  return {
    shown,
    values,
    show: () => setShown(true),
    close() {
      awaited.current = false
      setShown(false)
    },
    change: (part: Partial<typeof typed>) => type({ ...typed, ...part }),
    submit,
  }
}

/** Whether the link to this screen asked for a new project. */
const isCreateRequested = () => routeQueryValue('create') === '1'
