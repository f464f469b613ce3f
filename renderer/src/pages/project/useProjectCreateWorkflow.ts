import { useState } from 'react'
import { api } from '../../shared/api'
import { trackAnalyticsEvent } from '../../shared/desktop/analytics'
import { setupRobotModel } from '../../shared/device/setup'
import type { AsyncAction } from '../../shared/hooks/useAsyncAction'
import { useLeaveTo } from '../../shared/hooks/useLeaveTo'
import { t } from '../../shared/i18n'
import { pushToast } from '../../shared/kit/toast'
import type { ProjectPurpose, ProjectRecord } from '../../shared/project'
import { notifyActiveProjectChanged } from '../../shared/projectEvents'
import { projectRecordId } from '../../shared/projectList'
import { asRecord } from '../../shared/records/record'

const NOTHING_TYPED = { name: '', description: '', purpose: 'ai_training' as ProjectPurpose }

interface Dependencies {
  action: AsyncAction
  setup: ProjectRecord
  reload: () => unknown
}

/** Creates a project and opens it. What was typed outlives a cancelled dialog. */
export function useProjectCreateWorkflow({ action, setup, reload }: Dependencies) {
  const [shown, setShown] = useState(projectShouldOpenCreateModal)
  const [values, setValues] = useState(NOTHING_TYPED)
  const leaveTo = useLeaveTo()

  async function submit() {
    const name = values.name.trim()
    if (!name) pushToast(t('projects.modal.name'), 'warning')
    if (!name || action.busy) return
    const robotModel = setupRobotModel(setup, 'K330 DM')
    let projectId = ''
    const created = await action.run(async () => {
      const project = await api.createProject({
        name,
        description: values.description.trim(),
        robot_model: robotModel,
        project_type: values.purpose,
      })
      projectId = projectRecordId(asRecord(project))
      if (!projectId) throw new Error(t('projects.alert.createdMissingId'))
      await api.openProject(projectId)
      notifyActiveProjectChanged(projectId)
    })
    if (!created) return
    setShown(false)
    setValues(NOTHING_TYPED)
    reload()
    trackAnalyticsEvent('project_create', {
      project_id: projectId,
      project_type: values.purpose,
      robot_model: robotModel,
      success: true,
    })
    pushToast(t('projects.alert.created'))
    leaveTo('#/workspace')
  }

  return {
    shown,
    values,
    show: () => setShown(true),
    close: () => setShown(false),
    change: (part: Partial<typeof values>) => setValues((current) => ({ ...current, ...part })),
    submit,
  }
}

export function projectShouldOpenCreateModal(): boolean {
  const query = window.location.hash.replace(/^[^?]*/, '')
  return new URLSearchParams(query).get('create') === '1'
}
