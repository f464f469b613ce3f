import { NotAvailableYet } from '../../shared/NotAvailableYet'

interface ModelPageProps {
  initialSection?: 'training' | 'models'
  onOpenCloudAuth: () => void
}

export function ModelPage({ initialSection = 'training' }: ModelPageProps) {
  return <NotAvailableYet title={initialSection === 'models' ? 'nav.models' : 'nav.model'} />
}
