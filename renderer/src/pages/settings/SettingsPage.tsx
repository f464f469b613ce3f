/*
 * Puts the settings screen together: it reads the settings parts and the account, and hands them
 * with the shared actions to the section chosen by the address. State that must outlast a change
 * of section, such as the terminal port or a tried rebuild, is held here and not in the sections.
 * Data flows down as props; after a change a section calls `reloadSettings`, which reads
 * everything again. Changes of `accountRevision` feed both readings, and a change of the signed-in
 * account mounts the profile and billing parts anew.
 */
import { useEffect, useState } from 'react'
import { useCloudAccount } from '../../app/contexts/CloudAccountContext'
import { api } from '../../shared/api'
import { fennPorts, suggestedFennPort } from '../../shared/device/fennAccessory'
import { useAsyncAction } from '../../shared/hooks/useAsyncAction'
import { useResource } from '../../shared/hooks/useResource'
import { useReturnToWindow } from '../../shared/hooks/useReturnToWindow'
import { getLanguage, useT } from '../../shared/i18n'
import { ScreenPlaceholder } from '../../shared/kit/ScreenPlaceholder'
import { useActionToastFeedback } from '../../shared/kit/toast'
import { asRecord } from '../../shared/records/record'
import { useToldAction } from '../../shared/useToldAction'
import { SettingsBillingWorkspace } from './billing/SettingsBillingWorkspace'
import { readSettingsAccount } from './data/settingsAccount'
import { usePreferences } from './data/usePreferences'
import { settingsSession, type ToldPreferences, unreadPart, useSettingsParts } from './data/useSettingsParts'
import { SettingsCloudEnvironment } from './SettingsCloudEnvironment'
import { SettingsDataLocationWorkspace } from './SettingsDataLocationWorkspace'
import { SettingsHardwareSection } from './SettingsHardwareSection'
import { SettingsHubRow } from './SettingsHubRow'
import { SettingsLocalIndex } from './SettingsLocalIndex'
import { SettingsNavigation } from './SettingsNavigation'
import { SettingsProfileWorkspace } from './SettingsProfileWorkspace'
import { SettingsSoftwareSection } from './SettingsSoftwareSection'
import { SettingsStorageWorkspace } from './SettingsStorageWorkspace'
import { sectionIds } from './settingsSection'
import { useSettingsSection } from './useSettingsSection'
import { useSoftwareUpdate } from './useSoftwareUpdate'
import '../../styles/settings.css'

/** Most is read at once, and needs not appear piece by piece. Longer, no section waits for another one's part. */
const PATIENCE_MS = 500

/**
 * True for the first `PATIENCE_MS` after mounting, then false for good; a later reload does not
 * start it again.
 */
function usePatience(): boolean {
  const [isPatient, setPatient] = useState(true)
  useEffect(() => {
    const timer = setTimeout(() => setPatient(false), PATIENCE_MS)
    // Clears the timer when the page is left early, and between StrictMode's two effect runs.
    return () => clearTimeout(timer)
  }, [])
  return isPatient
}

