/*
 * Shows the projects as a grid of cards, or an invitation to create the first one when the list is
 * empty. The section takes projects and onCreate for itself and passes the remaining props to each
 * card unchanged. A card reports a press with its whole view model, and the caller does the
 * editing, deleting or opening. An empty list must therefore mean that there are no projects, not
 * that they could not be read.
 */
import { Pencil, Plus, Trash2 } from 'lucide-react'
import { useT } from '../../shared/i18n'
import { Button, IconButton } from '../../shared/kit/Button'
import { EmptyState } from '../../shared/kit/layout'
import { PanelCard } from '../../shared/kit/PanelCard'
import { ProjectPurposeChip } from '../../shared/project/ProjectPurposeChip'
import type { ProjectCardViewModel } from './projectCardViewModel'

interface ProjectCardProps {
  /** The project that was opened last; empty for none. */
  activeId: string
  /** The project that is being opened; empty for none. */
  openingId: string
  onEdit: (project: ProjectCardViewModel) => void
  onDelete: (project: ProjectCardViewModel) => void
  onOpen: (project: ProjectCardViewModel) => void
}

interface ProjectGridSectionProps extends ProjectCardProps {
  projects: readonly ProjectCardViewModel[]
  onCreate: () => void
}

/**
 * The rest object card holds exactly the fields of ProjectCardProps, so a prop added there reaches
 * the cards without a change here.
 */
export function ProjectGridSection({ projects, onCreate, ...card }: ProjectGridSectionProps) {
  const t = useT()
  if (projects.length === 0) {
    return (
      <PanelCard className="project-empty">
        <EmptyState title={t('projects.empty.title')} message={t('projects.empty.body')} />
        <Button variant="primary" icon={<Plus aria-hidden />} onClick={onCreate}>
          {t('projects.new')}
        </Button>
      </PanelCard>
    )
  }
  // The key is cardKey and not id, because id can be empty and two empty ids would clash.
  return (
    <div className="project-grid">
      {projects.map((project) => (
        <ProjectCard key={project.cardKey} project={project} {...card} />
      ))}
    </div>
  )
}

/**
 * A project without an id can be neither edited, deleted nor opened, so its card shows text only.
 * That check also keeps an empty id from matching an empty activeId or openingId, which would mark
 * the card as active and busy at once.
 */
function ProjectCard({
  project,
  activeId,
  openingId,
  onEdit,
  onDelete,
  onOpen,
}: ProjectCardProps & { project: ProjectCardViewModel }) {
  const t = useT()
  const { id, name, description, purpose, robotModel, datasetCount, modelCount, actionCount, lastOpenedAt } = project
  // The purpose decides the counts: 'action_playback' shows actions, 'ai_training' shows datasets
  // and models, another purpose shows none. A count of 0 is still shown, since only the purpose is
  // tested.
  return (
    <PanelCard as="article" className="project-card">
      <header className="project-card__header">
        <h2 className="clamped" title={name}>
          {name}
        </h2>
        {id && (
          // biome-ignore lint/a11y/useSemanticElements: two buttons are no set of fields.
          <div className="project-card__actions" role="group" aria-label={t('projects.card.actions')}>
            <IconButton icon={<Pencil aria-hidden />} label={t('common.edit')} onClick={() => onEdit(project)} />
            <IconButton
              icon={<Trash2 aria-hidden />}
              label={t('projects.card.delete')}
              onClick={() => onDelete(project)}
            />
          </div>
        )}
      </header>
      <ProjectPurposeChip purpose={purpose} />
      <p className="project-card__description clamped" title={description}>
        {description}
      </p>
      <div className="project-card__meta">
        {robotModel && <span className="project-chip">{robotModel}</span>}
        {purpose === 'action_playback' && (
          <span className="project-chip">{t('projects.card.actionsCount', { count: actionCount })}</span>
        )}
        {purpose === 'ai_training' && (
          <>
            <span className="project-chip">{t('projects.card.datasets', { count: datasetCount })}</span>
            <span className="project-chip">{t('projects.card.models', { count: modelCount })}</span>
          </>
        )}
      </div>
      <footer className="project-card__footer">
        <small>{t('projects.card.lastOpened', { time: lastOpenedAt })}</small>
        {id && (
          <Button
            variant={id === activeId ? 'primary' : 'secondary'}
            busy={id === openingId}
            onClick={() => onOpen(project)}
          >
            {t('projects.card.open')}
          </Button>
        )}
      </footer>
    </PanelCard>
  )
}
