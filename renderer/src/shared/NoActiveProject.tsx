import { useT } from './i18n'
import { EmptyState } from './kit/layout'
import { PanelCard } from './kit/PanelCard'

/** Stands in for a screen that is about the open project. */
export function NoActiveProject() {
  const t = useT()
  return (
    <PanelCard className="no-project">
      <EmptyState title={t('workspace.empty.title')} message={t('workspace.empty.body')} />
      <a className="button" data-variant="primary" href="#/project">
        {t('workspace.goProjects')}
      </a>
    </PanelCard>
  )
}
