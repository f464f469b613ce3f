/*
 * Lists the readiness steps it is given and links to the device page, deriving nothing itself.
 */
import { useT } from '../../shared/i18n'
import { CardHeader } from '../../shared/kit/CardHeader'
import { PanelCard } from '../../shared/kit/PanelCard'
import { type WorkspaceStep, WorkspaceSteps } from './WorkspaceSteps'

interface RemoteReadinessCardProps {
  steps: WorkspaceStep[]
  /** Something is missing, so this is where to go on. */
  isNextStep: boolean
}

/**
 * `isNextStep` changes the look of the link and nothing else: it can be followed in both cases, so
 * a finished setup can still be changed.
 */
export function RemoteReadinessCard({ steps, isNextStep }: RemoteReadinessCardProps) {
  const t = useT()
  return (
    <PanelCard className="workspace-remote">
      <CardHeader eyebrow="PROJECT READINESS" title={t('remote.overview.readiness')} />
      <WorkspaceSteps steps={steps} />
      <div className="workspace-card__actions">
        <a className="button" data-variant={isNextStep ? 'primary' : 'secondary'} href="#/device">
          {t('remote.overview.manage')}
        </a>
      </div>
    </PanelCard>
  )
}
