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
import { createSettingsReader, readSettingsAccount, type SettingsData, unreadPart } from './data/settingsData'
import { usePreferences } from './data/usePreferences'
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

export function SettingsPage({ onOpenCloudAuth }: { onOpenCloudAuth: () => void }) {
  const t = useT()
  const { section, select, advanced } = useSettingsSection()
  // What is done on this computer. The account and the hub are elsewhere, and may answer late or never.
  const action = useAsyncAction()
  useActionToastFeedback(action.errorNotice, action.message, { key: 'settings-action-feedback' })
  const buying = useToldAction('settings-billing')
  const sharing = useToldAction('settings-hub')
  const [late, setLate] = useState<SettingsData | null>(null)
  const [read] = useState(() => createSettingsReader(setLate))
  // The names of what is sold come in the operator's language.
  const settings = useResource(read, [getLanguage()])
  const { accountRevision, lastAccount } = useCloudAccount()
  const accountSummary = useResource(api.getAccount, [accountRevision])
  const [orderDetailShown, setOrderDetailShown] = useState(false)
  const [rebuildTried, setRebuildTried] = useState(false)
  const [fennPort, setFennPort] = useState('')
  // What came late belongs to one reading; the next one begins anew.
  const data = late && late.readFrom === settings.data?.readFrom ? late : settings.data
  const reloadSettings = () => void settings.reload({ silent: true })
  const preferences = usePreferences(data, action)
  const update = useSoftwareUpdate({ data, action, reloadSettings })
  const reloadAccount = accountSummary.reload

  // What changed the settings may have changed the account as well.
  useEffect(() => {
    if (data) void reloadAccount({ silent: true })
  }, [data, reloadAccount])

  useReturnToWindow(() => void reloadAccount({ silent: true }))

  // Suggested once: a later reading must not change what the next press connects.
  useEffect(() => {
    if (data) setFennPort((last) => last || suggestedFennPort(asRecord(data.fennStatus), fennPorts(data.fennPorts)))
  }, [data])

  if (!data) {
    return <ScreenPlaceholder title={t('settings.section.profile')} error={settings.error} onRetry={settings.reload} />
  }

  // Until it has been read for whoever is signed in now, what is there is another one's.
  const ownRecord = accountSummary.status === 'ready' ? accountSummary.data : null
  const account = readSettingsAccount({ status: accountSummary.status, data: ownRecord }, data, t)
  const onlyOrderDetail = section === 'account' && orderDetailShown
  const sections = sectionIds.filter(({ id }) => advanced || id !== 'storage')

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
        key={`profile of ${lastAccount}`}
        mode={section === 'profile' || section === 'password' ? section : null}
        account={account}
        onSettingsChanged={reloadSettings}
        reloadAccount={() => reloadAccount({ silent: true })}
        onOpenCloudAuth={onOpenCloudAuth}
      />
      <SettingsBillingWorkspace
        key={`billing of ${lastAccount}`}
        active={section === 'account'}
        data={data}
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
              session={data.huggingFace}
              error={unreadPart(data, 'huggingFace')}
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
              setRebuildTried(true)
              if (done) reloadSettings()
            }}
          />
          {advanced && (
            <SettingsHardwareSection
              data={data}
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
