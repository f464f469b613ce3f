import { NotAvailableYet } from '../../shared/NotAvailableYet'

export function WorkspacePage() {
  return <NotAvailableYet title="nav.workspace" />
}
