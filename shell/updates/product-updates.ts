/*
 * Joins the updater service, the download supervisor and the restart of the application into the
 * operations offered for product updates. A check feeds the supervisor, which a download and a
 * later apply depend on; its changes are pushed out on top of the last status read from the
 * updater. Applying and rolling back share one path: stop the backend, change the store, then
 * relaunch, or bring the backend back if the change failed. A single abort controller covers the
 * service's runs and is replaced after each stop.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { JsonRecord, ProductUpdateStatus } from '../../contract/webui'
import { resolveProductRelease } from '../installation/product-store'
import type { StorageLayout } from '../installation/storage-layout'
import type { UpdateRestart } from './desktop-update'
import { writeProductActivationStartupMarker } from './product-activation-marker'
import type { ProductInstallation } from './product-installation'
import { runProductRecoveryDiagnosis } from './product-recovery-diagnose'
import { createProductUpdateSupervisor } from './product-update-supervisor'
import { reconcileProductStoreBeforeStartup } from './reconcile-product-store'

interface Dependencies {
  packaged: boolean
  installation: ProductInstallation
  /**
   * A function, so the paths are looked up when an operation needs them and not when this object
   * is built.
   */
  layout: () => StorageLayout
  /** Empty when this distribution looks nowhere for new releases; throws when its profile is invalid. */
  productPointerUrl: () => string
  logPath: () => string
  pushStatus: (status: ProductUpdateStatus) => void
  restart: UpdateRestart
  log: (message: string) => void
}

