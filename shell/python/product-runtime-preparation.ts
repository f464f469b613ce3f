import { readdirSync, realpathSync, rmSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import type { ProductRelease } from '../installation/product-store'
import type { StorageLayout } from '../installation/storage-layout'
import { asRecord, readJson } from '../system/json-record'
import { tryAppendLog } from '../system/log-retention'
import { replaceFile } from '../system/replace-file'
import { type PreparedRuntime, STANDARD_MANIFEST } from './prepared-runtime'
import { resolveRuntimePython, runCondaUnpack } from './runtime-python'

const MARKER_NAME = /^product-runtime-([0-9a-f]{64})\.prepared\.json$/

interface Waiting {
  attempts?: number
  delayMs?: number
  signal?: AbortSignal
}

export async function waitForRuntimePython(
  runtimeRoot: string,
  { attempts = 100, delayMs = 50, signal }: Waiting = {},
): Promise<{ runtimePython: string; attempts: number } | null> {
  for (let attempt = 1; attempt <= attempts; attempt += 1) {
    if (attempt > 1) await pause(delayMs, undefined, { signal })
    const runtimePython = resolveRuntimePython(runtimeRoot)
    if (runtimePython) return { runtimePython, attempts: attempt }
  }
  return null
}

/** A slot that the updater has just put in place may take a moment to show its files. */
export async function ensureRuntimePythonWithFallback({
  slotRoot,
  fallbackRoot,
  onLog,
  ...waiting
}: Waiting & { slotRoot: string; fallbackRoot: string; onLog: (message: string) => void }): Promise<{
  runtimeRoot: string
  runtimePython: string
  degraded: boolean
}> {
  const atOnce = resolveRuntimePython(slotRoot)
  if (atOnce) return { runtimeRoot: slotRoot, runtimePython: atOnce, degraded: false }
  onLog(`waiting for Product Release runtime Python visibility: ${slotRoot}`)
  const found = await waitForRuntimePython(slotRoot, waiting)
  if (found) {
    onLog(`Product Release runtime Python became visible after ${found.attempts} attempts`)
    return { runtimeRoot: slotRoot, runtimePython: found.runtimePython, degraded: false }
  }
  const fallbackPython = resolveRuntimePython(resolve(fallbackRoot))
  if (!fallbackPython) {
    throw new Error(`Product Release Runtime is missing Python after bounded visibility wait: ${slotRoot}`)
  }
  onLog(`runtime slot did not expose Python; executing via legacy store expansion: ${fallbackRoot}`)
  return { runtimeRoot: resolve(fallbackRoot), runtimePython: fallbackPython, degraded: true }
}

interface RuntimePlace {
  stateRoot: string
  runtimeDigest: string
  runtimeRoot: string
}

function markerPath({ stateRoot, runtimeDigest }: Pick<RuntimePlace, 'stateRoot' | 'runtimeDigest'>) {
  const name = `product-runtime-${runtimeDigest.trim()}.prepared.json`
  if (!MARKER_NAME.test(name)) throw new Error('Product Runtime preparation requires a runtime digest')
  return join(stateRoot, name)
}

/** A relocated runtime only works where it was relocated: under the same name and behind the same links. */
function executionIdentity(runtimeRoot: string) {
  return { execution_root: resolve(runtimeRoot), resolved_root: realpathSync.native(runtimeRoot) }
}

export function isProductRuntimePrepared(place: RuntimePlace): boolean {
  try {
    const marker = asRecord(readJson(markerPath(place)))
    const { execution_root, resolved_root } = executionIdentity(place.runtimeRoot)
    if (marker.runtime_digest !== place.runtimeDigest) return false
    if (marker.schema === 1) return marker.runtime_root === resolved_root
    return marker.schema === 2 && marker.execution_root === execution_root && marker.resolved_root === resolved_root
  } catch {
    return false // Preparing once more does no harm.
  }
}

export function markProductRuntimePrepared(place: RuntimePlace) {
  const marker = { schema: 2, runtime_digest: place.runtimeDigest, ...executionIdentity(place.runtimeRoot) }
  replaceFile(markerPath(place), `${JSON.stringify(marker)}\n`)
}

/** Forgets the runtimes that the product store no longer keeps. */
export function pruneProductRuntimePreparationMarkers({
  stateRoot,
  keepRuntimeDigests,
}: {
  stateRoot: string
  keepRuntimeDigests: readonly string[]
}) {
  const kept = new Set(keepRuntimeDigests.map((digest) => digest.trim()))
  let names: string[]
  try {
    names = readdirSync(stateRoot)
  } catch {
    return // No folder, no markers.
  }
  for (const name of names) {
    const digest = MARKER_NAME.exec(name)?.[1]
    if (!digest || kept.has(digest)) continue
    try {
      rmSync(join(stateRoot, name))
    } catch {
      // The next start tries again.
    }
  }
}

interface Dependencies {
  layout: () => StorageLayout
  log: (message: string) => void
  platform?: NodeJS.Platform
  /** How long a runtime may take to show its files. */
  visibility?: Pick<Waiting, 'attempts' | 'delayMs'>
}

/** Makes the runtime of an installed release ready. */
export function createProductRuntimePreparation({
  layout,
  log,
  platform = process.platform,
  visibility = {},
}: Dependencies) {
  async function ensureProductReleaseRuntime(
    release: ProductRelease,
    logsDir: string,
    signal?: AbortSignal,
  ): Promise<PreparedRuntime> {
    const logPath = join(logsDir, 'runtime-bootstrap.log')
    const logPreparation = (message: string) => tryAppendLog(logPath, message)
    const { productStoreRoot, stateRoot } = layout()
    const { runtimeRoot, runtimePython, degraded } = await ensureRuntimePythonWithFallback({
      slotRoot: resolve(release.runtimeRoot),
      fallbackRoot: join(productStoreRoot, 'blobs', release.runtimeSha256, 'expanded'),
      onLog: logPreparation,
      signal,
      ...visibility,
    })
    if (degraded) {
      log(`Product Release runtime slot did not expose Python; backend executes via legacy store root=${runtimeRoot}`)
    }

    const place = { stateRoot, runtimeDigest: release.runtimeSha256, runtimeRoot }
    if (platform === 'darwin') {
      // Built and signed as it is: relocating it here would break the signature.
      logPreparation(`using packaged prepared Product Release runtime: ${runtimeRoot}`)
    } else if (isProductRuntimePrepared(place)) {
      logPreparation(`using prepared Product Release runtime: ${runtimeRoot}`)
    } else {
      await runCondaUnpack(runtimeRoot, runtimePython, logPath, { targetPlatform: platform, signal })
      markProductRuntimePrepared(place)
    }
    return { manifest: STANDARD_MANIFEST, runtimeRoot, runtimePython, logPath }
  }

  return { ensureProductReleaseRuntime }
}
