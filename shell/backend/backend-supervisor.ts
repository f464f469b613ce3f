import { existsSync, mkdirSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import type { JsonRecord, RestartAnswer, StartupNotice } from '../../contract/webui'
import type { ProductRelease } from '../installation/product-store'
import type { StorageLayout } from '../installation/storage-layout'
import type { PreparedRuntime } from '../python/prepared-runtime'
import { messageOf } from '../system/error-text'
import { tryAppendLog } from '../system/log-retention'
import { verifyBackendReachable } from './backend-health'
import {
  type CaptureSidecarEvent,
  createBackendProcess,
  type ManagedSidecarContext,
  PortTaken,
} from './backend-process'
import { type BackendStartupFailure, classifyBackendStartupError } from './backend-startup-error'
import type { BackendStartResult, BackendStatus } from './backend-startup-status'
import { isProcessAlive, type PortOwnership, probePort } from './port-ownership'
import { resolveManagedBackendHealthTimeoutMs } from './product-health-timeout'
import { manualSidecarRestartBlockReason } from './sidecar-lifecycle'
import { createStartLane } from './start-lane'

/** Fixed when the shell loads. */
export interface BackendSettings {
  host: string
  port: number
  startTimeoutMs: number
  /** Never below the start time-out. */
  runtimeImportTimeoutMs: number
  externalRecoveryDelayMs: number
  /** Between the terminate signal and the kill signal. */
  shutdownGraceMs: number
}

export function readBackendSettings(env: NodeJS.ProcessEnv = process.env): BackendSettings {
  // A mistyped time-out would otherwise never pass.
  const positive = (value: string | undefined, otherwise: number) => (Number(value) > 0 ? Number(value) : otherwise)
  const startTimeoutMs = positive(env.WEBUI_DESKTOP_BACKEND_START_TIMEOUT_MS, 45_000)
  return {
    host: '127.0.0.1',
    port: positive(env.WEBUI_DESKTOP_BACKEND_PORT || env.WEBUI_BACKEND_PORT, 18100),
    startTimeoutMs,
    runtimeImportTimeoutMs: Math.max(startTimeoutMs, positive(env.WEBUI_DESKTOP_RUNTIME_IMPORT_TIMEOUT_MS, 180_000)),
    externalRecoveryDelayMs: Math.max(250, Number(env.WEBUI_EXTERNAL_BACKEND_RECOVERY_DELAY_MS) || 1000),
    shutdownGraceMs: 5000,
  }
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
  productUpdateService: () => { commit(releaseDigest: string): Promise<unknown>; rollback(): Promise<unknown> }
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
  }) => NodeJS.ProcessEnv
  ports: PortOwnership
  /** Somebody far away must not have the arm again as soon as its backend is back. */
  closeRemoteControl: () => Promise<unknown>
  /** Into the main window. */
  loadFrontendEntry: (entry: string) => Promise<void>
  loadProductRecovery: (errors: { primary_error: string; fallback_error?: string }) => Promise<void>
  /** For the page that loads next. */
  recordStartupNotice: (notice: StartupNotice) => void
  captureSidecarSentryEvent: CaptureSidecarEvent
  log: (message: string) => void
  env?: NodeJS.ProcessEnv
}

/** What a start holds while the lane is its own. */
interface Turn {
  /** Aborted when nobody wants the start any more. */
  signal: AbortSignal
  leaveLane: () => void
}

interface Outcome {
  result: BackendStartResult
  /** Only "unhealthy" speaks against the release: its backend was started and did not become usable. */
  end: 'ready' | 'unhealthy' | 'failed' | 'stopped'
}

/** A cancelled preparation ends its command at once; this bounds what cannot be cancelled. */
const CANCELLED_START_WAIT_MS = 2000

/** The page has this code's text in the operator's language. */
const ROLLED_BACK: StartupNotice = {
  level: 'warning',
  code: 1048,
  user_message: 'The update failed its health check and the previous version was restored.',
}

