/*
 * Offers a rebuild of the local resource index in two steps within one settings row, and an export
 * of the rebuild log. The first button only switches the row to its confirming state; the second
 * one runs the rebuild and reports the outcome to the parent. The parent in turn decides through
 * `logAvailable` whether the log is offered.
 */
import { useState } from 'react'
import { api } from '../../shared/api'
import type { AsyncAction } from '../../shared/hooks/useAsyncAction'
import { useT } from '../../shared/i18n'
import { Button, DeliberateButton } from '../../shared/kit/Button'
import { useLastingAction } from '../../shared/useLastingAction'
import { SettingsRow } from './SettingsRow'

interface SettingsLocalIndexProps {
  action: AsyncAction
  /** A rebuild was tried, so there is a log of it. */
  logAvailable: boolean
  /**
   * Called after a failed rebuild too, with `done` false.
   */
  onRebuilt: (done: boolean) => void
}

export function SettingsLocalIndex({ action, logAvailable, onRebuilt }: SettingsLocalIndexProps) {
  const t = useT()
  // Only the rebuild uses this `run`; the log export calls `action.run` directly.
  const { run } = useLastingAction(action)
  const [confirming, setConfirming] = useState(false)

  async function rebuildLocalIndex() {
    const done = await run(api.rebuildResourceIndex, t('settings.profile.localIndexRebuilt'))
    // A failed rebuild keeps the confirming buttons, so it can be repeated at once. The log button
    // returns with Cancel.
    if (done) setConfirming(false)
    onRebuilt(done)
  }

  return (
    <SettingsRow
      title={t('settings.profile.localIndexTitle')}
      description={t(
        confirming ? 'settings.profile.localIndexConfirmDescription' : 'settings.profile.localIndexDescription',
      )}
    >
      {confirming ? (
        <>
          <Button variant="secondary" compact disabled={action.busy} onClick={() => setConfirming(false)}>
            {t('common.cancel')}
          </Button>
          <DeliberateButton variant="primary" compact busy={action.busy} onClick={rebuildLocalIndex}>
            {t('settings.profile.localIndexConfirm')}
          </DeliberateButton>
        </>
      ) : (
        <>
          <Button variant="secondary" compact disabled={action.busy} onClick={() => setConfirming(true)}>
            {t('settings.profile.localIndexAction')}
          </Button>
          {logAvailable && (
            <Button
              variant="secondary"
              compact
              disabled={action.busy}
              onClick={() =>
                action.run(api.downloadResourceIndexRebuildLog, t('settings.profile.localIndexLogExported'))
              }
            >
              {t('settings.profile.localIndexExportLog')}
            </Button>
          )}
        </>
      )}
    </SettingsRow>
  )
}
