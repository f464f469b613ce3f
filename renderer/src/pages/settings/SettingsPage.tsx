import { NotAvailableYet } from '../../shared/NotAvailableYet'

export function SettingsPage(_props: { onOpenCloudAuth: () => void }) {
  return <NotAvailableYet title="nav.settings" />
}
