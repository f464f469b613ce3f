import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { resolveProductRelease } from '../installation/product-store'
import { pruneProductRuntimePreparationMarkers } from '../python/product-runtime-preparation'
import { consumeProductActivationStartupMarker } from './product-activation-marker'
import { importProductBaseline } from './product-baseline'
import {
  packagedProductBaselineIdentity,
  readPackagedProductBaselineIdentity,
  writePackagedProductBaselineIdentity,
} from './product-baseline-marker'
import type { ProductInstallation } from './product-installation'

/** The runtimes that a start can still come to need. */
function retainedRuntimes(storeRoot: string): string[] {
  return (['active', 'previous'] as const).flatMap((which) => {
    try {
      return resolveProductRelease({ storeRoot, which })?.runtimeSha256 ?? []
    } catch {
      return [] // A damaged previous release cannot be returned to, so nothing is kept for it.
    }
  })
}

/** Whether the store has had this baseline, so that a lost marker takes nobody back to it from a newer release. */
function holdsBaseline(storeRoot: string, baselineIdentity: string): boolean {
  const releases = join(storeRoot, 'releases')
  try {
    return readdirSync(releases)
      .map((digest) => join(releases, digest))
      .some(
        (release) =>
          existsSync(join(release, 'release.json')) &&
          packagedProductBaselineIdentity({ baselineRoot: release }) === baselineIdentity,
      )
  } catch {
    return false // Importing it once more is always possible.
  }
}

/** Makes sure that a packaged application has a release to run. Its failure is for the recovery page. */
export async function reconcileProductStoreBeforeStartup({
  installation,
  stateRoot,
  signal,
  log,
}: {
  installation: ProductInstallation
  stateRoot: string
  signal: AbortSignal
  log: (message: string) => void
}): Promise<void> {
  const baselineRoot = installation.productBaselineRoot()
  if (!existsSync(baselineRoot)) throw new Error(`Product Release baseline is missing: ${baselineRoot}`)
  const service = installation.productUpdateService(signal)
  const { active_release } = await service.status()
  const baselineIdentity = packagedProductBaselineIdentity({ baselineRoot })
  const { storeRoot } = installation.updater()
  let imported = readPackagedProductBaselineIdentity({ stateRoot })
  if (!imported && holdsBaseline(storeRoot, baselineIdentity)) {
    imported = baselineIdentity
    writePackagedProductBaselineIdentity({ stateRoot, baselineIdentity })
  }
  const activated = consumeProductActivationStartupMarker({ stateRoot })

  if (activated && activated === active_release) {
    log(`Product Release activation startup accepted digest=${activated}`)
  } else if (!active_release || imported !== baselineIdentity) {
    const { release_digest } = await importProductBaseline({ ...installation.updater(), baselineRoot, signal })
    writePackagedProductBaselineIdentity({ stateRoot, baselineIdentity })
    log(`Product Release packaged baseline activated digest=${release_digest ?? ''}`)
  } else {
    await service.reconcile()
  }

  resolveProductRelease({ storeRoot })
  pruneProductRuntimePreparationMarkers({ stateRoot, keepRuntimeDigests: retainedRuntimes(storeRoot) })
}
