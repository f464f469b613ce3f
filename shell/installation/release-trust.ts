import { join } from 'node:path'
import { isRecord, readJson } from '../system/json-record'

/** The release keys that the backend trusts, as JSON text. A packaged build takes only its own. */
export function releaseTrustedKeysJson({
  isPackaged,
  envOverride = '',
  packagedPayload,
}: {
  isPackaged: boolean
  envOverride?: string | undefined
  packagedPayload: unknown
}): string {
  const override = isPackaged ? '' : envOverride.trim()
  if (override) return override
  if (!isRecord(packagedPayload)) return ''
  const { keys } = packagedPayload
  const trusted = typeof keys === 'object' && keys !== null ? keys : packagedPayload
  return isRecord(trusted) ? JSON.stringify(trusted) : ''
}

export function readReleaseTrust(sidecarRoot: string | null): unknown {
  if (!sidecarRoot) return null
  try {
    return readJson(join(sidecarRoot, 'release-trust.json'))
  } catch {
    return null // Without that file the backend trusts no release.
  }
}
