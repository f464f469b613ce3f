/**
 * What a page and the shell say to each other, each member declared once.
 * A page outside the shell has no bridge, so callers write `window.webui?.openExternalUrl?.(url)`.
 */

export type JsonRecord = Record<string, unknown>

/** What the shell has to tell of its own accord. A page shows its own text for the code or the name, if it has one. */
export interface StartupNotice {
  level: 'warning' | 'error'
  code?: number
  name?: string
  user_message: string
}

export interface CrashReportState {
  enabled: boolean
  environment?: string
  release?: string
}

export type ErrorSeverity = 'user_action_required' | 'service_degraded' | 'error'
export type ErrorReporting = 'product_event' | 'sampled_event' | 'exception'

export interface ErrorDiagnostics {
  excerpt: string
  key_lines: string[]
  truncated: boolean
}

/** The product's error record, as the backend sends it and the shell builds it for start-up failures. */
export interface ProductError {
  /** Null where the name alone tells. */
  code: number | null
  name: string
  domain: string
  user_message: string
  retryable: boolean
  severity: ErrorSeverity
  reporting: ErrorReporting
  debug_message: string
  context: JsonRecord
  diagnostics: ErrorDiagnostics
}

/** The backend's state as a page sees it. */
export interface BackendStartupStatus {
  ready: boolean
  starting: boolean
  phase: string | null
  progress: number | null
  message: string | null
  component: string | null
  module: string | null
  currentItem: number | null
  totalItems: number | null
  elapsedSeconds: number
  processedBytes: number | null
  totalBytes: number | null
  processedFiles: number | null
  totalFiles: number | null
  bytesPerSecond: number | null
  etaSeconds: number | null
  activities: JsonRecord[]
  error: string | null
  detail: ProductError | null
  logPath: string | null
  managed: boolean
  actions: { restartBackend: boolean; openLog: boolean }
}

export interface Refusal {
  ok: false
  error: string
}

export type Outcome<Success = unknown> = ({ ok: true } & Success) | Refusal

export type RestartAnswer = JsonRecord & { ok: boolean; error?: string | null; status: BackendStartupStatus }

export interface QuitGuard {
  active: boolean
  reason: string | null
}

export interface QuitBlocked {
  reason: string | null
  /** 0 for a refused reload, which is no attempt to quit. */
  attempt: number
  forceNext: boolean
}

export interface KeepAwake {
  active: boolean
  id: number | null
}

export interface WindowsLongPathStatus {
  supported: boolean
  enabled: boolean | null
}

export interface EdgeAgentIdentity {
  runMode: string
  remoteEnabled: boolean
  pairingCode: string
  phase: string
  deviceId: string
}

export type EdgeAgentAnswer =
  { ok: true; pairingCode?: string } | { ok: false; reason: string } | { ok: false; code: number; message: string }

export interface DataLocation {
  platform: string
  dataRoot: string
  canChange: boolean
  blockedReason: DataMigrationErrorCode | null
  migrating: boolean
}

/** In the order in which a move passes them. */
export const DATA_MIGRATION_PHASES = [
  'preflight',
  'stopping',
  'checkpointing',
  'scanning',
  'copying',
  'verifying',
  'linking',
  'rewriting',
  'switching',
  'starting',
  'rebuilding',
  'done',
] as const

export type DataMigrationPhase = (typeof DATA_MIGRATION_PHASES)[number]

/** Why the data folder was not moved. */
export const DATA_MIGRATION_ERROR_CODES = [
  'same_location',
  'target_inside_current',
  'current_inside_target',
  'inside_install_dir',
  'inside_app_dir',
  'target_not_empty',
  'staging_exists',
  'target_not_writable',
  'link_unsupported',
  'link_check_failed',
  'path_too_long',
  'old_root_deleting',
  'old_root_delete_failed',
  'active_tasks',
  'active_tasks_check_failed',
  'external_link',
  'measure_failed',
  'insufficient_space',
  'space_check_failed',
  'unsupported_link',
  'special_file',
  'disk_full',
  'copy_failed',
  'verify_failed',
  'link_failed',
  'rewrite_failed',
  'database_busy',
  'source_missing',
  'cancelled',
  'spawn_failed',
  'switch_failed',
  'start_failed',
  'rebuild_failed',
  'migration_running',
  'invalid_target',
  'runtime_unavailable',
  'env_override',
  'unsupported_platform',
  'unexpected',
] as const

export type DataMigrationErrorCode = (typeof DATA_MIGRATION_ERROR_CODES)[number]

export interface DataMigrationProgress {
  phase: DataMigrationPhase
  bytes_done?: number
  bytes_total?: number
  files_done?: number
  files_total?: number
  /** What is left to the operator of a move that the shell has gone on with by itself. */
  notice?: StartupNotice
}

export interface DataMigrationRefusal {
  ok: false
  /** "canceled" when the operator chose no folder. */
  code: DataMigrationErrorCode | 'canceled'
  detail?: JsonRecord
  target?: string
  /** Where the data is now. */
  currentRoot?: string
}

/** A folder to which the data can be moved. */
export interface DataMigrationTarget {
  ok: true
  target: string
  currentRoot: string
  dataBytes: number
  freeBytes: number
  requiredBytes: number
}

export type DataMigrationResult = { ok: true; dataRoot: string } | DataMigrationRefusal

export type ProductUpdatePhase =
  'idle' | 'current' | 'available' | 'downloading' | 'verifying' | 'expanding' | 'ready' | 'failed' | 'applying'

