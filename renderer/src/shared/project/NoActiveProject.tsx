import { api } from '../api'
import { useResource } from '../hooks/useResource'
import { useT } from '../i18n'
import { PanelCard } from '../kit/PanelCard'
import { asRecord } from '../records/record'
import { projectRecordId } from './projectList'

/** Stands in for a screen that is about the open project. */
export function NoActiveProject() {
  const t = useT()
  return (
    <PanelCard className="no-project">
      <div className="empty-state">
        <h1>{t('workspace.empty.title')}</h1>
        <p>{t('workspace.empty.body')}</p>
      </div>
      <a className="button" data-variant="primary" href="#/project">
        {t('workspace.goProjects')}
      </a>
    </PanelCard>
  )
}

/** Whether the backend has said that no project is open; without its word there may be one. */
export function useIsWithoutProject(): boolean {
  const { status, data } = useResource(api.getActiveProject, [])
  return status === 'ready' && !projectRecordId(asRecord(data))
}
