/*
 * Loads the active project's workspace and, separately, its arm connection, and turns both into
 * the dashboard. Raw records pass through `asRecord` and the view model builder before the
 * sections see them. A remote teleoperation project gets its own overview; the others get the arm,
 * workflow and asset sections, with the cloud card for AI training. A re-check reloads both
 * resources, and the new data flows down the same path.
 */
import { api } from '../../shared/api'
import { useResource } from '../../shared/hooks/useResource'
import { useT } from '../../shared/i18n'
import { ErrorNotice } from '../../shared/kit/layout'
import { ScreenPlaceholder } from '../../shared/kit/ScreenPlaceholder'
import { NoActiveProject } from '../../shared/project/NoActiveProject'
import { projectAssetTimeText } from '../../shared/project/project'
import { projectRecordId } from '../../shared/project/projectList'
import { asRecord, type JsonObject } from '../../shared/records/record'
import { recordTimeText } from '../../shared/records/recordTime'
import { RemoteProjectOverview } from './RemoteProjectOverview'
import { useArmRecheckWorkflow } from './useArmRecheckWorkflow'
import { WorkspaceArmSection } from './WorkspaceArmSection'
import { WorkspaceAssetsSection } from './WorkspaceAssetsSection'
import { WorkspaceCloudCard } from './WorkspaceCloudCard'
import { WorkspaceWorkflowSection } from './WorkspaceWorkflowSection'
import { buildWorkspaceDashboardViewModel } from './workspaceDashboardViewModel'
import '../../styles/workspace.css'

export function WorkspacePage() {
  const t = useT()
  // Fails without the project: "no active project" must never stand for "not read".
  const { status, data, error, reload } = useResource(api.getProjectWorkspace, [])
  // The backend may have to look for the arms, and nothing else waits for that.
  const arms = useResource(() => api.getArmConnection(), [])
  const workspace = asRecord(data)
  const project = asRecord(workspace.project)
  const setup = asRecord(workspace.setup)
  // Falsy when the record holds no id, which is the sign for "no active project" below.
  const projectId = projectRecordId(project)
  // Stands before the early returns, because hooks must run in the same order on every render. It
  // is therefore also called while no project is known.
  const { busy, recheck } = useArmRecheckWorkflow({
    projectId,
    setup,
    lastConnection: arms.data,
    // Silent, so that the page stays up during a re-check: leaving `ready` would replace it with
    // the placeholder below.
    reload: () => Promise.all([reload({ silent: true }), arms.reload({ silent: true })]),
  })

  // Must come before the test of the id, which is missing as well while nothing has been read.
  if (status !== 'ready') return <ScreenPlaceholder title={t('workspace.title')} error={error} onRetry={reload} />
  if (!projectId) {
    return <NoActiveProject />
  }

  const assets = asRecord(workspace.assets)
  // The builder decides on the purpose, and the JSX follows it. `cards` keeps what is left over,
  // of which `assets` and `cloud` are used.
  const { purpose, arm, workflow, ...cards } = buildWorkspaceDashboardViewModel({
    project,
    datasets: workspaceAssetItems(assets, 'datasets'),
    models: workspaceAssetItems(assets, 'models'),
    trainJobs: workspaceAssetItems(assets, 'train_jobs'),
    setup,
    // After a reload that failed, nobody knows whether the arms are still there.
    armConnection: error || arms.error ? {} : asRecord(arms.data),
    lookingForArms: arms.status === 'idle' || arms.status === 'loading',
    t,
    // A check without a readable time shows no text, whereas an asset falls back to the word for
    // "unknown".
    formatCheckedTime: (value) => recordTimeText(value, (time) => t('arm.checkedToday', { time }), { fallback: '' }),
    formatAssetTime: (value) => projectAssetTimeText(value, t, t('common.unknown')),
  })
  return (
    <div className="workspace">
      <h1 className="visually-hidden">{t('workspace.title')}</h1>
      <ErrorNotice error={error} />
      {purpose === 'remote_teleop' ? (
        <RemoteProjectOverview setup={setup} />
      ) : (
        <>
          <WorkspaceArmSection arm={arm} busy={busy} isNextStep={!workflow.ready} onRecheck={recheck} />
          <WorkspaceWorkflowSection workflow={workflow} />
          <WorkspaceAssetsSection assets={cards.assets} />
          {purpose === 'ai_training' && <WorkspaceCloudCard cloud={cards.cloud} />}
        </>
      )}
    </div>
  )
}

/**
 * Takes a list in either of two shapes: `{ datasets: [a] }` and `{ datasets: { items: [a] } }`
 * both give `[a]`. With no array in either place the result is empty, so callers needn't test for
 * it.
 */
function workspaceAssetItems(assets: JsonObject, key: string): JsonObject[] {
  const list = [assets[key], asRecord(assets[key]).items].find(Array.isArray) ?? []
  return list.map(asRecord)
}
