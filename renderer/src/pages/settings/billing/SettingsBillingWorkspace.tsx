import type { AsyncAction } from '../../../shared/hooks/useAsyncAction'
import type { Language } from '../../../shared/i18n'
import type { SettingsAccount, SettingsData } from '../settingsData'

export interface SettingsBillingWorkspaceProps {
  /** Its section is chosen. The workspace stays when another one is, and keeps its state. */
  active: boolean
  data: SettingsData
  account: SettingsAccount
  /** The operator's, for the texts of the catalog. */
  language: Language
  /** The screen's one action runner, which also shows how an action went. */
  action: AsyncAction
  /** Reads the settings and the account again, without a sign of it on the screen. */
  reloadSettings: () => void
  onOpenCloudAuth: () => void
  /** While one order fills the screen, the sections' buttons are away. */
  onOrderDetailShown: (shown: boolean) => void
}

export function SettingsBillingWorkspace(_props: SettingsBillingWorkspaceProps) {
  return null
}
