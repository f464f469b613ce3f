import { useT } from '../../shared/i18n'
import type { JsonObject } from '../../shared/records/record'
import { buildRunConnectionHealth } from './runDiagnosticsViewModel'

interface RunConnectionLineProps {
  run: JsonObject
  /** Says nothing as long as all is well. */
  onlyTrouble?: boolean
}

/** How well the arm hears its policy. */
export function RunConnectionLine({ run, onlyTrouble = false }: RunConnectionLineProps) {
  const t = useT()
  const health = buildRunConnectionHealth(run, t)
  if (!health || (onlyTrouble && health.tone === 'good')) return null
  return (
    <p className="run-connection">
      <span className="status-badge" data-tone={health.tone}>
        {health.statusLabel}
      </span>
      <span>{health.latencyText}</span>
      <span>{health.watchdogText}</span>
    </p>
  )
}
