import { advancedSettingsVisible } from '../../shared/debugAdvanced'
import type { TranslationKey } from '../../shared/i18n'

export type SettingsSection = 'profile' | 'password' | 'account' | 'software' | 'storage'

/** In the order of their buttons. */
export const sectionIds: readonly { id: SettingsSection; label: TranslationKey }[] = [
  { id: 'profile', label: 'settings.section.profile' },
  { id: 'password', label: 'settings.section.password' },
  { id: 'account', label: 'settings.section.account' },
  { id: 'software', label: 'settings.section.software' },
  { id: 'storage', label: 'settings.section.storage' },
]

export function isSettingsSection(text: string): text is SettingsSection {
  return sectionIds.some(({ id }) => id === text)
}

/** The section that the address names; billing for any other name. */
export function settingsSectionFromHash(): SettingsSection {
  const section = new URLSearchParams(window.location.hash.split('?')[1]).get('section') ?? ''
  if (section === 'storage' && !advancedSettingsVisible()) return 'profile'
  return isSettingsSection(section) ? section : 'account'
}
