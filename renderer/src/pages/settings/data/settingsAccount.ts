import { readCloudIdentity } from '../../../app/contexts/cloudIdentity'
import type { Translator } from '../../../shared/i18n'
import { asRecord, type JsonObject } from '../../../shared/records/record'
import { dateAndTimeText } from '../../../shared/records/recordTime'
import { accountCapabilityEnabled, accountObject, str } from '../../../shared/records/settingsRecord'
import type { SettingsSession } from './useSettingsParts'

/** Who is signed in, and what may be done for them. */
export interface SettingsAccount {
  /** Names the account; empty while nobody is signed in. */
  id: string
  /** The account's record; empty until it has been read. */
  record: JsonObject
  /** Whether somebody is signed in is still being read. */
  sessionAwaited: boolean
  /** It is being read for the first time. */
  pending: boolean
  accountAvailable: boolean
  /** Somebody is signed in, or may be, and what they have cannot be told. */
  unconfirmed: boolean
  cloudSignedIn: boolean
  /** False when nobody can tell whether somebody is signed in. */
  cloudAuthAvailable: boolean
  passwordAvailable: boolean
  profile: JsonObject
  profileEmail: string
  username: string
}

export function readSettingsAccount(
  account: { status: string; data: unknown },
  { cloud, awaited: sessionAwaited, unclear }: SettingsSession,
  t: Translator,
): SettingsAccount {
  const record = asRecord(account.data)
  const session = asRecord(cloud)
  const user = asRecord(session.user)
  const profile = accountObject(record, 'profile', 'profile')
  const cloudSignedIn = session.authenticated === true || Boolean(str(user.email, '') || str(session.email, ''))
  const accountAvailable = account.status !== 'error' && Object.keys(record).length > 0
  const email = profile.email ?? user.email ?? session.email
  const name = profile.username ?? user.name ?? user.displayName ?? session.username
  const identity = readCloudIdentity(cloud)
  const pending = sessionAwaited || account.status === 'idle' || account.status === 'loading'
  const cloudAuthAvailable = !unclear
  const withoutEmail = cloudSignedIn
    ? 'settings.profile.emailNotBound'
    : sessionAwaited
      ? 'common.loading'
      : cloudAuthAvailable
        ? 'settings.profile.notSignedIn'
        : 'settings.billing.authUnavailableTitle'
  return {
    id: identity.userId || identity.account,
    record,
    sessionAwaited,
    pending,
    accountAvailable,
    unconfirmed: cloudSignedIn ? !accountAvailable && !pending : !cloudAuthAvailable && !sessionAwaited,
    cloudSignedIn,
    cloudAuthAvailable,
    passwordAvailable:
      accountAvailable &&
      accountCapabilityEnabled(accountObject(record, 'capabilities', 'capabilities'), 'password', 'password', false),
    profile,
    profileEmail: str(email, t(withoutEmail)),
    username: str(name, 'Vantorel User'),
  }
}

export function settingsDateTimeText(value: unknown, fallback = '—'): string {
  const time = new Date(str(value, ''))
  if (Number.isNaN(time.getTime())) return fallback
  return dateAndTimeText(time, {
    year: 'numeric',
    month: 'numeric',
    day: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
    second: '2-digit',
    timeZoneName: 'short',
  })
}
