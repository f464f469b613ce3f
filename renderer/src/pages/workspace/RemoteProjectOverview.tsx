import { useT } from '../../shared/i18n'
import { PanelCard } from '../../shared/PanelCard'
import { ProjectPurposeChip } from '../../shared/ProjectPurposeChip'
import type { ProjectRecord } from '../../shared/project'
import { remoteReadinessSteps } from './remoteReadinessSteps'
import { WorkspaceSteps } from './WorkspaceSteps'

/** Tells how far the setup is. Whether the remote service runs, and for whom, its own screen tells. */
export function RemoteProjectOverview({ setup }: { setup: ProjectRecord }) {
  const t = useT()
  const steps = remoteReadinessSteps(setup, t)
  const setUp = { label: t('remote.overview.manage'), href: '#/device' }
  const enter = { label: t('remote.overview.enter'), href: '#/remote' }
  const [next, other] = steps.every(({ done }) => done) ? [enter, setUp] : [setUp, enter]
  return (
    <PanelCard className="workspace-remote">
      <header className="workspace-card__header">
        <h2>{t('remote.overview.readiness')}</h2>
        <ProjectPurposeChip purpose="remote_teleop" />
      </header>
      <WorkspaceSteps steps={steps} />
      <div className="workspace-card__actions">
        <a className="button workspace-next__primary" data-variant="primary" href={next.href}>
          {next.label}
        </a>
        <a className="button" data-variant="secondary" href={other.href}>
          {other.label}
        </a>
      </div>
    </PanelCard>
  )
}
