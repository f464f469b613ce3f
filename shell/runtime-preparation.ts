import type { BackendStatus } from './backend-startup-status'
import type { PreparedRuntime } from './runtime-python'
import type { StorageLayout } from './storage-layout'

interface Dependencies {
  layout: () => StorageLayout
  status: Pick<BackendStatus, 'updateBackendStartupStatus'>
  platform?: NodeJS.Platform
  env?: NodeJS.ProcessEnv
}

/** Makes a runtime ready for a development run, from the payload or from a Python of this computer. */
export function createRuntimePreparation(_dependencies: Dependencies) {
  /** The signal ends a preparation under way; the next start begins it again. */
  async function ensureRuntime(
    _payloadRoot: string,
    _logsDir: string,
    _signal?: AbortSignal,
  ): Promise<PreparedRuntime> {
    throw new Error('runtime preparation is not built yet')
  }
  return { ensureRuntime }
}
