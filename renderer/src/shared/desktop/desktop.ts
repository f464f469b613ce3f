import type { BackendStartupStatus as ShellStatus } from '../../../../contract/webui'
import { isRecord, type JsonObject, stringValue } from '../api'

/** How a step of the start-up went; the shell keeps the last ones. */
export interface BackendStartupActivity {
  phase: string
  progress: number | null
  elapsedSeconds: number
  state: string
  processedBytes: number | null
  totalBytes: number | null
  processedFiles: number | null
  totalFiles: number | null
  bytesPerSecond: number | null
  etaSeconds: number | null
}

/** The shell's view of the backend, read once, so that no screen asks about missing or odd fields again. */
export interface BackendStartupStatus extends Omit<ShellStatus, 'message' | 'activities' | 'error' | 'detail'> {
  message: string
  activities: BackendStartupActivity[]
  error: string
  /** The product error record of a failed start. */
  detail: JsonObject | null
}

/** Null when the page has no shell to ask. Never rejects: a failed question is a status with an error. */
export async function readBackendStartupStatus(): Promise<BackendStartupStatus | null> {
  const ask = window.webui?.getBackendStartupStatus
  if (!ask) return null
  try {
    return normalizeBackendStartupStatus(await ask())
  } catch (error) {
    return normalizeBackendStartupStatus({
      ready: false,
      error: error instanceof Error ? error.message : String(error),
    })
  }
}

export function subscribeBackendStartupStatus(callback: (status: BackendStartupStatus) => void): () => void {
  const subscribe = window.webui?.onBackendStartupStatusChanged
  return subscribe?.((status) => callback(normalizeBackendStartupStatus(status))) ?? (() => {})
}

export function normalizeBackendStartupStatus(payload: unknown): BackendStartupStatus {
  const raw = isRecord(payload) ? payload : { error: 'backend status unavailable' }
  const ready = raw.ready === true
  const starting = raw.starting === true
  const managed = raw.managed === true
  const logPath = text(raw.logPath)
  const actions = isRecord(raw.actions)
    ? { restartBackend: raw.actions.restartBackend === true, openLog: raw.actions.openLog === true }
    : { restartBackend: managed && !starting && !ready, openLog: logPath !== null }
  return {
    ready,
    starting,
    phase: text(raw.phase),
    progress: percentage(raw.progress),
    message: stringValue(raw.message),
    component: text(raw.component, 64),
    module: text(raw.module, 160),
    ...itemPair(raw),
    elapsedSeconds: wholeNumber(raw.elapsedSeconds) ?? 0,
    ...transferCounters(raw),
    activities: Array.isArray(raw.activities) ? raw.activities.slice(-5).filter(isRecord).map(readActivity) : [],
    error: stringValue(raw.error),
    detail: isRecord(raw.detail) ? raw.detail : null,
    logPath,
    managed,
    actions,
  }
}

/** Whether the page hides behind its start-up mask. */
export function shouldShowBackendStartupMask(
  status: BackendStartupStatus | null,
  appMode: string | undefined,
): status is BackendStartupStatus {
  return appMode === 'desktop' && status !== null && status.managed && !status.ready && status.starting && !status.error
}

/** Asked before anything that calls the backend without the operator's doing. A page outside the desktop never waits. */
export function shouldLoadBackendResources(status: BackendStartupStatus | null, appMode: string | undefined): boolean {
  return appMode !== 'desktop' || status?.ready === true
}

/** Counts how often the backend became ready. */
export function nextBackendReadyRevision(previousReady: boolean, ready: boolean, revision: number): number {
  return ready && !previousReady ? revision + 1 : revision
}

/** Opens the folder of the logs; absent while there is nothing to open, or nobody to open it. */
export function startupLogOpener({ actions, logPath }: BackendStartupStatus): (() => void) | undefined {
  const show = window.webui?.showStorageItem
  if (!show || !actions.openLog || !logPath) return undefined
  return () => {
    show({ kind: 'zone', id: 'logs' }).catch((error) => console.warn('[startup] the logs could not be shown', error))
  }
}

function readActivity(raw: JsonObject): BackendStartupActivity {
  return {
    phase: stringValue(raw.phase),
    progress: percentage(raw.progress),
    elapsedSeconds: wholeNumber(raw.elapsedSeconds) ?? 0,
    state: stringValue(raw.state),
    ...transferCounters(raw),
  }
}

function transferCounters(raw: JsonObject) {
  return {
    processedBytes: wholeNumber(raw.processedBytes),
    totalBytes: wholeNumber(raw.totalBytes),
    processedFiles: wholeNumber(raw.processedFiles),
    totalFiles: wholeNumber(raw.totalFiles),
    bytesPerSecond: wholeNumber(raw.bytesPerSecond),
    etaSeconds: wholeNumber(raw.etaSeconds),
  }
}

function itemPair(raw: JsonObject) {
  const currentItem = wholeNumber(raw.currentItem)
  const totalItems = wholeNumber(raw.totalItems)
  return currentItem && totalItems && currentItem <= totalItems
    ? { currentItem, totalItems }
    : { currentItem: null, totalItems: null }
}

function text(value: unknown, longest?: number): string | null {
  return stringValue(value).slice(0, longest) || null
}

function percentage(value: unknown): number | null {
  const number = finiteNumber(value)
  return number === null ? null : Math.min(100, Math.max(0, number))
}

function wholeNumber(value: unknown): number | null {
  const number = finiteNumber(value)
  return number === null || number < 0 ? null : Math.trunc(number)
}

function finiteNumber(value: unknown): number | null {
  if (value === null || value === undefined || String(value).trim() === '') return null
  const number = Number(value)
  return Number.isFinite(number) ? number : null
}
