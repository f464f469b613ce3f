/*
 * Shows where the project stands: its purpose and badge, the next thing to do with one or two
 * links, and the steps below. All wording and targets come from the workflow view model, and the
 * section keeps no state.
 */
import { ArrowRight } from 'lucide-react'
import { useT } from '../../shared/i18n'
import { PanelCard } from '../../shared/kit/PanelCard'
import { ProjectPurposeChip } from '../../shared/project/ProjectPurposeChip'
import { WorkspaceSteps } from './WorkspaceSteps'
import type { WorkspaceWorkflowViewModel } from './workspaceDashboardViewModel'

/**
 * `ready` only sets the weight of the main link. The page gives the arm section the opposite
 * value, so before the workflow is ready the re-check button is the primary one and this link
 * steps back, though it can still be followed.
 */
export function WorkspaceWorkflowSection({ workflow }: { workflow: WorkspaceWorkflowViewModel }) {
  const t = useT()
  const { purpose, badgeLabel, badgeTone, nextTitle, nextDescription, primary, ready, secondary, steps } = workflow
  return (
    <PanelCard className="workspace-workflow">
      <header className="workspace-card__header">
        <h2>{t('workspace.status')}</h2>
        <div className="workspace-workflow__chips">
          <ProjectPurposeChip purpose={purpose} />
          <span className="status-badge" data-tone={badgeTone}>
            {badgeLabel}
          </span>
        </div>
      </header>
      <div className="workspace-next">
        <h3>{t('workspace.next')}</h3>
        <strong>{nextTitle}</strong>
        <p className="clamped" title={nextDescription}>
          {nextDescription}
        </p>
        <div className="workspace-card__actions">
          <a
            className="button workspace-next__primary"
            data-variant={ready ? 'primary' : 'secondary'}
            href={primary.href}
          >
            <ArrowRight aria-hidden />
            {primary.label}
          </a>
          {secondary && (
            <a className="button" data-variant="secondary" href={secondary.href}>
              {secondary.label}
            </a>
          )}
        </div>
      </div>
      <WorkspaceSteps steps={steps} />
    </PanelCard>
  )
}
