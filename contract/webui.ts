/**
 * What a page and the shell say to each other, each member declared once.
 * A page outside the shell has no bridge, so callers write `window.webui?.openExternalUrl?.(url)`.
 */

export type JsonRecord = Record<string, unknown>

export interface StartupNotice {
  level: 'warning'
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
  code: number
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
  blockedReason: string | null
  migrating: boolean
}

/** Fixed while a page lives; read afresh at each load. */
export interface WebuiValues {
  appMode: string
  backendBaseUrl: string
  frontendBaseUrl: string | null
  platform: string
  startupNotices: readonly StartupNotice[]
  distributionNamespace: string
  sentry: CrashReportState
}

export interface WebuiLocalHelpers {
  /** The absolute address of a path at the backend. */
  apiUrl(pathname: string): string
}

export interface WebuiRequests {
  openExternalUrl(url: string): Promise<boolean>
  getProductUpdateStatus(): Promise<JsonRecord>
  diagnoseProductRecovery(): Promise<JsonRecord>
  revealDesktopLog(): Promise<{ ok: true; path: string } | { ok: false; error: 'log_not_available'; path: string }>
  checkProductUpdate(): Promise<JsonRecord>
  downloadProductUpdate(): Promise<JsonRecord>
  startProductUpdateDownload(): Promise<JsonRecord>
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
  chooseDataMigrationTarget(request: { title: string }): Promise<JsonRecord & { ok: boolean }>
  startDataMigration(request: { target: string }): Promise<JsonRecord & { ok: boolean }>
}

/** Sent without waiting for an answer. */
export interface WebuiNotices {
  captureRendererError(payload: JsonRecord): void
  trackAnalyticsEvent(name: string, params?: JsonRecord): void
  setAnalyticsUser(userId: string | null): void
  setAnalyticsFingerprint(fingerprint: string): void
  markBackendRecoveryReady(): void
}

/** Each returns the function that ends the subscription. */
export interface WebuiSubscriptions {
  onProductUpdateStatusChanged(callback: (status: JsonRecord) => void): () => void
  onDataMigrationProgress(callback: (progress: JsonRecord) => void): () => void
  onQuitBlocked(callback: (blocked: QuitBlocked) => void): () => void
  onShutdownStarted(callback: () => void): () => void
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
  onProductUpdateStatusChanged: JsonRecord
  onDataMigrationProgress: JsonRecord
  onQuitBlocked: QuitBlocked
  onShutdownStarted: undefined
  onBackendStartupStatusChanged: BackendStartupStatus
}

/** The message that carries each member, in the order in which the bridge defines them. */
export const WEBUI_REQUEST_CHANNELS: Readonly<Record<keyof WebuiRequests, string>> = {
  openExternalUrl: 'desktop:open-external',
  getProductUpdateStatus: 'product-update:status',
  diagnoseProductRecovery: 'product-recovery:diagnose',
  revealDesktopLog: 'desktop:reveal-log',
  checkProductUpdate: 'product-update:check',
  downloadProductUpdate: 'product-update:download',
  startProductUpdateDownload: 'product-update:start-download',
  restartToApplyProductUpdate: 'product-update:restart-to-apply',
  getDesktopUpdateStatus: 'desktop-update:status',
  restartToApplyDesktopUpdate: 'desktop-update:apply',
  rollbackProductUpdate: 'product-update:rollback',
  setRecordingKeepAwake: 'recording:keep-awake',
  sendNativeRecordingKey: 'recording:native-key',
  getBackendStartupStatus: 'backend:startup-status',
  restartBackendSidecar: 'backend:restart',
  getWindowsLongPathStatus: 'windows-long-path:status',
  enableWindowsLongPaths: 'windows-long-path:enable',
  exportStartupDiagnostics: 'backend:export-diagnostics',
  restartDesktopApp: 'desktop:restart',
  setQuitGuard: 'desktop:set-quit-guard',
  edgeAgentStart: 'edge-agent:start',
  edgeAgentStop: 'edge-agent:stop',
  edgeAgentRefreshIdentity: 'edge-agent:refresh-identity',
  edgeAgentIdentity: 'edge-agent:identity',
  executeStoragePlan: 'storage:execute-plan',
  executeStorageCommand: 'storage:execute-command',
  showStorageItem: 'storage:show-item',
  getDataLocation: 'desktop:data-location',
  chooseDataMigrationTarget: 'desktop:choose-data-target',
  startDataMigration: 'desktop:start-data-migration',
}

export const WEBUI_NOTICE_CHANNELS: Readonly<Record<keyof WebuiNotices, string>> = {
  captureRendererError: 'sentry:renderer-event',
  trackAnalyticsEvent: 'analytics:event',
  setAnalyticsUser: 'analytics:user',
  setAnalyticsFingerprint: 'analytics:fingerprint',
  markBackendRecoveryReady: 'backend:recovery-ready',
}

export const WEBUI_PUSH_CHANNELS: Readonly<Record<keyof WebuiSubscriptions, string>> = {
  onProductUpdateStatusChanged: 'product-update:status-changed',
  onDataMigrationProgress: 'desktop:data-migration-progress',
  onQuitBlocked: 'desktop:quit-blocked',
  onShutdownStarted: 'desktop:shutdown-started',
  onBackendStartupStatusChanged: 'backend:startup-status-changed',
}
