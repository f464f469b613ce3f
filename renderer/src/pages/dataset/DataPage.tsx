import { requestAppNavigation } from '../../shared/activeTaskNavigation'
import { NotAvailableYet } from '../../shared/NotAvailableYet'
import { CollectionPage } from '../collection/CollectionPage'

export function DataPage({ initialMode = 'list' }: { initialMode?: 'list' | 'collect' }) {
  const showList = () => requestAppNavigation('#/data')
  if (initialMode === 'collect') return <CollectionPage onBack={showList} onDatasetBuilt={showList} />
  return <NotAvailableYet title="nav.data" />
}
