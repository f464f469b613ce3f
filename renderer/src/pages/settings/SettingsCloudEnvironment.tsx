/*
 * Switches the cloud environment in two steps: a new choice is first held back and opens a
 * confirmation, and only confirming it writes the preference. After a successful write the account
 * is refreshed, then the settings are reloaded and a toast appears. If the preferences could not
 * be read, a row with a retry takes the place of the select.
 */
import { useState } from 'react'
import { useCloudAccount } from '../../app/contexts/CloudAccountContext'
import { useT } from '../../shared/i18n'
import { ConfirmDialog } from '../../shared/kit/ConfirmDialog'
import { Notice } from '../../shared/kit/layout'
import { pushToast } from '../../shared/kit/toast'
import type { Preferences, PreferencesState } from './data/usePreferences'
import { SettingsRow } from './SettingsRow'
import { UnreadSettingsRow } from './UnreadSettingsRow'

type CloudEnvironment = Preferences['cloudEnvironment']

interface SettingsCloudEnvironmentProps {
  preferences: PreferencesState
  busy: boolean
  reloadSettings: () => void
}

/** Chooses the cloud that this application works with. Each has accounts of its own. */
export function SettingsCloudEnvironment({ preferences, busy, reloadSettings }: SettingsCloudEnvironmentProps) {
  const t = useT()
  const { refreshAfterAuth } = useCloudAccount()
  // The choice awaiting confirmation, shown in the select instead of the stored one. With 'test'
  // stored and 'production' picked, the select reads 'production' until closing the dialog sets
  // this to null and 'test' returns.
  const [chosen, setChosen] = useState<CloudEnvironment | null>(null)
  const current = preferences.cloudEnvironment

  async function applyCloudEnvironment(environment: CloudEnvironment) {
    const switched = await preferences.change('cloudEnvironment', environment)
    // Cleared before the result is looked at, so a refused change also closes the dialog and shows
    // the stored value again.
    setChosen(null)
    if (!switched) return
    // The backend has ended the session of the other cloud.
    await refreshAfterAuth('logout')
    reloadSettings()
    pushToast(t('settings.software.cloudEnvironmentChanged'))
  }

  const title = t('settings.software.cloudEnvironment')
  if (preferences.error) return <UnreadSettingsRow title={title} error={preferences.error} onRetry={reloadSettings} />
  return (
    <SettingsRow as="label" title={title} description={t('settings.software.cloudEnvironmentHint')}>
      <select
        value={chosen ?? current}
        onChange={({ currentTarget }) => {
          // The cast holds as long as the options below offer nothing but values of
          // CloudEnvironment.
          const next = currentTarget.value as CloudEnvironment
          if (next !== current) setChosen(next)
        }}
      >
        <option value="test">{t('settings.software.cloudEnvironmentTest')}</option>
        <option value="production">{t('settings.software.cloudEnvironmentProduction')}</option>
      </select>
      {chosen && (
        <SettingsCloudEnvironmentModal
          busy={busy}
          onClose={() => setChosen(null)}
          onConfirm={() => applyCloudEnvironment(chosen)}
        />
      )}
    </SettingsRow>
  )
}

interface SettingsCloudEnvironmentModalProps {
  busy: boolean
  onClose: () => void
  /**
   * Typed unknown so that an async handler fits; the caller passes one that returns a promise.
   */
  onConfirm: () => unknown
}

function SettingsCloudEnvironmentModal(props: SettingsCloudEnvironmentModalProps) {
  const t = useT()
  return (
    <ConfirmDialog
      {...props}
      title={t('settings.software.cloudEnvironmentConfirmTitle')}
      confirmLabel={t('settings.software.cloudEnvironmentConfirm')}
      confirmTone="danger"
    >
      <Notice tone="warning">{t('settings.software.cloudEnvironmentConfirmBody')}</Notice>
    </ConfirmDialog>
  )
}
