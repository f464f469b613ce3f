import type { JsonRecord, ProductError, RestartAnswer } from '../contract/webui'
import type { BackendStartResult, BackendStatus } from './backend-startup-status'
import type { PortOwnership } from './port-ownership'
import type { ProductRelease } from './product-store'
import type { PreparedRuntime } from './runtime-python'
import type { StorageLayout } from './storage-layout'

type Environment = Record<string, string | undefined>

/** Fixed when the shell loads. */
export interface BackendSettings {
  host: string
  port: number
  startTimeoutMs: number
  /** Never below the start time-out. */
  runtimeImportTimeoutMs: number
  externalRecoveryDelayMs: number
  shutdownGraceMs: number
}

export function readBackendSettings(env: Environment = process.env): BackendSettings {
  const startTimeoutMs = Number(env.WEBUI_DESKTOP_BACKEND_START_TIMEOUT_MS || 45_000)
  return {
    host: '127.0.0.1',
    port: Number(env.WEBUI_DESKTOP_BACKEND_PORT || env.WEBUI_BACKEND_PORT || 18100),
    startTimeoutMs,
    runtimeImportTimeoutMs: Math.max(startTimeoutMs, Number(env.WEBUI_DESKTOP_RUNTIME_IMPORT_TIMEOUT_MS || 180_000)),
    externalRecoveryDelayMs: Math.max(250, Number(env.WEBUI_EXTERNAL_BACKEND_RECOVERY_DELAY_MS) || 1000),
    shutdownGraceMs: 5000,
  }
}

/** With what the backend was last started; other programs of its payload run the same way. */
export interface ManagedSidecarContext {
  payloadRoot: string
  runtime: PreparedRuntime
  backendLogPath: string
  env: Environment
}

interface Dependencies {
  packaged: boolean
  settings: BackendSettings
  shellVersion: string
  layout: () => StorageLayout
  status: BackendStatus
  isQuitting: () => boolean
  resolvePackagedSidecarPath: () => string | null
  /** Null in a development run; throws when the product store has no usable release. */
  activeProductRelease: () => ProductRelease | null
  /** Made afresh for each use, which fails when the updater program or its files are missing. */
  productUpdateService: () => { commit(releaseDigest: string): unknown; rollback(): unknown }
  ensureRuntime: (payloadRoot: string, logsDir: string, signal: AbortSignal) => Promise<PreparedRuntime>
  ensureProductReleaseRuntime: (
    release: ProductRelease,
    logsDir: string,
    signal: AbortSignal,
  ) => Promise<PreparedRuntime>
  buildManagedSidecarEnv: (options: {
    payloadRoot: string
    runtime: PreparedRuntime
    storageRoot: string
    robotClientWorkdir: string
    productVersion: string
  }) => Environment
  ports: PortOwnership
  /** Into the main window. */
  loadFrontendEntry: (entry: string) => Promise<void>
  loadProductRecovery: (errors: { primary_error: string; fallback_error?: string }) => Promise<void>
  captureSidecarSentryEvent: (
    reason: string,
    detail: string,
    extra: JsonRecord,
    productError?: ProductError | null,
  ) => void
  log: (message: string) => void
  env?: Environment
}

/** Starts, restarts and stops the local backend: one child process, and one start at a time. */
export function createBackendSupervisor({ settings, env = process.env }: Dependencies) {
  const sidecarBaseUrl = env.WEBUI_BACKEND_BASE_URL || `https://${settings.host}:${settings.port}`

  return {
    /** Where the backend answers; a start may change it. */
    get sidecarBaseUrl(): string {
      return sidecarBaseUrl
    },
    /** Null until a backend has been started by this shell. */
    get lastManagedSidecarContext(): ManagedSidecarContext | null {
      return null
    },
    /** The start sequence. Never rejects; the caller puts the result into the status. */
    async ensureBackend(): Promise<BackendStartResult> {
      throw new Error('backend supervision is not built yet')
    },
    /** Restarts on that release, or on the development payload. Never rejects; writes the result into the status. */
    async restartManagedSidecarForProductRelease(_release: ProductRelease | null): Promise<BackendStartResult> {
      throw new Error('backend supervision is not built yet')
    },
    /** The operator's restart. Never rejects. */
    async restartBackendFromRenderer(): Promise<RestartAnswer> {
      throw new Error('backend supervision is not built yet')
    },
    /** Resolves when the backend is gone, and with it every start that was asked for before. Never rejects. */
    async terminateSidecarGracefully(): Promise<void> {
      throw new Error('backend supervision is not built yet')
    },
  }
}

export type BackendSupervisor = ReturnType<typeof createBackendSupervisor>
