/*
 * Puts together the overview page: the last project, the counts, and the cloud and account cards.
 * The resources are read by one hook and turned into display text by one view model on every
 * render, while the page itself only picks between skeleton, error and content for the project
 * card. Pressing continue opens the project first and moves to the workspace only once that has
 * succeeded.
 */
import { useAsyncAction } from '../../shared/hooks/useAsyncAction'
import { useLeaveTo } from '../../shared/hooks/useLeaveTo'
import { getLanguage, useT } from '../../shared/i18n'
import { PanelCard } from '../../shared/kit/PanelCard'
import { ScreenPlaceholder } from '../../shared/kit/ScreenPlaceholder'
import { Skeleton } from '../../shared/kit/Skeleton'
import { useActionToastFeedback } from '../../shared/kit/toast'
import { openProject } from '../../shared/project/openProject'
import { projectRecordId } from '../../shared/project/projectList'
import { asRecord } from '../../shared/records/record'
import { OverviewCloudAccountSection } from './OverviewCloudAccountSection'
import { OverviewRecentProjectSection } from './OverviewRecentProjectSection'
import { OverviewStats } from './OverviewStats'
import { buildOverviewDashboardViewModel } from './overviewDashboardViewModel'
import { useOverviewResources } from './useOverviewResources'
import '../../styles/overview.css'

export function OverviewPage() {
  const t = useT()
  const leaveTo = useLeaveTo()
  const { projects, activeProject, resources } = useOverviewResources()
  const { busy, errorNotice, run } = useAsyncAction()
  useActionToastFeedback(errorNotice, '', { key: 'overview-action-feedback' })

  // A second press during an opening is ignored. When run gives back a falsy result the page stays
  // where it is, and the failure is shown by the toast fed from errorNotice.
  async function enterLastProject(projectId: string) {
    if (busy || !(await run(() => openProject(projectId)))) return
    leaveTo('#/workspace')
  }

  // Taken anew on each render, so the choice between a time of today and a full date follows the
  // clock of that render.
  const wording = { t, language: getLanguage(), now: new Date() }
  const { recentProject, stats, cloudAccount } = buildOverviewDashboardViewModel(resources, wording)
  // Only without an open project is the last one looked for in the list.
  const isNoneOpen = activeProject.value !== undefined && !projectRecordId(asRecord(activeProject.value))
  // Loading, warning and retry must belong to the read that decides the card. An unread active
  // project keeps itself as the source; an answer without an id, such as {}, hands over to the
  // list.
  const source = isNoneOpen ? projects : activeProject
  return (
    <div className="overview">
      <header>
        <h1>{t('overview.title')}</h1>
        <p>{t('overview.lede')}</p>
      </header>
      {source.loading ? (
        <PanelCard className="overview-recent" busy>
          <p className="overview-recent__kicker">{t('overview.lastProject')}</p>
          <Skeleton parts={['title', 'text', 'hint', 'control']} />
        </PanelCard>
      ) : source.value === undefined ? (
        // Neither "no projects" nor another project must ever stand for "not read".
        <ScreenPlaceholder part title={t('overview.title')} error={source.warning} onRetry={source.reload} />
      ) : (
        <OverviewRecentProjectSection project={recentProject} busy={busy} onContinue={enterLastProject} />
      )}
      <OverviewStats stats={stats} />
      <OverviewCloudAccountSection cloudAccount={cloudAccount} />
    </div>
  )
}