/** Where the update to a new release stands. It also carries whatever else the updater program says of the release. */
export interface ProductUpdateStatus {
  /** "unavailable" when this installation lacks what an update needs. */
  status?: string
  unavailable_reason?: string
  missing?: string[]
  available: boolean
  /** The channel has been asked. */
  checked: boolean
  update_available?: boolean
  update_phase?: ProductUpdatePhase
  downloading?: boolean
  progress?: { percent?: number; downloaded_bytes?: number; total_bytes?: number } | null
  /** Why the last check or download failed; the code and the name find the page's own text for it. */
  error?: string | null
  error_code?: number | null
  error_name?: string
  staged?: boolean
  staged_release_digest?: string | null
  actions?: { can_check: boolean; can_download: boolean; can_apply: boolean }
  product_version?: string
  installer_required?: boolean
  download_url?: string
  previous_release?: string | null
}

/** Fixed while a page lives; read afresh at each load. */
export interface WebuiValues {
  appMode: string
  backendBaseUrl: string
  frontendBaseUrl: string | null
  platform: string
  startupNotices: readonly StartupNotice[]
  distributionNamespace: string
  /** Why the quit guard was on when the shell loaded the page; empty when it was off. */
  guardedFor: string
  sentry: CrashReportState
}

export interface WebuiLocalHelpers {
  /** The absolute address of a path at the backend. */
  apiUrl(pathname: string): string
}

export interface WebuiRequests {
  openExternalUrl(url: string): Promise<boolean>
  getProductUpdateStatus(): Promise<ProductUpdateStatus>
  diagnoseProductRecovery(): Promise<JsonRecord>
  revealDesktopLog(): Promise<{ ok: true; path: string } | { ok: false; error: 'log_not_available'; path: string }>
  checkProductUpdate(): Promise<ProductUpdateStatus>
  downloadProductUpdate(): Promise<ProductUpdateStatus>
  startProductUpdateDownload(): Promise<ProductUpdateStatus>
  restartToApplyProductUpdate(): Promise<JsonRecord>
  getDesktopUpdateStatus(): Promise<JsonRecord | null>
  restartToApplyDesktopUpdate(): Promise<JsonRecord>
  rollbackProductUpdate(): Promise<JsonRecord>
  setRecordingKeepAwake(enabled: boolean): Promise<KeepAwake>
  sendNativeRecordingKey(keyName: string): Promise<Outcome>
  getBackendStartupStatus(): Promise<BackendStartupStatus>
  restartBackendSidecar(): Promise<RestartAnswer>
  getWindowsLongPathStatus(): Promise<WindowsLongPathStatus>
  enableWindowsLongPaths(): Promise<Outcome>
  exportStartupDiagnostics(): Promise<{ ok: true; path: string } | { ok: false; canceled: true } | Refusal>
  restartDesktopApp(): Promise<true>
  setQuitGuard(guard?: QuitGuard): Promise<QuitGuard>
  edgeAgentStart(): Promise<EdgeAgentAnswer>
  edgeAgentStop(): Promise<EdgeAgentAnswer>
  edgeAgentRefreshIdentity(): Promise<EdgeAgentAnswer>
  edgeAgentIdentity(): Promise<EdgeAgentIdentity>
  executeStoragePlan(request: { planId: string; digest: string }): Promise<JsonRecord & { ok: boolean }>
  executeStorageCommand(request: { transactionId: string; action: string }): Promise<JsonRecord & { ok: boolean }>
  showStorageItem(request: { kind: 'zone' | 'export' | 'receipt'; id: string }): Promise<Outcome>
  getDataLocation(): Promise<DataLocation>
  chooseDataMigrationTarget(request: { title: string }): Promise<DataMigrationTarget | DataMigrationRefusal>
  startDataMigration(request: { target: string }): Promise<DataMigrationResult>
}

/** Sent without waiting for an answer. */
export interface WebuiNotices {
  captureRendererError(payload: JsonRecord): void
  trackAnalyticsEvent(name: string, params?: JsonRecord): void
  setAnalyticsUser(userId: string | null): void
  setAnalyticsFingerprint(fingerprint: string): void
  markBackendRecoveryReady(): void
  /** The next attempt to quit is a first one again. */
  quitWarningClosed(): void
}

/** Each returns the function that ends the subscription. */
export interface WebuiSubscriptions {
  onProductUpdateStatusChanged(callback: (status: ProductUpdateStatus) => void): () => void
  onDataMigrationProgress(callback: (progress: DataMigrationProgress) => void): () => void
  onQuitBlocked(callback: (blocked: QuitBlocked) => void): () => void
  onShutdownStarted(callback: () => void): () => void
  onFileNotSaved(callback: (file: { name: string }) => void): () => void
  onBackendStartupStatusChanged(callback: (status: BackendStartupStatus) => void): () => void
}

export type Webui = Readonly<WebuiValues & WebuiLocalHelpers & WebuiRequests & WebuiNotices & WebuiSubscriptions>

/** The shell's side. Payloads are `unknown` because a page can send anything. */
export type WebuiHandlers = {
  [Name in keyof WebuiRequests]: (
    payload: unknown,
  ) => ReturnType<WebuiRequests[Name]> | Awaited<ReturnType<WebuiRequests[Name]>>
}

export type WebuiNoticeHandlers = { [Name in keyof WebuiNotices]: (payload: unknown) => void }

/** What each subscription carries when the shell pushes it; `undefined` stands for a push without a value. */
export interface WebuiPushes {
  onProductUpdateStatusChanged: ProductUpdateStatus
  onDataMigrationProgress: DataMigrationProgress
  onQuitBlocked: QuitBlocked
  onShutdownStarted: undefined
  onFileNotSaved: { name: string }
  onBackendStartupStatusChanged: BackendStartupStatus
}
