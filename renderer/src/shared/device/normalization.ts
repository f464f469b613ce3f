/** Any value of the backend as trimmed text. */
export function stringValue(value: unknown, fallback = ''): string {
  return value === null || value === undefined ? fallback : String(value).trim() || fallback
}
