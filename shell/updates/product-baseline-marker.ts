/*
 * Derives an identity for the bundled release by hashing its release.json, and keeps the last
 * recorded identity in a marker file below the state folder. Reading and writing share one path
 * and one field name, so what is stored here can later be compared with a freshly computed hash.
 */
import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { isDigest, readDigestMarker, writeDigestMarker } from '../installation/digest-marker'

const FIELD = 'baseline_identity'
const markerPath = (stateRoot: string) => join(stateRoot, 'packaged-product-baseline.json')

/** Changes with every application that brings another release along. */
export function packagedProductBaselineIdentity({ baselineRoot }: { baselineRoot: string }): string {
  // Hashes the raw bytes, so even a change in whitespace gives another identity.
  return createHash('sha256')
    .update(readFileSync(join(baselineRoot, 'release.json')))
    .digest('hex')
}

/** The baseline that was imported last; empty when none is known. */
export function readPackagedProductBaselineIdentity({ stateRoot }: { stateRoot: string }): string {
  return readDigestMarker(markerPath(stateRoot), FIELD)
}

export function writePackagedProductBaselineIdentity({
  stateRoot,
  baselineIdentity,
}: {
  stateRoot: string
  baselineIdentity: string
}) {
  const identity = baselineIdentity.trim()
  // Checked before the write, so a malformed identity throws and leaves the stored marker as it
  // was.
  if (!isDigest(identity)) throw new Error('Packaged Product baseline marker requires a baseline identity')
  writeDigestMarker(markerPath(stateRoot), FIELD, identity)
}
