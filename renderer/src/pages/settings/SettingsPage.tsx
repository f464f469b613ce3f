import { useEffect, useState } from 'react'
import { api } from '../../shared/api'
import { useAsyncAction } from '../../shared/hooks/useAsyncAction'
import { useResource } from '../../shared/hooks/useResource'
import { getLanguage, useT } from '../../shared/i18n'
import { ScreenPlaceholder } from '../../shared/ScreenPlaceholder'
import { useActionToastFeedback } from '../../shared/toast'
import { SettingsBillingWorkspace } from './billing/SettingsBillingWorkspace'
import { SettingsNavigation } from './SettingsNavigation'
import { loadSettingsData, readSettingsAccount } from './settingsData'
import { sectionIds } from './settingsSection'
import { useSettingsSection } from './useSettingsSection'
import '../../styles/settings.css'

export function SettingsPage({ onOpenCloudAuth }: { onOpenCloudAuth: () => void }) {
  const t = useT()
  const { section, select, advanced } = useSettingsSection()
  const action = useAsyncAction()
  useActionToastFeedback(action.errorNotice, action.message, { key: 'settings-action-feedback' })
  const settings = useResource(loadSettingsData, [])
  const accountSummary = useResource(api.getAccount, [])
  const [orderDetailShown, setOrderDetailShown] = useState(false)
  const { data } = settings
  const reloadAccount = accountSummary.reload

  // What changed the settings may have changed the account as well.
  useEffect(() => {
    if (data) void reloadAccount({ silent: true })
  }, [data, reloadAccount])

  if (!data) {
    return <ScreenPlaceholder title={t('settings.section.profile')} error={settings.error} onRetry={settings.reload} />
  }

  const account = readSettingsAccount(accountSummary, data, t)
  const reloadSettings = () => void settings.reload({ silent: true })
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
      <SettingsBillingWorkspace
        active={section === 'account'}
        data={data}
        account={account}
        language={getLanguage()}
        action={action}
        reloadSettings={reloadSettings}
        onOpenCloudAuth={onOpenCloudAuth}
        onOrderDetailShown={setOrderDetailShown}
      />
    </div>
  )
}