/** Starts, restarts and stops the local backend: one child process, and one start at a time. */
export function createBackendSupervisor(dependencies: Dependencies) {
  const {
    packaged,
    settings,
    status,
    ports,
    isQuitting,
    captureSidecarSentryEvent,
    log,
    env = process.env,
  } = dependencies
  const { host, port } = settings
  const managedBaseUrl = `https://${host}:${port}`
  const backend = createBackendProcess(dependencies)
  const lane = createStartLane<Outcome>({ succeeded: ({ end }) => end === 'ready' })

  let sidecarBaseUrl = env.WEBUI_BACKEND_BASE_URL || managedBaseUrl
  /** Whether the program that may be asked there is still the one that was found to be it. */
  let isThere = () => false
  let lastManagedSidecarContext: ManagedSidecarContext | null = null
  let manualSidecarRestartPromise: Promise<RestartAnswer> | null = null

  function paths() {
    const { dataRoot, logsRoot } = dependencies.layout()
    return {
      dataRoot,
      logsRoot,
      preparationLogPath: join(logsRoot, 'runtime-bootstrap.log'),
      backendLogPath: join(logsRoot, 'webui-backend.log'),
      robotClientWorkdir: join(dataRoot, 'runtime', 'robot-client-workdir'),
    }
  }

  function developmentRoot() {
    const root = env.WEBUI_DESKTOP_BACKEND_REPO_ROOT?.trim()
    return root ? resolve(root) : null
  }

  const managedRoot = () => dependencies.resolvePackagedSidecarPath() ?? developmentRoot()

  function backendCodeRoot(payloadRoot: string, release: ProductRelease | null) {
    const root = release?.backendRoot ?? developmentRoot() ?? payloadRoot
    if (developmentRoot() && !existsSync(join(root, 'backend'))) {
      throw new Error(`Development backend root is missing backend/: ${root}`)
    }
    return root
  }

  const productVersion = (release: ProductRelease | null) =>
    release?.release.product_version || dependencies.shellVersion

  function failure(reason: BackendStartupFailure, debugMessage: string, context: JsonRecord): BackendStartResult {
    const detail = classifyBackendStartupError({ reason, debugMessage, context })
    return { ready: false, error: detail.user_message, detail, logPath: paths().backendLogPath, managed: true }
  }

  function exceptionFailure(error: unknown) {
    const context = { base_url: sidecarBaseUrl, log_path: paths().backendLogPath }
    return failure('ensure-backend-exception', messageOf(error), context)
  }

  function portConflict(reason: BackendStartupFailure, message: string, context: JsonRecord, report: JsonRecord) {
    const result = failure(reason, message, { host, port, ...context })
    captureSidecarSentryEvent(reason, message, { port, host, ...report, logPath: result.logPath }, result.detail)
    return result
  }

  async function portTaken({ message, holder: { whose, pid } }: PortTaken) {
    if (whose === 'another-program' && pid !== null) await ports.refuseToTerminate(pid, paths().preparationLogPath)
    return portConflict('backend-port-in-use-incompatible', message, { holder: whose }, { holder: whose })
  }

  /** Ends a backend that no workbench watches any more. The result says why that was impossible. */
  async function endLeftOver(pid: number): Promise<BackendStartResult | null> {
    if (await ports.terminateManagedSidecar(pid, paths().preparationLogPath)) {
      backend.removeSidecarRecord()
      return null
    }
    const message = `Desktop backend port ${host}:${port} is still occupied by a stale Vantorel Robotics backend process that could not be reclaimed automatically.`
    return portConflict('stale-sidecar-port-reclaim-failed', message, { stale_pid: pid }, { stalePid: pid })
  }

  /** Two backends on one data folder would overwrite each other's work, whatever their ports. */
  async function claimFolder(): Promise<BackendStartResult | null> {
    const record = backend.readSidecarRecord()
    if (!record?.pid || !isProcessAlive(record.pid)) return null
    log(`existing sidecar metadata: ${JSON.stringify(record)}`)
    const whose = await ports.backendOwner(record.pid)
    if (whose === 'another-workbench') {
      const message = `The data folder is in use by another open Vantorel Robotics window, with its backend on port ${record.port}.`
      return portConflict('data-folder-in-use', message, { holder: whose }, { holder: whose })
    }
    // Whatever it answers; one that was started by hand has no record.
    return whose === 'left-over' ? endLeftOver(record.pid) : null
  }

  /** Whoever has started a backend by hand may start it again by hand. */
  function watchHolder(pid: number) {
    let holder: number | null = pid
    let looking = false
    async function look() {
      looking = true
      const found = await ports.backendPortHolder(port).catch(() => null)
      holder = found?.whose === 'left-over' ? found.pid : null
      looking = false
    }
    return () => {
      if (holder !== null && isProcessAlive(holder)) return true
      if (!looking) void look()
      return false
    }
  }

  /** Frees the port for a new backend. The result says why there will be none: another is used, or the port is taken. */
  async function claimPort(release: ProductRelease | null): Promise<BackendStartResult | null> {
    try {
      await probePort(host, port)
      log(`backend port ${host}:${port} is free`)
      return null
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') throw error
    }

    const logPort = (message: string) => tryAppendLog(paths().preparationLogPath, message)
    const holder = await ports.backendPortHolder(port)
    const { whose, pid } = holder
    log(`backend port ${host}:${port} already in use by=${whose} pid=${pid ?? '<unknown>'}`)
    if (whose === 'nobody') {
      await probePort(host, port) // It has just been left.
      return null
    }
    if (whose !== 'left-over' || pid === null) return portTaken(new PortTaken(`${host}:${port}`, holder))

    logPort(`backend port already in use, probing existing service at ${managedBaseUrl}`)
    const existing = await verifyBackendReachable(managedBaseUrl, {
      timeoutMs: 4000,
      expectedAppVersion: productVersion(release),
    })
    if (existing.ready) {
      sidecarBaseUrl = managedBaseUrl
      isThere = watchHolder(pid)
      logPort(`reusing existing backend at ${managedBaseUrl}`)
      return existing
    }
    logPort(`existing backend at ${managedBaseUrl} is not reusable: ${existing.error ?? 'unknown error'}`)
    const failed = await endLeftOver(pid)
    if (failed) return failed
    await probePort(host, port)
    logPort(`reclaimed backend port ${host}:${port}; starting packaged sidecar`)
    return null
  }

  /** Ends the backend that runs and frees its place. An outcome means that no new one is to be started. */
  async function makeRoom(release: ProductRelease | null): Promise<Outcome | null> {
    await backend.stop()
    const result = (await claimFolder()) ?? (await claimPort(release))
    if (result) return { result, end: result.ready ? 'ready' : 'failed' }
    sidecarBaseUrl = managedBaseUrl
    isThere = backend.holdsPort
    return null
  }

  function prepareRuntime(payloadRoot: string, release: ProductRelease | null, signal: AbortSignal) {
    const { logsRoot } = paths()
    return release
      ? dependencies.ensureProductReleaseRuntime(release, logsRoot, signal)
      : dependencies.ensureRuntime(payloadRoot, logsRoot, signal)
  }

  function managedContext(
    payloadRoot: string,
    runtime: PreparedRuntime,
    release: ProductRelease | null,
  ): ManagedSidecarContext {
    const { dataRoot, backendLogPath, robotClientWorkdir } = paths()
    const environment = dependencies.buildManagedSidecarEnv({
      payloadRoot,
      runtime,
      storageRoot: dataRoot,
      robotClientWorkdir,
      productVersion: productVersion(release),
    })
    return { payloadRoot, runtime, backendLogPath, env: environment }
  }

  /** The one place from which a backend is started. */
  async function startManagedSidecar(
    context: ManagedSidecarContext,
    release: ProductRelease | null,
    { signal, leaveLane, committed }: Turn & { committed: string },
  ): Promise<Outcome> {
    const { startTimeoutMs, runtimeImportTimeoutMs } = settings
    const releaseDigest = release?.digest
    const storeRoot = dependencies.layout().productStoreRoot
    const healthTimeoutMs = resolveManagedBackendHealthTimeoutMs({
      storeRoot,
      releaseDigest,
      startTimeoutMs,
      runtimeImportTimeoutMs,
    })
    if (healthTimeoutMs > startTimeoutMs) {
      log(
        `backend health timeout extended for uncommitted Product Release timeoutMs=${healthTimeoutMs} digest=${releaseDigest}`,
      )
    }
    // Nothing may wait between this check and the spawn, or a stop in between would miss the new process.
    assertWanted(signal)
    lastManagedSidecarContext = { ...context, env: { ...context.env } }
    const { health, ended } = backend.start(context, { baseUrl: sidecarBaseUrl, healthTimeoutMs, signal })
    let running = true
    void ended.then(() => {
      running = false
      leaveLane()
    })
    let result: BackendStartResult
    try {
      result = await health
    } catch (error) {
      if (!(error instanceof PortTaken)) throw error
      return { result: await portTaken(error), end: 'failed' }
    }
    if (!result.ready) return { result, end: 'unhealthy' }
    assertWanted(signal)
    if (release) {
      await dependencies.productUpdateService().commit(release.digest)
      log(`${committed} digest=${release.digest}`)
      // The updater took its time; the backend may have ended since.
      assertWanted(signal)
      const { error = null, detail = null } = status.record
      if (!running) return { result: { ...result, ready: false, error, detail }, end: 'failed' }
    }
    return { result, end: 'ready' }
  }

  function assertWanted(signal: AbortSignal) {
    signal.throwIfAborted()
    if (isQuitting()) throw new Error('the application is quitting')
  }

  /** Takes its turn among all starts. Ends quietly when a stop or a quit comes first. */
  function managedStart(
    work: (turn: Turn) => Promise<Outcome>,
    explain: (error: unknown) => BackendStartResult,
  ): Promise<Outcome> {
    return lane.run(async (signal, leaveLane) => {
      try {
        assertWanted(signal)
        return await work({ signal, leaveLane })
      } catch (error) {
        if (!signal.aborted && !isQuitting()) return { result: explain(error), end: 'failed' }
        const message = 'The local backend was stopped before it was ready.'
        const { backendLogPath } = paths()
        return {
          result: { ready: false, error: message, detail: null, logPath: backendLogPath, managed: true },
          end: 'stopped',
        }
      }
    })
  }

  function startFailure(error: unknown): BackendStartResult {
    const result = exceptionFailure(error)
    log(`ensureBackend failed: ${messageOf(error)}`)
    captureSidecarSentryEvent('ensure-backend-exception', messageOf(error), {
      logPath: result.logPath,
      stack: error instanceof Error ? error.stack : undefined,
      packaged,
      sidecarDisabled: env.WEBUI_BACKEND_DISABLE_SIDECAR === '1',
    })
    return result
  }

  function showStarting(phase: string, progress: number, message: string, logPath: string) {
    status.updateBackendStartupStatus({
      ready: false,
      starting: true,
      phase,
      progress,
      message,
      component: null,
      module: null,
      currentItem: null,
      totalItems: null,
      error: null,
      logPath,
      managed: true,
    })
  }

  function startFromScratch(payloadRoot: string, release: ProductRelease | null): Promise<Outcome> {
    return managedStart(async (turn) => {
      const { signal } = turn
      // First: what an earlier shell has left behind may drive the arm even when no backend can be started.
      await dependencies.closeRemoteControl()
      const codeRoot = backendCodeRoot(payloadRoot, release)
      if (release) log(`starting Product Release backend=${release.backendRoot} runtime=${release.runtimeRoot}`)
      const { dataRoot, logsRoot, robotClientWorkdir, preparationLogPath, backendLogPath } = paths()
      for (const folder of [dataRoot, logsRoot, robotClientWorkdir]) mkdirSync(folder, { recursive: true })

      const withoutStart = await makeRoom(release)
      if (withoutStart) return withoutStart
      assertWanted(signal)
      showStarting('prepare-runtime', 20, 'Preparing local runtime...', preparationLogPath)
      const runtime = await prepareRuntime(payloadRoot, release, signal)
      assertWanted(signal)
      showStarting('start-backend', 90, 'Starting local backend...', backendLogPath)
      const committed = 'Product Release health committed'
      return startManagedSidecar(managedContext(codeRoot, runtime, release), release, { ...turn, committed })
    }, startFailure)
  }

  /** The release did not come up: the previous one takes its place, for the page as well. */
  async function fallBack(failed: BackendStartResult): Promise<BackendStartResult> {
    const primary_error = failed.error ?? 'unknown'
    let fallback_error: string | undefined
    log(`Product Release backend failed startup health; attempting whole-release rollback (${primary_error})`)
    try {
      await dependencies.productUpdateService().rollback()
      const previous = dependencies.activeProductRelease()
      showStarting('start-backend', 90, 'Starting local backend...', paths().backendLogPath)
      const { result, end } = await restart(previous)
      if (end === 'stopped' || isQuitting()) return failed
      if (previous && result.ready) {
        dependencies.recordStartupNotice(ROLLED_BACK)
        await dependencies.loadFrontendEntry(previous.frontendEntry)
        // The page took its time; the backend may have ended since.
        const { ready, error = null, detail = null } = status.record
        if (!ready) return { ...result, ready, error, detail }
        const rolledBack = { ...result, error: failed.error, product_rolled_back: true }
        return rolledBack
      }
      fallback_error = result.error ?? undefined
    } catch (error) {
      fallback_error = messageOf(error)
    }
    try {
      await dependencies.loadProductRecovery({ primary_error, fallback_error })
    } catch (error) {
      log(`recovery page could not be loaded: ${messageOf(error)}`)
    }
    return failed
  }

  async function ensureBackend(): Promise<BackendStartResult> {
    const givenUrl = env.WEBUI_BACKEND_BASE_URL?.trim() ?? ''
    const disabled = env.WEBUI_BACKEND_DISABLE_SIDECAR === '1'
    log(
      `ensureBackend start packaged=${packaged} disableSidecar=${disabled} envBackendBaseUrl=${givenUrl || '<unset>'}`,
    )
    try {
      const payloadRoot = disabled ? null : managedRoot()
      if (!payloadRoot) {
        await dependencies.closeRemoteControl()
        sidecarBaseUrl = givenUrl || sidecarBaseUrl
        isThere = () => true // Whoever named it answers for it.
        if (disabled) {
          log(
            `ensureBackend skipping managed sidecar because WEBUI_BACKEND_DISABLE_SIDECAR=1 baseUrl=${sidecarBaseUrl}`,
          )
        } else if (givenUrl) {
          log(`ensureBackend using external backend in unpackaged mode baseUrl=${givenUrl}`)
        } else {
          log('ensureBackend no packaged sidecar payload found; leaving backend unmanaged')
        }
        return await verifyBackendReachable(sidecarBaseUrl, { timeoutMs: 2000 })
      }

      if (givenUrl) {
        log(`ensureBackend ignoring WEBUI_BACKEND_BASE_URL=${givenUrl} because a managed packaged sidecar is available`)
      }
      log(`ensureBackend payloadRoot=${payloadRoot}`)
      const release = dependencies.activeProductRelease()
      const { result, end } = await startFromScratch(payloadRoot, release)
      return release && end === 'unhealthy' && !isQuitting() ? await fallBack(result) : result
    } catch (error) {
      return startFailure(error)
    }
  }

  function showRestartResult(
    result: BackendStartResult,
    { failedPhase, logPath }: { failedPhase?: string; logPath: string },
  ) {
    const { ready, managed } = result
    status.replaceBackendStartupStatus({
      ready,
      starting: false,
      phase: ready ? 'ready' : failedPhase,
      progress: ready ? 100 : null,
      message: ready ? 'Local backend is ready.' : '',
      error: ready ? null : (result.error ?? 'local backend restart failed'),
      detail: ready ? null : result.detail,
      logPath: result.logPath ?? (ready ? null : logPath),
      managed,
    })
    status.notifyBackendStartupStatus()
  }

  async function restart(release: ProductRelease | null): Promise<Outcome> {
    const payloadRoot = managedRoot()
    const outcome: Outcome = payloadRoot
      ? await managedStart(async (turn) => {
          const { signal } = turn
          const runtime = await prepareRuntime(payloadRoot, release, signal)
          const context = managedContext(backendCodeRoot(payloadRoot, release), runtime, release)
          assertWanted(signal)
          await dependencies.closeRemoteControl()
          const withoutStart = await makeRoom(release)
          if (withoutStart) return withoutStart
          const committed = 'Product Release health committed after managed restart'
          return startManagedSidecar(context, release, { ...turn, committed })
        }, exceptionFailure)
      : {
          result: {
            ready: false,
            error: 'managed sidecar root is unavailable',
            detail: null,
            logPath: null,
            managed: true,
          },
          end: 'failed',
        }
    showRestartResult(outcome.result, { logPath: paths().backendLogPath })
    return outcome
  }

  async function restartManually(): Promise<RestartAnswer> {
    const { managed = false, starting = false, ready, logPath: currentLogPath } = status.record
    const blocked = manualSidecarRestartBlockReason({
      appIsQuitting: isQuitting(),
      managed,
      // A start can be under way behind a status that still tells of the failure before it.
      starting: starting || lane.busy,
      ready,
    })
    if (blocked) {
      log(`manual sidecar restart rejected: ${blocked}`)
      return { ok: false, error: blocked, status: status.backendReadyStatus() }
    }

    const logPath = currentLogPath ?? paths().backendLogPath
    status.updateBackendStartupStatus({
      ready: false,
      starting: true,
      phase: 'manual-restart',
      progress: 10,
      message: 'Restarting local backend...',
      logPath,
      managed: true,
    })
    log('manual sidecar restart requested from renderer')
    try {
      const { result } = await restart(dependencies.activeProductRelease())
      showRestartResult(result, { failedPhase: 'manual-restart-failed', logPath })
      return { ok: result.ready, ...result, status: status.backendReadyStatus() }
    } catch (error) {
      const message = messageOf(error)
      log(`manual sidecar restart failed: ${message}`)
      status.updateBackendStartupStatus({
        ready: false,
        starting: false,
        phase: 'manual-restart-failed',
        progress: null,
        message: '',
        error: message,
        detail: classifyBackendStartupError({
          reason: 'ensure-backend-exception',
          debugMessage: message,
          context: { base_url: sidecarBaseUrl, log_path: logPath },
        }),
      })
      return { ok: false, error: message, status: status.backendReadyStatus() }
    }
  }

  return {
    /** Where the backend answers; a start may change it. */
    get sidecarBaseUrl() {
      return sidecarBaseUrl
    },
    /** The same address for whoever is about to ask there; empty while somebody else might answer. */
    get answeringBaseUrl() {
      return isThere() ? sidecarBaseUrl : ''
    },
    /** Null until this shell has started a backend. */
    get lastManagedSidecarContext() {
      return lastManagedSidecarContext
    },

    /** The start sequence. Never rejects; the caller puts the result into the status. */
    ensureBackend,

    /** Restarts on that release, or on the development payload. Never rejects; writes the result into the status. */
    restartManagedSidecarForProductRelease: async (release: ProductRelease | null) => (await restart(release)).result,

    /** The operator's restart. Never rejects; a second request gets the answer of the first. */
    restartBackendFromRenderer(): Promise<RestartAnswer> {
      manualSidecarRestartPromise ??= restartManually().finally(() => {
        manualSidecarRestartPromise = null
      })
      return manualSidecarRestartPromise
    },

    /**
     * Resolves when the backend is gone, and no start that was asked for before can bring one back.
     * Never rejects.
     */
    async terminateSidecarGracefully(): Promise<void> {
      const laneFree = lane.cancelAll()
      await backend.stop()
      await Promise.race([laneFree, pause(CANCELLED_START_WAIT_MS, undefined, { ref: false })])
    },
  }
}
