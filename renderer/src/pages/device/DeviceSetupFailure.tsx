/*
 * Shows the read error with two ways out: read the setup again, or reset it after a confirmation.
 * The action comes from the parent, so its busy state and its error notice are shared with
 * whatever else runs through it. A successful reset ends in the same retry as the refresh button.
 */
import { RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { api } from '../../shared/api'
import type { AsyncAction } from '../../shared/hooks/useAsyncAction'
import { useT } from '../../shared/i18n'
import { Button } from '../../shared/kit/Button'
import { ErrorNotice } from '../../shared/kit/layout'
import { ResetSetupDialog } from './ResetSetupDialog'

interface DeviceSetupFailureProps {
  action: AsyncAction
  error: string
  onRetry: () => unknown
}

/** Stands in for a setup that cannot be read. Reading again comes first: to begin anew gives up what was set up. */
export function DeviceSetupFailure({ action, error, onRetry }: DeviceSetupFailureProps) {
  const t = useT()
  const [asking, setAsking] = useState(false)

  async function resetInvalidSetup() {
    // A failed reset leaves the dialog open for another try, and its error appears through the
    // action's notice. Reading again waits for success, since before that the same unreadable
    // setup would come back.
    if (!(await action.run(api.resetSetup, t('device.reset.sent')))) return
    setAsking(false)
    onRetry()
  }

  return (
    <div className="screen-failure">
      <h1>{t('device.title')}</h1>
      <ErrorNotice error={error} />
      {action.errorNotice && <ErrorNotice error={action.errorNotice} />}
      <Button variant="primary" icon={<RefreshCw aria-hidden />} onClick={() => onRetry()}>
        {t('common.refresh')}
      </Button>
      <Button variant="secondary" onClick={() => setAsking(true)}>
        {t('device.reset.action')}
      </Button>
      {asking && <ResetSetupDialog busy={action.busy} onClose={() => setAsking(false)} onConfirm={resetInvalidSetup} />}
    </div>
  )
}
