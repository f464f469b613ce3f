/*
 * Shows the page title and, if showCreate is set, a button for a new project, which is drawn as
 * the primary action only while isNextStep says that nothing else comes first.
 */
import { Plus } from 'lucide-react'
import { useT } from '../../shared/i18n'
import { Button } from '../../shared/kit/Button'

interface ProjectHeaderProps {
  showCreate: boolean
  /** No project waits to be gone on with. */
  isNextStep: boolean
  onCreate: () => void
}

export function ProjectHeader({ showCreate, isNextStep, onCreate }: ProjectHeaderProps) {
  const t = useT()
  return (
    <header className="project-header">
      <h1>{t('projects.title')}</h1>
      {showCreate && (
        <Button variant={isNextStep ? 'primary' : 'secondary'} icon={<Plus aria-hidden />} onClick={onCreate}>
          {t('projects.new')}
        </Button>
      )}
    </header>
  )
}