/** New product releases: finds, downloads and activates them, and goes back to the previous one. */
export function createProductUpdates(dependencies: Dependencies) {
  const { packaged, installation, layout, restart, log } = dependencies
  let supervisor: ReturnType<typeof createProductUpdateSupervisor> | null = null
  // The updater's last successful status answer. Pushed snapshots carry no such fields themselves,
  // so they are laid over this one; until a first answer it is empty.
  let baseStatus: JsonRecord = {}
  let leaving = new AbortController()
  let restarting = false

  // Built anew for each use, so that a run started after a stop gets the current signal and not
  // the aborted one.
  const service = () => installation.productUpdateService(leaving.signal)

  // Created on first use and then kept, because what was checked, staged or is being downloaded
  // lives only in it.
  function productUpdateSupervisor() {
    supervisor ??= createProductUpdateSupervisor({
      service: service(),
      progressFile: join(layout().productStoreRoot, 'update-progress.json'),
      onChange: (snapshot) => dependencies.pushStatus({ ...baseStatus, available: true, ...snapshot }),
    })
    return supervisor
  }

  /** What is missing for an update; null when nothing is. */
  function productUpdateUnavailableStatus(): (ProductUpdateStatus & { missing: string[] }) | null {
    // The names are also what the recovery diagnosis looks for in the missing list, so both places
    // must change together.
    const needs: [name: string, present: boolean][] = [
      ['updater', existsSync(installation.productUpdaterBinary())],
      ['trust', existsSync(installation.productTrustFile())],
      ['product_store', Boolean(layout().productStoreRoot)],
      ['channel', Boolean(dependencies.productPointerUrl())],
    ]
    const missing = needs.flatMap(([name, present]) => (present ? [] : [name]))
    if (missing.length === 0) return null
    return {
      status: 'unavailable',
      available: false,
      checked: false,
      staged: false,
      staged_release_digest: null,
      unavailable_reason: 'development_configuration_missing',
      missing,
    }
  }

  // Failures come back as a status with phase failed instead of a rejection. That includes an
  // invalid profile, since the availability test runs inside the try.
  async function getProductUpdateStatus(): Promise<ProductUpdateStatus> {
    try {
      const unavailable = productUpdateUnavailableStatus()
      if (unavailable) return unavailable
      baseStatus = await service().status()
      return { available: true, ...productUpdateSupervisor().snapshot(baseStatus) }
    } catch (error) {
      const { message } = error as Error
      log(`Product Update status unavailable: ${message}`)
      return { available: false, checked: true, update_available: false, update_phase: 'failed', error: message }
    }
  }

  async function check(): Promise<JsonRecord> {
    try {
      const found = await service().check()
      productUpdateSupervisor().setChecked(found)
      return found
    } catch (error) {
      // The supervisor keeps the failure for the page, but a release already staged stays
      // applicable. The caller still gets the rejection.
      productUpdateSupervisor().checkFailed(error as Error)
      throw error
    }
  }

  async function downloadProductUpdate(): Promise<ProductUpdateStatus> {
    if (productUpdateUnavailableStatus()) {
      throw new Error('Product Update is unavailable in this development build')
    }
    // Checking again first gives the supervisor the digest offered now, which it demands of the
    // staged release.
    const found = await check()
    if (found.update_available !== true) throw new Error('No Product update is available')
    // Returns once the download has started, not when it ends; progress and the outcome arrive
    // through pushStatus.
    productUpdateSupervisor().startDownload()
    return getProductUpdateStatus()
  }

  // Gives undefined for a store that cannot be resolved, so a caller can compare two readings
  // without handling errors.
  function activeRelease(): string | undefined {
    try {
      return resolveProductRelease({ storeRoot: layout().productStoreRoot })?.digest
    } catch {
      return undefined // The next start makes a damaged store whole.
    }
  }

  /** The change is made while no backend runs from the store. Without it the application stays, with its backend. */
  async function restartInto(change: () => Promise<JsonRecord>): Promise<JsonRecord> {
    // Must be read before the change, as it is the only way to tell later whether the store moved
    // on.
    const before = activeRelease()
    try {
      await restart.shutdownSidecar()
      // With abc active before, a failed run that leaves abc active is a real failure and goes to
      // the outer catch. If def is active by then, the change counts as made, and the relaunch
      // goes ahead with an empty record.
      const result = await change().catch((error: Error) => {
        // The updater may have done its work and failed to say so. Then the page shown here is no longer the backend's.
        if (activeRelease() === before) throw error
        log(`Product Update went on without an answer: ${error.message}`)
        return {}
      })
      restart.leave({ relaunch: true })
      return result
    } catch (error) {
      log(`Product Update restart failed: ${(error as Error).message}`)
      // Also reached when the shutdown itself fails. The error is passed on only after the
      // backend's recovery has been awaited.
      await restart.recoverBackend()
      throw error
    }
  }

  async function activate(releaseDigest: string): Promise<JsonRecord> {
    const record = await service().activate(releaseDigest)
    try {
      const { stateRoot } = layout()
      // The next start compares this digest with the active_release that the updater reports and,
      // if they match, skips both baseline import and reconciling. The updater's own answer
      // therefore comes before the requested digest.
      writeProductActivationStartupMarker({ stateRoot, releaseDigest: String(record.active_release || releaseDigest) })
    } catch (error) {
      // The release is active already. Without its marker the next start only checks the store once more.
      log(`Product activation startup marker could not be written: ${(error as Error).message}`)
    }
    return record
  }

  /** A second press, of whichever button, must not disturb the first. */
  async function alone(work: () => Promise<JsonRecord>): Promise<JsonRecord> {
    // Nothing is awaited between this test and setting the flag, so two calls cannot both get
    // through.
    if (restarting) throw new Error('The application is already restarting.')
    restarting = true
    try {
      // Inside the try, so a refusal releases the flag and a later press can succeed.
      await restart.assertAllowed()
      return await work()
    } finally {
      restarting = false
    }
  }

  return {
    async reconcileStoreBeforeStartup(): Promise<void> {
      // A development run has no release of its own.
      if (!packaged) return
      const { stateRoot } = layout()
      await reconcileProductStoreBeforeStartup({ installation, stateRoot, signal: leaving.signal, log })
    },

    /** Ends a download and whatever else the updater is doing. */
    stop() {
      // A download runs under its own abort signal, so aborting the shared controller would not
      // end it.
      supervisor?.stop()
      leaving.abort()
      // An aborted signal stays aborted; without a new controller, later runs would be ended as
      // soon as they began.
      leaving = new AbortController()
    },

    getProductUpdateStatus,

    async checkProductUpdate(): Promise<ProductUpdateStatus> {
      const unavailable = productUpdateUnavailableStatus()
      if (unavailable) return unavailable
      await check()
      return getProductUpdateStatus()
    },

    downloadProductUpdate,

    restartToApplyProductUpdate: () =>
      alone(async () => {
        // Throws when nothing is staged or a download is running, before the backend has been
        // touched.
        const releaseDigest = productUpdateSupervisor().markApplying()
        try {
          await restartInto(() => activate(releaseDigest))
        } catch (error) {
          // Puts the phase back to ready; the staged digest was kept, so applying can be tried
          // again without another download.
          productUpdateSupervisor().applyFailed()
          throw error
        }
        return { status: 'ok', release_digest: releaseDigest, restarting: true }
      }),

    rollbackProductUpdate: () =>
      alone(async () => ({ ...(await restartInto(() => service().rollback())), restarting: true })),

    async diagnoseProductRecovery(): Promise<JsonRecord> {
      // A null status means nothing is missing, so the empty list marks all four components as
      // present.
      const missing = productUpdateUnavailableStatus()?.missing ?? []
      return runProductRecoveryDiagnosis({
        packaged,
        updaterPath: installation.productUpdaterBinary(),
        logPath: dependencies.logPath(),
        components: {
          updater: !missing.includes('updater'),
          trust: !missing.includes('trust'),
          store: !missing.includes('product_store'),
          channel: !missing.includes('channel'),
        },
        readStatus: async () => service().status(),
      })
    },
  }
}
