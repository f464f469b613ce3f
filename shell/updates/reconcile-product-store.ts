import { existsSync } from 'node:fs'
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
  const imported = readPackagedProductBaselineIdentity({ stateRoot })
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

  const { storeRoot } = installation.updater()
  resolveProductRelease({ storeRoot })
  pruneProductRuntimePreparationMarkers({ stateRoot, keepRuntimeDigests: retainedRuntimes(storeRoot) })
}
