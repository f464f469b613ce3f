import { NotAvailableYet } from '../../shared/NotAvailableYet'

export function RemoteTeleopPage() {
  return <NotAvailableYet title="nav.remote" />
}
