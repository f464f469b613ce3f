/*
 * Holds the tables that say how each bridge member's arguments are packed into one payload, and
 * builds the start values a page receives. The tables are keyed by the contract's own types, so
 * adding a member there without an entry here fails the type check. readBridgeValues merges the
 * shell's configuration with environment variables and fixed defaults.
 */
import type { WebuiNotices, WebuiRequests, WebuiSubscriptions, WebuiValues } from '../../contract/webui'

/** How a member's arguments become the one payload that it sends: by name, or as given unless they are missing. */
type ArgumentRule =
  | 'none'
  | 'text'
  | 'boolean'
  | 'analyticsEvent'
  | 'analyticsUser'
  | 'analyticsFingerprint'
  | { missing: Record<string, unknown> }

/**
 * One rule shared by members that take an object: a missing argument is sent as {}.
 */
const record = { missing: {} }

/**
 * setQuitGuard names its own substitute, so a call without an argument means an inactive guard
 * with no reason.
 */
export const REQUEST_ARGUMENTS: Readonly<Record<keyof WebuiRequests, ArgumentRule>> = {
  openExternalUrl: 'text',
  getProductUpdateStatus: 'none',
  diagnoseProductRecovery: 'none',
  revealDesktopLog: 'none',
  checkProductUpdate: 'none',
  downloadProductUpdate: 'none',
  startProductUpdateDownload: 'none',
  restartToApplyProductUpdate: 'none',
  getDesktopUpdateStatus: 'none',
  restartToApplyDesktopUpdate: 'none',
  rollbackProductUpdate: 'none',
  setRecordingKeepAwake: 'boolean',
  sendNativeRecordingKey: 'text',
  getBackendStartupStatus: 'none',
  restartBackendSidecar: 'none',
  getWindowsLongPathStatus: 'none',
  enableWindowsLongPaths: 'none',
  exportStartupDiagnostics: 'none',
  restartDesktopApp: 'none',
  setQuitGuard: { missing: { active: false, reason: null } },
  edgeAgentStart: 'none',
  edgeAgentStop: 'none',
  edgeAgentRefreshIdentity: 'none',
  edgeAgentIdentity: 'none',
  executeStoragePlan: record,
  executeStorageCommand: record,
  showStorageItem: record,
  getDataLocation: 'none',
  chooseDataMigrationTarget: record,
  startDataMigration: record,
}

export const NOTICE_ARGUMENTS: Readonly<Record<keyof WebuiNotices, ArgumentRule>> = {
  captureRendererError: record,
  trackAnalyticsEvent: 'analyticsEvent',
  setAnalyticsUser: 'analyticsUser',
  setAnalyticsFingerprint: 'analyticsFingerprint',
  markBackendRecoveryReady: 'none',
  quitWarningClosed: 'none',
}

/**
 * The names are taken from an object because its type can be checked for completeness; a plain
 * array could leave out a subscription unnoticed.
 */
export const SUBSCRIPTIONS = Object.keys({
  onProductUpdateStatusChanged: true,
  onDataMigrationProgress: true,
  onQuitBlocked: true,
  onShutdownStarted: true,
  onFileNotSaved: true,
  onBackendStartupStatusChanged: true,
} satisfies Record<keyof WebuiSubscriptions, true>)

const DEFAULT_BACKEND = 'https://127.0.0.1:18100'

/**
 * Blank text and values of other types become '', which lets the || chains below move on to the
 * next source.
 */
const filled = (value: unknown) => (typeof value === 'string' ? value.trim() : '')

/** What a page gets when the shell's configuration is incomplete or cannot be read: it still starts, and can say what is wrong. */
export function readBridgeValues(
  configure: () => unknown,
  environment: NodeJS.ProcessEnv,
  platform: string,
): WebuiValues {
  // Stays empty when configure throws; a null or undefined result is replaced by an empty object
  // as well, so the destructuring below cannot fail.
  let configuration: Partial<WebuiValues> = {}
  try {
    configuration = (configure() ?? {}) as Partial<WebuiValues>
  } catch {
    // The page gets the defaults.
  }
  const { startupNotices, distributionNamespace, guardedFor = '', sentry } = configuration
  // For the addresses the configuration wins, then the environment, then the default. A configured
  // backend of '  ' is trimmed to '' and gives way to WEBUI_BACKEND_BASE_URL; if that is unset or
  // empty, DEFAULT_BACKEND is used. The frontend has no default address and ends at null.
  return {
    appMode: environment.WEBUI_APP_MODE || 'desktop',
    backendBaseUrl: filled(configuration.backendBaseUrl) || environment.WEBUI_BACKEND_BASE_URL || DEFAULT_BACKEND,
    frontendBaseUrl: filled(configuration.frontendBaseUrl) || environment.WEBUI_FRONTEND_BASE_URL || null,
    platform,
    startupNotices: Array.isArray(startupNotices) ? startupNotices : [],
    distributionNamespace: typeof distributionNamespace === 'string' ? distributionNamespace : '',
    guardedFor,
    sentry: sentry ?? { enabled: false },
  }
}
