import type { Translator } from '../../shared/i18n'
import { firstPresent, type JsonObject } from '../../shared/records/record'
import { str } from '../../shared/records/settingsRecord'
import { type SettingsAccount, settingsDateTimeText } from './data/settingsAccount'

/** What the operator can change, in the order of the form. */
export const PROFILE_FIELDS = ['username', 'occupation', 'workplace', 'region', 'locality', 'website'] as const

export type ProfileField = (typeof PROFILE_FIELDS)[number]
/** Only what was typed. Everything else follows the stored profile. */
export type ProfileDraft = Partial<Record<ProfileField, string>>

export function editedProfile(profile: JsonObject, draft: ProfileDraft): Record<ProfileField, string> {
  const texts = PROFILE_FIELDS.map((field) => [field, (draft[field] ?? str(profile[field], '')).trim()])
  return Object.fromEntries(texts) as Record<ProfileField, string>
}

/** The account as it will be read after this was saved. */
export function withSavedProfile(account: SettingsAccount, saved: ProfileDraft): SettingsAccount {
  return { ...account, profile: { ...account.profile, ...saved }, username: saved.username || account.username }
}

export const isWebsiteAccepted = (website: string) => website === '' || /^https?:\/\//i.test(website)

type ProfileAccount = Pick<SettingsAccount, 'profile' | 'username' | 'profileEmail' | 'pending'>

/** The whole profile, or while it is edited only what cannot be changed. */
export function profileRows(account: ProfileAccount, editing: boolean, t: Translator) {
  const { profile, username, profileEmail, pending } = account
  // A field that has not been read yet is not an empty one.
  const missing = pending ? t('common.loading') : ''
  const rows = [
    ['settings.profile.username', username, true],
    ['settings.profile.email', profileEmail, false],
    ['settings.profile.account', str(profile.account, missing || username), false],
    ['settings.profile.occupation', str(profile.occupation, missing), true],
    ['settings.profile.workplace', str(profile.workplace, missing), true],
    ['settings.profile.country', str(profile.country, missing), true],
    ['settings.profile.region', str(profile.region, missing), true],
    ['settings.profile.locality', str(profile.locality, missing), true],
    ['settings.profile.website', str(profile.website, missing), true],
    ['settings.profile.phone', str(profile.phone, missing || undefined), false],
    [
      'settings.profile.createdAt',
      settingsDateTimeText(firstPresent(profile, 'createdAt', 'created_at'), missing || undefined),
      false,
    ],
  ] as const
  return rows
    .filter(([, , hiddenWhileEditing]) => !editing || !hiddenWhileEditing)
    .map(([label, value]) => ({ label: t(label), value }))
}

export interface PasswordDraft {
  old: string
  next: string
  confirm: string
}

export const EMPTY_PASSWORDS: PasswordDraft = { old: '', next: '', confirm: '' }

const SHORTEST_PASSWORD = 6

/** Why the passwords cannot be sent; null when they can. */
export function passwordProblem({ old, next, confirm }: PasswordDraft) {
  if (!old || !next || !confirm) return 'settings.password.incomplete'
  if (next !== confirm) return 'settings.password.mismatch'
  return next.length < SHORTEST_PASSWORD ? 'settings.password.short' : null
}
