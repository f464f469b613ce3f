import { NotAvailableYet } from '../../shared/NotAvailableYet'

export function OverviewPage() {
  return <NotAvailableYet title="nav.home" />
}
