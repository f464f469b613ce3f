import { Plus } from 'lucide-react'
import { useT } from '../../shared/i18n'
import { Button } from '../../shared/kit/Button'

interface ProjectHeaderProps {
  showCreate: boolean
  onCreate: () => void
}

export function ProjectHeader({ showCreate, onCreate }: ProjectHeaderProps) {
  const t = useT()
  return (
    <header className="project-header">
      <h1>{t('projects.title')}</h1>
      {showCreate && (
        <Button variant="primary" icon={<Plus aria-hidden />} onClick={onCreate}>
          {t('projects.new')}
        </Button>
      )}
    </header>
  )
}
