import { readCloudIdentity } from '../../../app/contexts/cloudIdentity'
import { api, describeApiError } from '../../../shared/api'
import { delay } from '../../../shared/api/delay'
import {
  collectResourceWarnings,
  hasResourceWarning,
  logResourceWarnings,
  type ResourceWarning,
} from '../../../shared/api/tolerant'
import { type Translator, t } from '../../../shared/i18n'
import { asRecord, type JsonObject } from '../../../shared/records/record'
import { dateAndTimeText } from '../../../shared/records/recordTime'
import { accountCapabilityEnabled, accountObject, str } from '../../../shared/records/settingsRecord'

const RESOURCES = {
  version: { load: api.getVersion, missing: {} },
  cloud: { load: () => api.getCloudMe(), missing: {} },
  update: {
    load: async () => (await window.webui?.getProductUpdateStatus?.()) ?? { status: 'unavailable' },
    missing: {},
  },
  shellUpdate: { load: api.getDesktopUpdateStatus, missing: {} },
  fennStatus: { load: api.getFennStatus, missing: {}, warningKey: 'fenn' },
  fennPorts: { load: api.getFennPorts, missing: { ports: [] } },
  preferences: { load: api.getPreferences, missing: {} },
  creditPackages: { load: api.getCreditPackages, missing: [] },
  computeHardware: { load: api.getComputeHardware, missing: [] },
  setup: { load: api.getSetup, missing: {} },
  rsMotion: { load: api.getRsFollowerMotion, missing: {} },
  huggingFace: { load: api.getHuggingFaceSession, missing: { connected: false } },
} satisfies Record<string, { load: () => Promise<unknown>; missing: unknown; warningKey?: string }>

type ResourceName = keyof typeof RESOURCES

/** These answers tell by themselves that a part of them is missing. */
const SELF_REPORTING: readonly ResourceName[] = ['creditPackages', 'computeHardware', 'setup', 'rsMotion']

/** What the sections show: each answer as it came. */
export type SettingsData = Readonly<Record<ResourceName, unknown>> & {
  readonly warnings: readonly ResourceWarning[]
  /** Whether somebody is signed in is still being read. */
  readonly sessionAwaited?: boolean
  /** When the reading began, on the page's clock. */
  readonly readFrom: number
}

/** Longer, no section waits for what it may not even show. */
const PATIENCE_MS = 1500

/**
 * Reads everything but the account, which may take seconds. A part that fails, or is not there in time, is left out with
 * a warning; `onLate` gets everything again whenever such a part has come.
 */
export function createSettingsReader(onLate: (data: SettingsData) => void) {
  const names = Object.keys(RESOURCES) as ResourceName[]
  // Slow is not broken: a read that has no end finds its own one, and says so then.
  const awaited = { status: 'rejected', reason: new Error(t('common.loading')) } as const
  // What an earlier reading has told counts until this one does.
  const answers: PromiseSettledResult<unknown>[] = names.map(() => awaited)
  const dataSince = (readFrom: number) => ({
    ...settingsDataOf(names, answers),
    sessionAwaited: answers[names.indexOf('cloud')] === awaited,
    readFrom,
  })
  return async (): Promise<SettingsData> => {
    const readFrom = performance.now()
    let isShown = false
    const reads = names.map(async (name, index) => {
      answers[index] = (await Promise.allSettled([RESOURCES[name].load()]))[0]
      if (isShown) onLate(dataSince(readFrom))
    })
    await Promise.race([Promise.all(reads), delay(PATIENCE_MS)])
    isShown = true
    return dataSince(readFrom)
  }
}

function settingsDataOf(names: ResourceName[], answers: PromiseSettledResult<unknown>[]) {
  const failures: ResourceWarning[] = []
  const reported: ResourceWarning[] = []
  const values = names.map((name, index) => {
    const answer = answers[index]!
    const resource: { missing: unknown; warningKey?: string } = RESOURCES[name]
    if (answer.status === 'rejected') {
      failures.push({ key: resource.warningKey ?? name, message: describeApiError(answer.reason) })
      return [name, resource.missing]
    }
    if (SELF_REPORTING.includes(name)) reported.push(...collectResourceWarnings(name, answer.value))
    return [name, answer.value]
  })
  const warnings = [...failures, ...reported]
  logResourceWarnings('settings', warnings)
  return { ...(Object.fromEntries(values) as Record<ResourceName, unknown>), warnings }
}

/** Why a whole part could not be read; empty when it was. What stands in its place must not be taken for the answer. */
export const unreadPart = ({ warnings }: Pick<SettingsData, 'warnings'>, name: ResourceName) =>
  warnings.find(({ key }) => key === name)?.message ?? ''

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
  { cloud, warnings, sessionAwaited = false }: Pick<SettingsData, 'cloud' | 'warnings' | 'sessionAwaited'>,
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
  const cloudAuthAvailable = !hasResourceWarning(warnings, 'cloud')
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
