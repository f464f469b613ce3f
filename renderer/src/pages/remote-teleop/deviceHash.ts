/** Tells computers apart in usage events without naming them; empty when there is no name. */
export function deviceHash(deviceId: string): string {
  if (!deviceId) return ''
  let hash = 0x811c9dc5
  for (let index = 0; index < deviceId.length; index++) {
    hash = Math.imul(hash ^ deviceId.charCodeAt(index), 0x01000193)
  }
  return (hash >>> 0).toString(16).padStart(8, '0')
}
