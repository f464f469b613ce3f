/*
 * Lists the sections of the settings page and picks the one to open from the query part of the
 * address hash. The section type is derived from the list, so a new entry extends both.
 */
import { advancedSettingsVisible } from '../../shared/desktop/debugAdvanced'

/** In the order of their buttons. */
export const sectionIds = [
  { id: 'profile', label: 'settings.section.profile' },
  { id: 'password', label: 'settings.section.password' },
  { id: 'account', label: 'settings.section.account' },
  { id: 'software', label: 'settings.section.software' },
  { id: 'storage', label: 'settings.section.storage' },
] as const

export type SettingsSection = (typeof sectionIds)[number]['id']

export function isSettingsSection(text: string): text is SettingsSection {
  return sectionIds.some(({ id }) => id === text)
}

/** The section that the address names; billing for any other name. */
export function settingsSectionFromHash(): SettingsSection {
  const section = new URLSearchParams(window.location.hash.split('?')[1]).get('section') ?? ''
  // Must come before the general check, which would accept storage as a known name.
  if (section === 'storage' && !advancedSettingsVisible()) return 'profile'
  return isSettingsSection(section) ? section : 'account'
}
