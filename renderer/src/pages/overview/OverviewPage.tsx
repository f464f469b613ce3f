import { useAsyncAction } from '../../shared/hooks/useAsyncAction'
import { useLeaveTo } from '../../shared/hooks/useLeaveTo'
import { getLanguage, useT } from '../../shared/i18n'
import { ScreenPlaceholder } from '../../shared/kit/ScreenPlaceholder'
import { useActionToastFeedback } from '../../shared/kit/toast'
import { openProject } from '../../shared/openProject'
import { OverviewCloudAccountSection } from './OverviewCloudAccountSection'
import { OverviewRecentProjectSection } from './OverviewRecentProjectSection'
import { OverviewStats } from './OverviewStats'
import { buildOverviewDashboardViewModel } from './overviewDashboardViewModel'
import { useOverviewResources } from './useOverviewResources'
import '../../styles/overview.css'

export function OverviewPage() {
  const t = useT()
  const leaveTo = useLeaveTo()
  const { projects, others } = useOverviewResources()
  const { status, data, error, reload } = projects
  const { busy, errorNotice, run } = useAsyncAction()
  useActionToastFeedback(errorNotice, '', { key: 'overview-action-feedback' })

  async function enterLastProject(projectId: string) {
    if (busy || !(await run(() => openProject(projectId)))) return
    leaveTo('#/workspace')
  }

  if (status !== 'ready') return <ScreenPlaceholder title={t('overview.title')} error={error} onRetry={reload} />
  const wording = { t, language: getLanguage(), now: new Date() }
  const { recentProject, stats, cloudAccount } = buildOverviewDashboardViewModel({ ...data, ...others }, wording)
  return (
    <div className="overview">
      <header>
        <h1>{t('overview.title')}</h1>
        <p>{t('overview.lede')}</p>
      </header>
      <OverviewRecentProjectSection project={recentProject} busy={busy} onContinue={enterLastProject} />
      <OverviewStats stats={stats} />
      <OverviewCloudAccountSection cloudAccount={cloudAccount} />
    </div>
  )
}
