import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { isDigest, readDigestMarker, writeDigestMarker } from '../installation/digest-marker'

const FIELD = 'release_digest'
const markerPath = (stateRoot: string) => join(stateRoot, 'product-activation-startup.json')

/** Tells the next start that its release has just been activated on purpose. */
export function writeProductActivationStartupMarker({
  stateRoot,
  releaseDigest,
}: {
  stateRoot: string
  releaseDigest: string
}) {
  const digest = releaseDigest.trim()
  if (!isDigest(digest)) throw new Error('Product activation startup marker requires a release digest')
  writeDigestMarker(markerPath(stateRoot), FIELD, digest)
}

/** Speaks of one start only, so it is gone after it was read. */
export function consumeProductActivationStartupMarker({ stateRoot }: { stateRoot: string }): string {
  const digest = readDigestMarker(markerPath(stateRoot), FIELD)
  rmSync(markerPath(stateRoot), { force: true })
  return digest
}
