import { Cable, LoaderCircle, RefreshCw, Square } from 'lucide-react'
import { createPortal } from 'react-dom'
import { Button } from '../../shared/Button'
import { useT } from '../../shared/i18n'
import { OperationStartupStatus } from '../../shared/OperationStartupStatus'
import type { ActivityRuntimeStatusViewModel } from './activityRuntimeStatusViewModel'

interface ActivityRuntimeStatusProps {
  status: ActivityRuntimeStatusViewModel
  stopPending: boolean
  busy: boolean
  onStop: () => unknown
  onRecheck: () => unknown
}

/**
 * What the arm does, and the way to stop it, always at the same place. It lies beside the page, so that no dialog and
 * no mask can cover it.
 */
export function ActivityRuntimeStatus({ status, stopPending, busy, onStop, onRecheck }: ActivityRuntimeStatusProps) {
  const t = useT()
  const { tone, title, body, details, moving, starting, stopLabel, offersRecheck, offersSetup } = status
  return createPortal(
    <section
      className="activity-status"
      data-tone={tone}
      data-moving={moving}
      aria-label={t('activity.actions.runtime')}
    >
      {starting ? (
        <OperationStartupStatus title={title} description={body} />
      ) : (
        <div className="activity-status__state">
          <strong className="readout" data-tone={tone} role="status">
            {title}
          </strong>
          <p>
            {details.map((detail) => (
              <strong key={detail}>{detail}</strong>
            ))}
            <span>{body}</span>
          </p>
        </div>
      )}
      <div className="activity-status__actions">
        {offersSetup && (
          <a className="button" data-variant="primary" href="#/device">
            <Cable aria-hidden />
            {t('activity.actions.readiness.deviceCta')}
          </a>
        )}
        {offersRecheck && (
          <Button variant="secondary" icon={<RefreshCw aria-hidden />} disabled={busy} onClick={onRecheck}>
            {t('activity.actions.readiness.recheck')}
          </Button>
        )}
        {stopLabel && (
          // Never disabled: who presses it again has a reason.
          <Button
            variant="danger"
            className="stop-button"
            icon={
              stopPending ? (
                <LoaderCircle className="spinner" aria-hidden />
              ) : (
                <Square fill="currentColor" aria-hidden />
              )
            }
            aria-busy={stopPending}
            onClick={onStop}
          >
            {stopLabel}
          </Button>
        )}
      </div>
    </section>,
    document.body,
  )
}
