import { useEffect, useRef, useState } from 'react'
import { api } from '../../shared/api'
import { writeOrFind } from '../../shared/api/writeOrFind'
import { trackAnalyticsEvent } from '../../shared/desktop/analytics'
import { routeQueryValue } from '../../shared/desktop/routeQuery'
import type { AsyncAction } from '../../shared/hooks/useAsyncAction'
import { useLeaveTo } from '../../shared/hooks/useLeaveTo'
import { t } from '../../shared/i18n'
import { pushToast } from '../../shared/kit/toast'
import { openProject } from '../../shared/project/openProject'
import { type ProjectPurpose, type ProjectRecord, projectPurpose } from '../../shared/project/project'
import { projectList, projectRecordId } from '../../shared/project/projectList'
import { asRecord, type JsonObject, str } from '../../shared/records/record'

const NOTHING_TYPED = { name: '', description: '', purpose: 'ai_training' as ProjectPurpose }

interface Dependencies {
  action: AsyncAction
  reload: () => unknown
}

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
export function useProjectCreateWorkflow({ action, reload }: Dependencies) {
  const [shown, setShown] = useState(isCreateRequested)
  const [values, setValues] = useState(typed)
  const leaveTo = useLeaveTo()
  /** Somebody still looks at the dialog whose answer this is. */
  const awaited = useRef(false)
  /** The projects before a name was first sent: one of that name that is new since then only needs to be opened. */
  const idsBefore = useRef(new Map<string, string[]>())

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
    awaited.current = true
    let id = ''
    const created = await action.run(async () => {
      id = await findOrCreate(project)
      if (awaited.current) await openProject(id)
    })
    reload()
    // By now, the next project may have been typed.
    if (created && typed === values) type(NOTHING_TYPED)
    if (!created || !awaited.current) return
    setShown(false)
    trackAnalyticsEvent('project_create', {
      project_id: id,
      project_type: values.purpose,
      success: true,
    })
    leaveTo('#/workspace')
  }

  async function findOrCreate(project: ReturnType<typeof newProject>): Promise<string> {
    const { name, description, project_type } = project
    // The list on the screen can be older: somebody else's project of this name would pass for the new one.
    const listed = await api
      .getProjects()
      .then(projectList)
      .catch(() => null)
    const before = idsBefore.current.get(name) ?? listed?.map(projectRecordId)
    if (before) idsBefore.current.set(name, before)
    const isOwn = (one: ProjectRecord) =>
      one.name === name && projectPurpose(one) === project_type && before?.includes(projectRecordId(one)) === false
    const waiting = listed?.find(isOwn)
    if (!waiting) {
      return writeOrFind(
        () => create(project),
        async () => {
          const created = projectList(await api.getProjects()).find(isOwn)
          return created && projectRecordId(created)
        },
      )
    }
    const id = projectRecordId(waiting)
    if (str(waiting.description, '') !== description) await api.updateProject(id, { name, description })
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

async function create(project: JsonObject): Promise<string> {
  const id = projectRecordId(asRecord(await api.createProject(project)))
  if (!id) throw new Error(t('projects.alert.createdMissingId'))
  return id
}

/** Whether the link to this screen asked for a new project. */
const isCreateRequested = () => routeQueryValue('create') === '1'
