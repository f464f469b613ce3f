import type { JsonObject } from './record'
import { asRecord, firstPresent } from './record'
import { wrappedRecords } from './wrappedList'

export type SettingsListKey = 'creditPackages' | 'computeHardware' | 'gpuFlavors'

/** Each list bare or wrapped in a record; `items` stands in for a list that is missing. */
export type SettingsListPayload = { readonly [Key in SettingsListKey | 'items']?: unknown }

/**
 * As `str` of `record`, with the fallback also for the words "null" and "undefined", which some records of accounts and
 * settings hold as text.
 */
export function str(value: unknown, fallback = '—'): string {
  if (typeof value === 'object') return fallback
  const text = String(value).trim()
  return /^(null|undefined)?$/i.test(text) ? fallback : text
}

/**
 * The text in lower case, its blanks and dashes as "_": "Update Downloaded" reads "update_downloaded".
 * `normalizedStatus` of `device/normalization` leaves them as they are.
 */
export function normalizedStatus(value: unknown): string {
  return str(value, '')
    .toLowerCase()
    .replace(/[\s-]+/g, '_')
}

export function accountField(record: JsonObject, camelKey: string, snakeKey: string): unknown {
  return record[camelKey] ?? record[snakeKey]
}

export function accountObject(account: JsonObject, camelKey: string, snakeKey: string): JsonObject {
  return asRecord(accountField(account, camelKey, snakeKey))
}

export function accountArray(account: JsonObject, camelKey: string, snakeKey: string): unknown[] {
  return [account[camelKey], account[snakeKey]].find(Array.isArray) ?? []
}

/** A number of at least 0, also one written as text; null for anything else. */
export function accountNumber(account: JsonObject, camelKey: string, snakeKey: string): number | null {
  const value = accountField(account, camelKey, snakeKey)
  const isNumeric = typeof value === 'number' || (typeof value === 'string' && value.trim() !== '')
  const number = isNumeric ? Number(value) : Number.NaN
  return Number.isFinite(number) && number >= 0 ? number : null
}

export function accountCapabilityEnabled(
  capabilities: JsonObject,
  camelKey: string,
  snakeKey: string,
  fallback: boolean,
): boolean {
  return [capabilities[camelKey], capabilities[snakeKey]].find((value) => typeof value === 'boolean') ?? fallback
}

export function preferenceField(preferences: JsonObject, snakeKey: string, camelKey: string): string {
  return str(firstPresent(preferences, snakeKey, camelKey), '')
}

export function preferenceBoolean(preferences: JsonObject, snakeKey: string, camelKey: string): boolean | null {
  const value = firstPresent(preferences, snakeKey, camelKey)
  return typeof value === 'boolean' ? value : null
}

export const settingsListItems = (payload: SettingsListPayload, key: SettingsListKey) => wrappedRecords(payload, key)
