import { NotAvailableYet } from '../../shared/NotAvailableYet'

export interface CollectionPageProps {
  /** Leaves the recording screen for the list of datasets. */
  onBack: () => void
  /** A recording that was started here has become a dataset: the list is to be read again and shown. */
  onDatasetBuilt: () => void
}

export function CollectionPage(_props: CollectionPageProps) {
  return <NotAvailableYet title="nav.data" />
}
