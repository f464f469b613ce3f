import { NotAvailableYet } from '../../shared/NotAvailableYet'

export function RunPage(_props: { onOpenCloudAuth: () => void }) {
  return <NotAvailableYet title="nav.run" />
}
