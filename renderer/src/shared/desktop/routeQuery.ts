/** A value that the link to this screen brought along; empty when there is none. */
export function routeQueryValue(key: string): string {
  return new URLSearchParams(window.location.hash.split('?')[1]).get(key)?.trim() ?? ''
}
