/*
 * Prepares what the settings page shows for software status, the access token and the choice of
 * hardware. Raw values are first brought to a small set of known states, which then select
 * translation keys. The token view depends on the time passed in, so a caller has to rebuild it
 * with a fresh nowMs for the countdown to move. The hardware options for runs extend those for
 * training with a fixed cloud entry.
 */
import { computeHardwareId, isLocalComputeHardware } from '../../shared/computeHardware'
import type { TranslationKey, Translator } from '../../shared/i18n'
import type { JsonObject } from '../../shared/records/record'
import { normalizedStatus, str } from '../../shared/records/settingsRecord'

const EXPIRING_MS = 5 * 60 * 1000

/**
 * The keys must be in the form that normalizedStatus returns. A Map finds no inherited names, so a
 * status such as constructor gets the fallback.
 */
const SOFTWARE_STATUS_KEYS = new Map<string, TranslationKey>([
  ['ok', 'status.ready'],
  ['ready', 'status.ready'],
  ['healthy', 'status.ready'],
  ['available', 'status.ready'],
  ['idle', 'status.idle'],
  ['checking', 'settings.update.status.checking'],
  ['downloading', 'settings.update.status.downloading'],
  ['downloaded', 'settings.update.status.downloaded'],
  ['downloaded_update', 'settings.update.status.downloaded'],
  ['update_downloaded', 'settings.update.status.downloaded'],
  ['pending', 'status.pending'],
  ['unavailable', 'status.unavailable'],
  ['error', 'status.error'],
  ['failed', 'status.error'],
])

export function settingsSoftwareStatusLabel(value: unknown, t: Translator, fallbackKey: TranslationKey): string {
  const key: string = SOFTWARE_STATUS_KEYS.get(normalizedStatus(value)) ?? fallbackKey
  return t(key)
}

const TOKEN_STATUS_KEYS = {
  valid: 'settings.profile.tokenValid',
  expiring: 'settings.profile.tokenExpiring',
  expired: 'settings.profile.tokenExpired',
  unknown: 'settings.profile.tokenUnknown',
} as const

export interface SettingsAccessTokenViewModel {
  label: string
  expiresAtText: string
  tone: keyof typeof TOKEN_STATUS_KEYS
  statusLabel: string
  /** The time left, or the time since the token expired; empty without a known expiry. */
  durationText: string
  unknownLabel: string
  refreshLabel: string
}

interface AccessToken {
  signedIn: boolean
  expiresAt: unknown
  nowMs: number
  translate: Translator
  formatDateTime: (value: unknown) => string
}

/** How long the operator's access to the cloud still lasts; null while signed out. */
export function buildSettingsAccessTokenViewModel({
  signedIn,
  expiresAt,
  nowMs,
  translate: t,
  formatDateTime,
}: AccessToken): SettingsAccessTokenViewModel | null {
  if (!signedIn) return null
  const expiry = str(expiresAt, '')
  // An unreadable expiry parses to NaN, which passes through the subtraction and ends as the tone
  // unknown.
  const remainingMs = Date.parse(expiry) - nowMs
  const tone = tokenTone(remainingMs)
  return {
    label: t('settings.profile.tokenValidity'),
    expiresAtText: formatDateTime(expiry),
    tone,
    statusLabel: t(TOKEN_STATUS_KEYS[tone]),
    durationText: tone === 'unknown' ? '' : durationText(remainingMs, t('settings.profile.tokenDayUnit')),
    unknownLabel: t('settings.profile.tokenUnknown'),
    refreshLabel: t('settings.profile.tokenRefresh'),
  }
}

/**
 * NaN has to be tested first: its comparisons are all false, so it would otherwise fall through to
 * valid. Exactly zero milliseconds left is expired, and exactly five minutes left is expiring.
 */
function tokenTone(remainingMs: number) {
  if (Number.isNaN(remainingMs)) return 'unknown'
  if (remainingMs <= 0) return 'expired'
  return remainingMs <= EXPIRING_MS ? 'expiring' : 'valid'
}

function durationText(ms: number, dayUnit: string) {
  // The sign is dropped, so 90 seconds past the expiry reads 00:01:30, just like 90 seconds before
  // it. The tone tells the two apart.
  const seconds = Math.floor(Math.abs(ms) / 1000)
  const days = Math.floor(seconds / 86_400)
  // Hours wrap at 24 because full days are shown separately: 90061 seconds are 25 hours, shown as
  // 1 day and 01:01:01.
  const clock = [Math.floor(seconds / 3600) % 24, Math.floor(seconds / 60) % 60, seconds % 60]
    .map((part) => String(part).padStart(2, '0'))
    .join(':')
  return days > 0 ? `${days}${dayUnit} ${clock}` : clock
}

export interface HardwareSelectOption {
  key: string
  value: string
  label: string
  disabled: boolean
}

/**
 * This one object is placed in each list of run options, so a caller must not change it.
 */
const CLOUD_AUTO: HardwareSelectOption = {
  key: 'cloud:auto',
  value: 'cloud:auto',
  label: 'Cloud auto',
  disabled: false,
}

/** What a training may run on by default: this computer. Cloud hardware is chosen when a training starts. */
export function trainingHardwareOptions(computeHardware: JsonObject[]): JsonObject[] {
  return computeHardware.filter(isLocalComputeHardware)
}

/**
 * Expects rows already narrowed to this computer, because each row is labelled as local and free
 * whatever it holds.
 */
export function trainingHardwareSelectOptions(localRows: JsonObject[], t: Translator): HardwareSelectOption[] {
  return localRows.map((row) => {
    // A row without an id of its own still needs a value to select, hence local.
    const target = computeHardwareId(row) || 'local'
    return { key: target, value: target, label: t('settings.hardware.localFree'), disabled: false }
  })
}

/**
 * The cloud entry comes last and does not depend on the rows, so the list has at least one option.
 */
export function runHardwareSelectOptions(computeHardware: JsonObject[], t: Translator): HardwareSelectOption[] {
  return [...trainingHardwareSelectOptions(trainingHardwareOptions(computeHardware), t), CLOUD_AUTO]
}
