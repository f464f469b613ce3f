/** A JSON object as it came; nothing is known of its fields. */
export type JsonObject = Record<string, unknown>

export function asRecord(value: unknown): JsonObject {
  return typeof value === 'object' && value !== null ? (value as JsonObject) : {}
}

/** The first of these fields that is neither absent nor null; it decides alone, even when it is of no use. */
export function firstPresent(record: JsonObject, ...keys: string[]): unknown {
  return keys.map((key) => record[key]).find((value) => value !== undefined && value !== null)
}

/**
 * Any value but an object as trimmed text. Settings and runs have a `str` of their own, in `settingsRecord` and
 * `runRecords`, with other rules.
 */
export function str(value: unknown, fallback = '—'): string {
  if (value === null || value === undefined || typeof value === 'object') return fallback
  return String(value).trim() || fallback
}

export function num(value: unknown, fallback = 0): number {
  const number = Number(value)
  return Number.isFinite(number) ? number : fallback
}

/** Undefined for a text that is no JSON, or blank. */
export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}
