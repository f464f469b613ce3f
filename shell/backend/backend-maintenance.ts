import { setTimeout as pause } from 'node:timers/promises'
import type { ProductRelease } from '../installation/product-store'
import type { BackendStartResult, BackendStatus } from './backend-startup-status'

interface Dependencies {
  backend: {
    terminateSidecarGracefully: () => Promise<void>
    restartManagedSidecarForProductRelease: (release: ProductRelease | null) => Promise<BackendStartResult>
  }
  activeProductRelease: () => ProductRelease | null
  status: BackendStatus
  isQuitting: () => boolean
  /** Work with the arms goes on, which only the backend can stop. */
  armsAtWork: () => boolean
  backendLogPath: () => string
}

const STOPPED = 'maintenance'
const ARMS_LOOK_MS = 250

/** Takes the backend away while others work on its files, and brings it back, with a status that stays true. */
export function createBackendMaintenance(dependencies: Dependencies) {
  const { backend, status, isQuitting } = dependencies

  function fail(error: string, phase: string): BackendStartResult {
    const result = { ready: false, error, detail: null, logPath: dependencies.backendLogPath(), managed: true }
    status.replaceBackendStartupStatus({ ...result, phase })
    return result
  }

  return {
    /** Waits for whoever has begun work with the arms meanwhile. */
    async stopBackend() {
      while (dependencies.armsAtWork() && !isQuitting()) await pause(ARMS_LOOK_MS)
      await backend.terminateSidecarGracefully()
      if (isQuitting()) return
      status.replaceBackendStartupStatus({
        ready: false,
        starting: true,
        phase: STOPPED,
        logPath: dependencies.backendLogPath(),
        managed: true,
      })
    },

    /** Never rejects. */
    async startBackend({ failedPhase = 'maintenance-restart-failed' } = {}): Promise<BackendStartResult> {
      try {
        const result = await backend.restartManagedSidecarForProductRelease(dependencies.activeProductRelease())
        if (!result.ready && !isQuitting()) {
          const error = result.error ?? 'local backend restart failed'
          status.replaceBackendStartupStatus({ ...result, error, phase: failedPhase })
        }
        return result
      } catch (error) {
        return fail((error as Error).message, failedPhase)
      }
    },

    /** After work that ended without a new start, the operator learns that there is no backend, and can start it. */
    reportIfStopped() {
      if (status.record.phase !== STOPPED || isQuitting()) return
      fail('The local backend was stopped for maintenance and has not been started again.', 'backend-exited')
      status.notifyBackendStartupStatus()
    },
  }
}
