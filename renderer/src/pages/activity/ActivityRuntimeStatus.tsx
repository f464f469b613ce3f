/*
 * Draws the status bar of the arm from a view model that has already decided the texts, the tone
 * and which buttons are offered. The component chooses between the startup display and the normal
 * state, and passes stop and recheck on to its callbacks. The stop button stands outside that
 * choice, so it stays within reach during startup.
 */
import { Cable, RefreshCw } from 'lucide-react'
import { StopButton } from '../../shared/arms/StopButton'
import { useT } from '../../shared/i18n'
import { Button } from '../../shared/kit/Button'
import { OperationStartupStatus } from '../../shared/kit/OperationStartupStatus'
import type { ActivityRuntimeStatusViewModel } from './activityRuntimeStatusViewModel'

interface ActivityRuntimeStatusProps {
  status: ActivityRuntimeStatusViewModel
  /**
   * Handed to the stop button alone; it does not hide or change the rest of the bar.
   */
  stopping: boolean
  /**
   * Disables the recheck button. Stopping does not depend on it.
   */
  busy: boolean
  onStop: () => unknown
  onRecheck: () => unknown
}

/** What the arm does, and the way to stop it. The bar keeps its place and its height, so that nothing moves below it. */
export function ActivityRuntimeStatus({ status, stopping, busy, onStop, onRecheck }: ActivityRuntimeStatusProps) {
  const t = useT()
  // An empty or null `stopLabel` removes the stop button. `recheckFirst` decides which of the two
  // actions is the primary one when both are offered. The texts in `details` also serve as React
  // keys, so they have to differ from one another.
  const { tone, title, body, details, starting, stopLabel, offersRecheck, offersSetup, recheckFirst } = status
  return (
    <section className="arms-bar activity-status" aria-label={t('activity.actions.runtime')}>
      {stopLabel && <StopButton label={stopLabel} stopping={stopping} onStop={onStop} />}
      {starting ? (
        <OperationStartupStatus title={title} description={body} />
      ) : (
        <div className="activity-status__state" data-tone={tone}>
          <strong className="readout" data-tone={tone} role="status">
            {title}
          </strong>
          <p>
            {details.map((detail) => (
              <strong key={detail}>{detail}</strong>
            ))}
            <span>{body}</span>
          </p>
          {(offersSetup || offersRecheck) && (
            <div className="activity-status__actions">
              {offersSetup && (
                <a className="button" data-variant={recheckFirst ? 'secondary' : 'primary'} href="#/device">
                  <Cable aria-hidden />
                  {t('activity.actions.readiness.deviceCta')}
                </a>
              )}
              {offersRecheck && (
                <Button
                  variant={recheckFirst ? 'primary' : 'secondary'}
                  icon={<RefreshCw aria-hidden />}
                  disabled={busy}
                  onClick={onRecheck}
                >
                  {t('activity.actions.readiness.recheck')}
                </Button>
              )}
            </div>
          )}
        </div>
      )}
    </section>
  )
}
