/*
 * Sets out how callers reach the runtime preparation: a factory takes the dependencies and returns
 * one asynchronous operation, while pruning markers is a separate synchronous function. An error
 * in the first arrives as a rejected promise, in the second as a direct throw.
 */
import type { ProductRelease } from './product-store'
import type { PreparedRuntime } from './runtime-python'
import type { StorageLayout } from './storage-layout'

interface Dependencies {
  layout: () => StorageLayout
  log: (message: string) => void
  platform?: NodeJS.Platform
}

/** Makes the runtime of an installed release ready. */
export function createProductRuntimePreparation(_dependencies: Dependencies) {
  async function ensureProductReleaseRuntime(
    _release: ProductRelease,
    _logsDir: string,
    _signal?: AbortSignal,
  ): Promise<PreparedRuntime> {
    throw new Error('runtime preparation is not built yet')
  }
  return { ensureProductReleaseRuntime }
}

export function pruneProductRuntimePreparationMarkers(_options: {
  stateRoot: string
  keepRuntimeDigests: readonly string[]
}) {
  throw new Error('runtime preparation is not built yet')
}
