import { NotAvailableYet } from '../../shared/NotAvailableYet'

export function ProjectPage() {
  return <NotAvailableYet title="nav.projects" />
}
