import { NotAvailableYet } from '../../shared/NotAvailableYet'

export function DevicePage() {
  return <NotAvailableYet title="nav.device" />
}
