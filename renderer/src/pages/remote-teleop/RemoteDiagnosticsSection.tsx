/*
 * Shows the agent's raw status as indented JSON in a fold that starts closed, or a dash without
 * one.
 */
import type { EdgeStatus } from '../../shared/edge'
import { useT } from '../../shared/i18n'

export function RemoteDiagnosticsSection({ status }: { status: EdgeStatus | null }) {
  const t = useT()
  return (
    <details className="remote-diagnostics">
      <summary>{t('remote.diagnostic.title')}</summary>
      <pre>{status ? JSON.stringify(status, null, 2) : '—'}</pre>
    </details>
  )
}
