import { NotAvailableYet } from '../../shared/NotAvailableYet'

export function DataPage(_props: { initialMode?: 'list' | 'collect' }) {
  return <NotAvailableYet title="nav.data" />
}
