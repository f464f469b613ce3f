import type { BackendStartupStatus, ProductError } from '../../contract/webui'
import type { DesktopRuntime } from '../desktop-runtime/port'
import { backendRecoveryActions } from './sidecar-lifecycle'

/** What a start or restart of the backend comes to. */
export interface BackendStartResult {
  ready: boolean
  error: string | null
  detail: ProductError | null
  logPath: string | null
  managed: boolean
}

/** The shell's own record of what the backend is doing. */
export interface BackendStatusRecord extends Partial<BackendStartResult> {
  ready: boolean
  starting?: boolean
  phase?: string
  /** Percent of the phase. */
  progress?: number | null
  message?: string
  component?: string | null
  module?: string | null
  currentItem?: number | null
  totalItems?: number | null
}

function isNumber(value: number | null | undefined): value is number {
  return typeof value === 'number' && Number.isFinite(value)
}

function itemCount(value: number | null | undefined) {
  return isNumber(value) ? Math.max(1, Math.trunc(value)) : null
}

function pageView(record: BackendStatusRecord): BackendStartupStatus {
  const ready = Boolean(record.ready)
  const starting = Boolean(record.starting)
  const managed = Boolean(record.managed)
  const logPath = record.logPath || null
  return {
    ready,
    starting,
    phase: record.phase || null,
    progress: isNumber(record.progress) ? Math.min(100, Math.max(0, record.progress)) : null,
    message: record.message || null,
    component: record.component?.trim().slice(0, 64) || null,
    module: record.module?.trim().slice(0, 160) || null,
    currentItem: itemCount(record.currentItem),
    totalItems: itemCount(record.totalItems),
    elapsedSeconds: 0,
    processedBytes: null,
    totalBytes: null,
    processedFiles: null,
    totalFiles: null,
    bytesPerSecond: null,
    etaSeconds: null,
    activities: [],
    error: record.error || null,
    detail: ready || starting ? null : (record.detail ?? null),
    logPath,
    managed,
    actions: backendRecoveryActions({ managed, starting, ready, logPath }),
  }
}

export type BackendStatus = ReturnType<typeof createBackendStatus>

/** Keeps the backend's state and tells every open window. */
export function createBackendStatus({ windows }: Pick<DesktopRuntime, 'windows'>) {
  let record: BackendStatusRecord = { ready: true }
  let rendererBackendStatusSnapshot: BackendStartupStatus | null = null

  const backendReadyStatus = () => pageView(record)
  const rendererBackendStatus = () => rendererBackendStatusSnapshot ?? backendReadyStatus()

  function notifyBackendStartupStatus() {
    for (const window of windows()) {
      if (!window.destroyed) window.push('onBackendStartupStatusChanged', rendererBackendStatus())
    }
  }

  return {
    get record(): Readonly<BackendStatusRecord> {
      return record
    },
    /** Drops every field that `next` does not name. The writer announces it when its own work is done. */
    replaceBackendStartupStatus(next: BackendStatusRecord) {
      record = next
    },
    updateBackendStartupStatus(patch: Partial<BackendStatusRecord>) {
      record = { ...record, ...patch }
      notifyBackendStartupStatus()
    },
    notifyBackendStartupStatus,
    /** The live state, as a page would see it. */
    backendReadyStatus,
    /** What a page sees: the frozen state while one is set. */
    rendererBackendStatus,
    /**
     * While the data folder moves, the backend stops and starts underneath. Pages keep the state from before,
     * so that the screen which runs the move stays open. Null gives the live state back.
     */
    freezeRendererBackendStatus(snapshot: BackendStartupStatus | null) {
      rendererBackendStatusSnapshot = snapshot
    },
  }
}
