/** Any value of the backend as trimmed text. `stringValue` of `api` takes nothing but text. */
export function stringValue(value: unknown, fallback = ''): string {
  return value === null || value === undefined ? fallback : String(value).trim() || fallback
}

/** A state as the device records are compared by it. That of `settingsRecord` also joins words with "_". */
export function normalizedStatus(value: unknown): string {
  return stringValue(value).toLowerCase()
}

/** What two robot types are compared by: a policy of one SO follower runs on the other. */
export function robotTypeKey(value: unknown): string {
  const type = normalizedStatus(value)
  return type === 'so100_follower' || type === 'so101_follower' ? 'so_follower' : type
}
