import { NotAvailableYet } from '../../shared/NotAvailableYet'

export function SessionRecordsPage() {
  return <NotAvailableYet title="nav.sessions" />
}
