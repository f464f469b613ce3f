/*
 * Turns the state file of a product store into the folders of one installed release. The state
 * names a release by digest, its release.json names a digest for each payload, and each payload
 * lies unpacked under blobs. Page and backend must have their marker files, while the runtime may
 * come from a shorter slot folder beside the store. Nothing is written or cached, so each call
 * sees the store as it is on disk.
 */
import { existsSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { JsonRecord } from '../../contract/webui'
import { asRecord, isRecord, readJson } from '../system/json-record'
import { isDigest } from './digest-marker'

export interface ProductRelease {
  digest: string
  release: JsonRecord & { product_version: string }
  frontendRoot: string
  /** The page that the window loads. */
  frontendEntry: string
  backendRoot: string
  backendPackageRoot: string
  runtimeRoot: string
  /** Names the runtime, and with it the marker of its preparation. */
  runtimeSha256: string
}

/** The folders of an installed release; null only for a previous release that does not exist. */
export function resolveProductRelease({
  storeRoot,
  which = 'active',
}: {
  storeRoot: string
  which?: 'active' | 'previous'
}): ProductRelease | null {
  const state = asRecord(readJson(join(storeRoot, 'state.json')))
  if (state.schema !== 2) throw new Error('Product Store state schema must equal 2')
  const digest = state[which === 'active' ? 'active_release' : 'previous_release']
  // Checked before the value becomes part of a path. Without an active release there is nothing to
  // run, so that throws, while a missing previous one is an ordinary state.
  if (!isDigest(digest)) {
    if (which === 'previous') return null
    throw new Error('active Product Release is unavailable')
  }

  const release = asRecord(readJson(join(storeRoot, 'releases', digest, 'release.json')))
  if ((release.schema !== 2 && release.schema !== 3) || !isRecord(release.payloads)) {
    throw new Error('Product Release schema must equal 2 or 3')
  }
  const payloads = release.payloads
  // Returns the digest only in its valid form and otherwise names the payload that is lacking, so
  // no folder is built from a malformed value.
  const payloadDigest = (name: string) => {
    const payload = payloads[name]
    if (!isRecord(payload) || !isDigest(payload.sha256)) throw new Error(`Product Release has no ${name} payload`)
    return payload.sha256
  }
  const expanded = (sha256: string) => join(storeRoot, 'blobs', sha256, 'expanded')

  const frontendRoot = join(expanded(payloadDigest('frontend')), 'frontend')
  const frontendEntry = join(frontendRoot, 'index.html')
  const backendRoot = expanded(payloadDigest('backend'))
  const backendPackageRoot = join(backendRoot, 'backend')
  // A release that is named but lacks these files throws, also when the previous one was asked
  // for.
  if (!existsSync(frontendEntry) || !existsSync(join(backendPackageRoot, '__init__.py'))) {
    throw new Error('active Product Release payload markers are missing')
  }

  const runtimeSha256 = payloadDigest('runtime')
  // For a runtime digest of 64 times "c" this is the folder "r/cccccccccccccccc" next to the store
  // folder. When it exists, it wins over the unpacked blob.
  const slot = join(dirname(storeRoot), 'r', runtimeSha256.slice(0, 16))
  const runtimeFolder = existsSync(slot) ? slot : expanded(runtimeSha256)
  // The runtime may lie in a subfolder or directly in the folder found above; the subfolder is
  // preferred when it exists.
  const runtimeSubfolder = join(runtimeFolder, 'runtime')
  return {
    digest,
    release: { ...release, product_version: String(release.product_version ?? '') },
    frontendRoot,
    frontendEntry,
    backendRoot,
    backendPackageRoot,
    runtimeRoot: existsSync(runtimeSubfolder) ? runtimeSubfolder : runtimeFolder,
    runtimeSha256,
  }
}
