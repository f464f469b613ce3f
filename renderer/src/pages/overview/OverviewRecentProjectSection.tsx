/*
 * Shows the card of the last project, or an invitation to create one when there is none. It holds
 * no state: the texts come ready from the view model, and a press on continue is handed up to the
 * page, which does the opening and passes back whether it is busy.
 */
import { ArrowRight } from 'lucide-react'
import { useT } from '../../shared/i18n'
import { Button } from '../../shared/kit/Button'
import { PanelCard } from '../../shared/kit/PanelCard'
import { ProjectPurposeChip } from '../../shared/project/ProjectPurposeChip'
import type { OverviewRecentProjectViewModel } from './overviewDashboardViewModel'

interface OverviewRecentProjectSectionProps {
  /**
   * Null means that no project was found, not that it is still being read; the page renders this
   * card only after the deciding read has given a value.
   */
  project: OverviewRecentProjectViewModel | null
  busy: boolean
  /**
   * Called with a non-empty id only, since the button is not rendered without one.
   */
  onContinue: (projectId: string) => void
}

export function OverviewRecentProjectSection({ project, busy, onContinue }: OverviewRecentProjectSectionProps) {
  const t = useT()
  if (!project) {
    return (
      <PanelCard className="overview-recent">
        <h2>{t('overview.noProject.title')}</h2>
        <p className="overview-recent__description">{t('overview.noProject.body')}</p>
        <div className="overview-recent__actions">
          <a className="button" data-variant="primary" href="#/project?create=1">
            {t('overview.newProjectEmpty')}
          </a>
        </div>
      </PanelCard>
    )
  }
  // An empty id drops the continue button but leaves the links to create or list projects. Each
  // chip's text is also its React key, so the texts must differ from one another.
  const { id, name, description, purpose, chips, lastOpened } = project
  return (
    <PanelCard className="overview-recent">
      <p className="overview-recent__kicker">{t('overview.lastProject')}</p>
      <h2 className="clamped" title={name}>
        {name}
      </h2>
      <p className="overview-recent__description clamped" title={description}>
        {description}
      </p>
      <div className="overview-recent__chips">
        <ProjectPurposeChip purpose={purpose} />
        {chips.map((chip) => (
          <span key={chip} className="project-chip">
            {chip}
          </span>
        ))}
        <strong className="project-chip">{lastOpened}</strong>
      </div>
      <div className="overview-recent__actions">
        {id && (
          <Button variant="primary" icon={<ArrowRight aria-hidden />} busy={busy} onClick={() => onContinue(id)}>
            {t('common.continue')}
          </Button>
        )}
        <a href="#/project?create=1">{t('overview.newProject')}</a>
        <a href="#/project">{t('common.viewAll')}</a>
      </div>
    </PanelCard>
  )
}
