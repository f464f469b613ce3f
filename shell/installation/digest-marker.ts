import { asRecord, readJson } from '../system/json-record'
import { replaceFile } from '../system/replace-file'

/** Releases, their payloads and baselines are named by the SHA-256 of their content, in lower case. */
export function isDigest(value: unknown): value is string {
  return typeof value === 'string' && /^[0-9a-f]{64}$/.test(value)
}

/** A small file by which one start of the shell tells a later one about a digest. Empty without a valid one. */
export function readDigestMarker(path: string, field: string): string {
  try {
    const marker = asRecord(readJson(path))
    const digest = String(marker[field]).trim()
    return marker.schema === 1 && isDigest(digest) ? digest : ''
  } catch {
    return '' // The reader goes the longer way, which is always safe.
  }
}

export function writeDigestMarker(path: string, field: string, digest: string) {
  replaceFile(path, `${JSON.stringify({ schema: 1, [field]: digest })}\n`)
}
