import { NotAvailableYet } from '../../shared/NotAvailableYet'

export function ActivityPage() {
  return <NotAvailableYet title="nav.activity" />
}