export function SettingsPage({ onOpenCloudAuth }: { onOpenCloudAuth: () => void }) {
  const t = useT()
  const { section, select, advanced } = useSettingsSection()
  // What is done on this computer. The account and the hub are elsewhere, and may answer late or never.
  const action = useAsyncAction()
  useActionToastFeedback(action.errorNotice, action.message, { key: 'settings-action-feedback' })
  // Buying and sharing have actions of their own, so a slow answer there leaves `action.busy`
  // alone and the local controls usable.
  const buying = useToldAction('settings-billing')
  const sharing = useToldAction('settings-hub')
  const { accountRevision, account: signedInAs } = useCloudAccount()
  const parts = useSettingsParts(accountRevision)
  const accountSummary = useResource(api.getAccount, [accountRevision])
  // Set by the billing workspace, and needed here to hide the navigation.
  const [orderDetailShown, setOrderDetailShown] = useState(false)
  // Kept here because `SettingsLocalIndex` is unmounted with its section and would forget it.
  const [rebuildTried, setRebuildTried] = useState(false)
  const [fennPort, setFennPort] = useState('')
  const { reload: reloadAccount } = accountSummary
  /** What changed the settings may have changed the account as well. */
  function reloadSettings() {
    // Nothing is awaited: the readings run side by side, and a slow one delays none of the others.
    for (const part of Object.values(parts)) void part.reload()
    void reloadAccount({ silent: true })
  }
  // Adds the reason for a failed reading to the preferences, so a section can show a retry instead
  // of controls with unknown values.
  const preferences = {
    ...usePreferences(parts.preferences.value as ToldPreferences | undefined, action),
    error: unreadPart(parts, 'preferences', t),
  }
  // Called at page level, so the state of an update is not lost when the software section is left.
  const update = useSoftwareUpdate({ parts, action, reloadSettings })

  // Coming back to the window reads only the account again, not the settings parts.
  useReturnToWindow(() => void reloadAccount({ silent: true }))

  const { fennStatus, fennPorts: ports } = parts
  // Both the status and the port list must have finished loading, since the suggestion is worked
  // out from the two together.
  const isTerminalKnown = !fennStatus.loading && !ports.loading
  // Suggested once: a later reading must not change what the next press connects.
  useEffect(() => {
    if (!isTerminalKnown) return
    // The updater form looks at the newest port, so one already chosen or suggested wins. While
    // there is none, a further reading may still supply it.
    setFennPort((last) => last || suggestedFennPort(asRecord(fennStatus.value), fennPorts(ports.value)))
  }, [isTerminalKnown, fennStatus.value, ports.value])

  const isPatient = usePatience()
  // Only parts that have no value and are still loading hold the page back; a failed one does not.
  // If all arrive after 80 ms the page shows then, and if one hangs it shows after 500 ms. Hooks
  // have to stay above this return, or their number would change between renders.
  if (isPatient && Object.values(parts).some(({ value, loading }) => value === undefined && loading)) {
    return <ScreenPlaceholder title={t('settings.section.profile')} error="" onRetry={reloadSettings} />
  }

  // Until it has been read for whoever is signed in now, what is there is another one's.
  const ownRecord = accountSummary.status === 'ready' ? accountSummary.data : null
  // The status goes along with the emptied data, so that still loading and failed can be told
  // apart.
  const told = { status: accountSummary.status, data: ownRecord }
  const account = readSettingsAccount(told, settingsSession(parts), t)
  // Both conditions count: if the address changes to another section while an order is open, the
  // navigation must come back.
  const onlyOrderDetail = section === 'account' && orderDetailShown
  // Storage is listed with the advanced switch only.
  const sections = sectionIds.filter(({ id }) => advanced || id !== 'storage')

  // Profile, billing and storage stay mounted and learn through `mode` or `active` whether to
  // show, whereas the software section exists only while chosen. The keys carry the signed-in
  // account, so a change of account drops the component state of profile and billing.
  return (
    <div className="settings">
      <h1 className="visually-hidden">{t('settings.title')}</h1>
      {!onlyOrderDetail && (
        <SettingsNavigation
          label={t('settings.navLabel')}
          activeId={section}
          items={sections.map(({ id, label }) => ({ id, label: t(label) }))}
          onSelect={select}
        />
      )}
      <SettingsProfileWorkspace
        key={`profile of ${signedInAs}`}
        mode={section === 'profile' || section === 'password' ? section : null}
        account={account}
        onSettingsChanged={reloadSettings}
        reloadAccount={() => reloadAccount({ silent: true })}
        onOpenCloudAuth={onOpenCloudAuth}
      />
      <SettingsBillingWorkspace
        key={`billing of ${signedInAs}`}
        active={section === 'account'}
        packages={parts.creditPackages}
        account={account}
        language={getLanguage()}
        action={buying}
        reloadSettings={reloadSettings}
        onOpenCloudAuth={onOpenCloudAuth}
        onOrderDetailShown={setOrderDetailShown}
      />
      {section === 'software' && (
        <SettingsSoftwareSection
          update={update}
          busy={action.busy}
          advanced={advanced}
          hub={
            <SettingsHubRow
              session={parts.huggingFace.value}
              error={unreadPart(parts, 'huggingFace', t)}
              action={sharing}
              reloadSettings={reloadSettings}
            />
          }
        >
          <SettingsDataLocationWorkspace />
          {window.webui?.distributionNamespace?.trim() && (
            <SettingsCloudEnvironment preferences={preferences} busy={action.busy} reloadSettings={reloadSettings} />
          )}
          <SettingsLocalIndex
            action={action}
            logAvailable={rebuildTried}
            onRebuilt={(done) => {
              // Set after a failure as well, as that is when the log is wanted; the settings are
              // read again only after success.
              setRebuildTried(true)
              if (done) reloadSettings()
            }}
          />
          {advanced && (
            <SettingsHardwareSection
              parts={parts}
              signedIn={account.cloudSignedIn}
              preferences={preferences}
              fennPort={fennPort}
              onFennPortChange={setFennPort}
              action={action}
              reloadSettings={reloadSettings}
            />
          )}
        </SettingsSoftwareSection>
      )}
      <SettingsStorageWorkspace active={advanced && section === 'storage'} action={action} />
    </div>
  )
}
