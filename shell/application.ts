/*
 * Builds the services of the desktop shell and connects them, without starting one. The storage
 * layout is settled first, because the log and the services after it take their folders from
 * there; the window comes last. Services need each other in circles, so many arguments are arrow
 * functions that look up a later constant when they are called, and must not be called while
 * createApplication still runs. The page reaches the services through two tables, one for requests
 * and one for notices. Storage runs and updates share one check, assertBackendFree, before they
 * take the backend away.
 */
import { release } from 'node:os'
import { dirname, join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import { DEFAULT_EDGE_BASE_URL } from '../contract/shared-facts'
import type { StartupNotice, WebuiHandlers, WebuiNoticeHandlers, WebuiValues } from '../contract/webui'
import { createExternalBackendRecovery } from './backend/backend-health'
import { localBackendCertificateVerifyResult } from './backend/backend-http'
import { createBackendMaintenance } from './backend/backend-maintenance'
import { type BackendStartResult, createBackendStatus } from './backend/backend-startup-status'
import { fetchActiveStorageTasks, rebuildResourceIndexForDataMigration } from './backend/backend-storage-requests'
import { createBackendSupervisor, readBackendSettings } from './backend/backend-supervisor'
import { createPortOwnership } from './backend/port-ownership'
import { createDataFolder } from './data-folder/data-folder'
import { managedDataLocationEnabled } from './data-folder/data-location'
import { createDataMigratorProcess } from './data-folder/data-migrator-process'
import type { DesktopRuntime } from './desktop-runtime/port'
import { createEdgeAgentConfiguration } from './edge-agent/edge-agent-configuration'
import { createEdgeAgentSupervisor } from './edge-agent/edge-agent-supervisor'
import { createRemoteService } from './edge-agent/remote-service'
import { resolveDistributionUpdateSources } from './installation/distribution-profile'
import { resolveProductRelease } from './installation/product-store'
import { createSidecarPayload } from './installation/sidecar-payload'
import {
  applyStorageLayout,
  openStorage,
  resolveStorageBases,
  resolveStorageLayout,
} from './installation/storage-layout'
import { createProductRuntimePreparation } from './python/product-runtime-preparation'
import { createManagedSidecarEnv } from './python/runtime-env'
import { createRuntimePreparation } from './python/runtime-preparation'
import { createAnalytics } from './reporting/analytics'
import { createCrashReports } from './reporting/crash-reports'
import { createSupportActions } from './reporting/support-actions'
import { createStorageLifecycle } from './storage/storage-lifecycle'
import { createStorageReveal } from './storage/storage-reveal'
import { messageOf } from './system/error-text'
import { asRecord, readJson } from './system/json-record'
import { createMainLog } from './system/main-log'
import { createDesktopUpdate, type UpdateRestart } from './updates/desktop-update'
import { createProductInstallation } from './updates/product-installation'
import { createProductUpdates } from './updates/product-updates'
import { createExternalNavigation } from './window/external-navigation'
import { createFrontendPage } from './window/frontend-page'
import { createMainWindow } from './window/main-window'
import { createQuitGuard } from './window/quit-guard'
import { createRecordingKeepAwake } from './window/recording-keep-awake'
import { createRecordingNativeControl } from './window/recording-native-control'
import { createShutdownChain } from './window/shutdown-chain'
import { createWindowsLongPath } from './window/windows-long-path'

export interface ApplicationOptions {
  runtime: DesktopRuntime
  /** Holds package.json, the icons and the built page. */
  applicationFolder: string
  /** Holds the shell's own pages and scripts. */
  scriptsFolder: string
  env?: NodeJS.ProcessEnv
  /** Whether the operator may move the data folder. */
  dataLocationManaged?: boolean
}

/**
 * A platform without an entry, such as Linux, gets the PNG icon.
 */
const ICONS: Partial<Record<NodeJS.Platform, string>> = { win32: 'vantorelIcon.ico', darwin: 'vantorelIcon.icns' }

/**
 * A missing version becomes an empty string, so that the search for a version goes on to its next
 * source. A missing shellContract becomes NaN, which equals no number, not even itself.
 */
function readPackageFile(folder: string) {
  const { version, shellContract } = asRecord(readJson(join(folder, 'package.json')))
  return { version: String(version ?? ''), shellContract: Number(shellContract) }
}

/** Whoever quits does not wait longer for a backend that does not answer. */
const QUIT_QUESTION_MS = 2000
/** The backend's files are let go of a moment after its end. */
const FILES_HELD_MS = 1200
const QUIT_MEANWHILE = 'The application has been quit meanwhile.'

/** Creates every service and connects them. Nothing is started, and no window opens. */
export function createApplication({
  runtime,
  applicationFolder,
  scriptsFolder,
  env = process.env,
  dataLocationManaged = managedDataLocationEnabled(process.platform, env),
}: ApplicationOptions) {
  const { platform, arch } = process
  const { packaged, resourcesPath } = runtime
  const packageFile = readPackageFile(applicationFolder)
  const { shellContract } = packageFile
  // A packaged application trusts the runtime's version first. Run from its source folder it
  // prefers package.json: with 1.2.0 there and 30.0.0 from the runtime, the result is 1.2.0. The
  // || operators also pass over empty strings, which ?? would keep.
  const appVersion = ((packaged && runtime.appVersion) || packageFile.version || runtime.appVersion || '0.0.0').trim()
  const pagesFolder = join(scriptsFolder, 'pages')
  const builtPage = join(applicationFolder, 'dist', 'renderer', 'index.html')

  // The early log lies in the layout, and the layout of a scripted run depends on the namespace: nothing is logged yet.
  const quietPayload = createSidecarPayload({ packaged, resourcesPath, applicationFolder, env, log: () => {} })
  const sourcesOf = (sidecarRoot: string | null) =>
    resolveDistributionUpdateSources({ sidecarRoot, env, platform, arch })
  // A namespace from the environment wins over that of the packaged payload. The storage bases
  // depend on it, so it must be known before them.
  const earlyNamespace =
    env.WEBUI_DISTRIBUTION_NAMESPACE?.trim() || sourcesOf(quietPayload.resolvePackagedSidecarPath()).namespace || ''
  const bases = resolveStorageBases({ appDataRoot: runtime.path('appData'), packaged, namespace: earlyNamespace, env })
  const initialLayout = resolveStorageLayout(bases, { platform, env, home: runtime.path('home') })
  // The runtime gets its folders before the storage is opened and before the first log is written.
  applyStorageLayout(runtime, initialLayout)
  const storage = openStorage({
    layout: initialLayout,
    dataLocationManaged,
    env,
  })
  // Ask for the layout anew at each use. The data root can be switched through activateDataRoot
  // while the services live, and a folder kept from earlier could then be the old one. That is why
  // services receive this function, or arrows around it, instead of paths.
  const layout = () => storage.layout

  const settings = readBackendSettings(env)
  const mainLog = createMainLog({ earlyLogPath: join(initialLayout.tempRoot, 'vantorel-robotics-electron.log') })
  const log = mainLog.logMainEvent
  // Until the log has a persistent file, this names the place in the logs folder, although the
  // early lines go to the temporary folder.
  const mainLogPath = () => mainLog.persistentLogPath ?? join(layout().logsRoot, 'electron-main.log')
  const status = createBackendStatus(runtime)
  const payload = createSidecarPayload({ packaged, resourcesPath, applicationFolder, env, log })

  // Unlike the early lookup, this one turns a failure into a log line and an empty string, so that
  // neither the analytics context nor a loading page breaks over it.
  function distributionNamespace(): string {
    try {
      return sourcesOf(payload.resolvePackagedSidecarPath()).namespace ?? ''
    } catch (error) {
      log(`distribution namespace resolve failed: ${messageOf(error)}`)
      return ''
    }
  }

  const crashReports = createCrashReports({ applicationFolder, appVersion, env, log })
  const analytics = createAnalytics({
    applicationFolder,
    stateRoot: () => layout().stateRoot,
    context: () => ({
      surface: 'desktop',
      app_version: appVersion,
      shell_version: process.versions.node,
      os_type: platform,
      os_version: release(),
      architecture: arch,
      language: runtime.locale,
      distribution_namespace: distributionNamespace(),
    }),
    env,
    log,
  })

  /** For every page that loads from now on. */
  const startupNotices: StartupNotice[] = []

  // shutdown and mainWindow are declared further down. The arrows read them at the time of the
  // call; handing over the constants themselves here would throw a ReferenceError.
  const isQuitting = () => shutdown.isQuitting()
  const currentWindow = () => mainWindow.current()

  const ports = createPortOwnership({ shutdownGraceMs: settings.shutdownGraceMs })
  const productPointerUrl = () => sourcesOf(payload.productSidecarRoot()).productPointerUrl
  const installation = createProductInstallation({
    packaged,
    resourcesPath,
    applicationFolder,
    platform,
    arch,
    env,
    payload,
    storeRoot: () => layout().productStoreRoot,
    shellContract,
    productPointerUrl,
  })
  // A run from the source folder has no active product release, whatever lies in the product
  // store.
  const activeProductRelease = () => (packaged ? resolveProductRelease({ storeRoot: layout().productStoreRoot }) : null)
  const { buildManagedSidecarEnv } = createManagedSidecarEnv({
    packaged,
    backendPort: settings.port,
    shellVersion: appVersion,
    shellContract,
    packagedPayloadRoot: payload.resolvePackagedSidecarPath,
    distributionSources: () => sourcesOf(payload.resolvePackagedSidecarPath()),
    releaseTrustedKeysJson: installation.releaseTrustedKeysJson,
    crashReports: crashReports.getSentryConfig,
    log,
    env,
  })

  const backend = createBackendSupervisor({
    packaged,
    settings,
    shellVersion: appVersion,
    layout,
    status,
    isQuitting,
    resolvePackagedSidecarPath: payload.resolvePackagedSidecarPath,
    activeProductRelease,
    productUpdateService: installation.productUpdateService,
    ensureRuntime: createRuntimePreparation({ layout, status, env }).ensureRuntime,
    ensureProductReleaseRuntime: createProductRuntimePreparation({ layout, log }).ensureProductReleaseRuntime,
    buildManagedSidecarEnv,
    ports,
    closeRemoteControl: () => remoteService.edgeAgentStop(),
    loadFrontendEntry: (entry) => mainWindow.loadExplicitFrontendEntry(entry),
    // The notice joins the array that bridgeValues hands out, so it reaches a page with the values
    // of its next load.
    recordStartupNotice: (notice) => void startupNotices.push(notice),
    loadProductRecovery: (errors) => mainWindow.loadProductRecovery(errors),
    captureSidecarSentryEvent: crashReports.captureSidecarSentryEvent,
    log,
    env,
  })
  const externalBackend = createExternalBackendRecovery({
    status,
    isQuitting,
    delayMs: settings.externalRecoveryDelayMs,
    log,
  })

  // What the configuration, the supervisor and the remote service of the edge agent have in
  // common. userDataRoot stays a function, because spreading this object would otherwise fix the
  // path for good.
  const agentPlace = {
    packaged,
    resourcesPath,
    applicationFolder,
    userDataRoot: () => layout().userDataRoot,
    env,
    log,
  }
  const configuration = createEdgeAgentConfiguration({
    ...agentPlace,
    backendPayloadRoot: payload.resolvePackagedSidecarPath,
  })
  const edgeAgent = createEdgeAgentSupervisor({
    ...agentPlace,
    configuration,
    platform,
    isQuitting,
  })
  const remoteService = createRemoteService({
    ...agentPlace,
    edgeAgent,
    configuration,
    backendBaseUrl: () => backend.answeringBaseUrl,
  })

  const quitGuard = createQuitGuard({ mainWindow: currentWindow, log })
  const keepAwake = createRecordingKeepAwake({ keepDisplayAwake: runtime.keepDisplayAwake, log })
  const nativeKeys = createRecordingNativeControl({ keyScript: join(scriptsFolder, 'send-virtual-key.ps1'), log })
  const maintenance = createBackendMaintenance({
    backend,
    activeProductRelease,
    status,
    isQuitting,
    armsAtWork: quitGuard.isActive,
    backendLogPath: () => join(layout().logsRoot, 'webui-backend.log'),
  })
  // Null means that no backend of this shell is known. Moving data and quitting both rely on that
  // to tell its own backend from one that somebody else runs.
  const backendContext = () => backend.lastManagedSidecarContext
  const dataLocation = createDataFolder({
    ...createDataMigratorProcess({ context: backendContext, logsRoot: () => layout().logsRoot, log }),
    managed: dataLocationManaged,
    platform,
    runtime,
    layout,
    activateDataRoot: storage.activateDataRoot,
    installRoot: packaged && resourcesPath ? dirname(resourcesPath) : null,
    status,
    mainWindow: currentWindow,
    hasBackendRuntime: () => backendContext() !== null,
    // The first reason found is enough, and what this process knows itself comes before the
    // question to the backend. A request that fails is not caught here, unlike in
    // workThatWouldBeLost: not knowing must not pass for an idle backend when data is to be moved.
    async fetchActiveTasks() {
      if (storageLifecycle.isWorking()) return [{ kind: 'storage_maintenance' }]
      // The backend may not count what only the page follows; who stands beside an arm keeps it.
      if (quitGuard.isActive()) return [{ kind: quitGuard.reason() }]
      return fetchActiveStorageTasks(backend.answeringBaseUrl)
    },
    stopBackend: maintenance.stopBackend,
    startBackend: () => maintenance.startBackend({ failedPhase: 'data-migration-restart-failed' }),
    rebuildIndex: () => rebuildResourceIndexForDataMigration(backend.answeringBaseUrl),
    moveEnded: maintenance.reportIfStopped,
    log,
  })
  // Names the work that would be lost if the backend ended, or null. Of the tasks reported, only
  // local_training counts: a list with some other kind alone gives null.
  async function workThatWouldBeLost() {
    // Another program's backend goes on without this shell.
    if (backendContext() === null) return null
    // An error or a timeout counts as no tasks, so a backend that hangs cannot keep the
    // application open.
    const tasks = await fetchActiveStorageTasks(backend.answeringBaseUrl, QUIT_QUESTION_MS).catch(() => [])
    return tasks.some(({ kind }) => kind === 'local_training') ? 'local_training' : null
  }
  const shutdown = createShutdownChain({
    quitGuard,
    mainWindow: currentWindow,
    windowOpened: () => mainWindow.whenOpened(),
    blockedByDataMove: dataLocation.blockLeavingDuringDataMigration,
    workThatWouldBeLost,
    requestQuit: runtime.quit,
    // Null takes back a relaunch that was ordered earlier, so that a plain quit stays one.
    cancelRelaunch: () => runtime.relaunch(null),
    stopUpdates: () => productUpdate.stop(),
    closeRemoteControl: remoteService.edgeAgentStop,
    releaseKeepAwake: keepAwake.releaseRecordingKeepAwake,
    // Both are stopped side by side, since a storage run may be at work while the backend is down.
    async stopBackend() {
      await Promise.all([backend.terminateSidecarGracefully(), storageLifecycle.stop()])
    },
    stopEdgeAgent: edgeAgent.stop,
    flushAnalytics: analytics.shutdown,
    log,
  })

  // Copies the result into the shared status and clears starting, whether the backend came up or
  // not. It sends no notice itself; recoverBackend does that as a step of its own.
  async function startBackend(): Promise<BackendStartResult> {
    const result = await backend.ensureBackend()
    status.replaceBackendStartupStatus({ ...result, starting: false })
    return result
  }

  // Throws the first reason against taking the backend away, and returns when there is none. The
  // backend is asked first because that takes time: the checks after it run without a pause, so
  // their answers are still true when this returns. A check moved before the await could be out of
  // date by then.
  async function assertBackendFree() {
    const lost = await workThatWouldBeLost()
    // The page has these names' texts in the operator's language.
    const refuse = (message: string, errorName: string) => {
      // errorName travels as a property of the error, beside the English message, which serves as
      // the plain text for the log or a reader without translation.
      throw Object.assign(new Error(message), { errorName })
    }
    if (isQuitting()) throw new Error(QUIT_MEANWHILE)
    if (quitGuard.isActive()) refuse('End the running work with the arms first, then try again.', 'setup.bridge_busy')
    if (dataLocation.isMoving())
      refuse('Wait until the data folder has been moved, then try again.', 'desktop.data_move.running')
    if (storageLifecycle.isWorking())
      refuse('Wait until the storage maintenance is over, then try again.', 'desktop.storage.running')
    if (lost)
      refuse('Stop the training on this computer or wait for its end, then try again.', 'desktop.training.running')
  }
  // Its permission check also asks storageLifecycle.isWorking, so a second run is refused while
  // one is under way. For the same reason a run has to ask before it counts as working, or it
  // would refuse itself.
  const storageLifecycle = createStorageLifecycle({
    layout,
    context: backendContext,
    assertAllowed: assertBackendFree,
    stopBackend: maintenance.stopBackend,
    startBackend: () => maintenance.startBackend(),
    runEnded: maintenance.reportIfStopped,
    applyManifest: storage.applyActiveStorageManifest,
    log,
  })
  // The steps that product and desktop updates share when they restart: ask, end the backend, then
  // either leave or bring the backend back.
  const updateRestart: UpdateRestart = {
    assertAllowed: assertBackendFree,
    async shutdownSidecar() {
      await backend.terminateSidecarGracefully()
      await pause(FILES_HELD_MS)
      // The operator may have quit during the pause. Throwing here keeps the update from going on
      // beside the shutdown.
      if (isQuitting()) throw new Error(QUIT_MEANWHILE)
    },
    async recoverBackend() {
      // Whoever quits meanwhile must not find a new backend behind.
      if (isQuitting()) return
      await startBackend()
      // The page did not ask for this start, so it has to be told of the new status.
      status.notifyBackendStartupStatus()
    },
    // The order matters. The guard and the shutdown chain are marked before quit is called, so
    // that the closing windows find the decision already made, and the relaunch has to be ordered
    // while the process still runs.
    leave({ relaunch }) {
      // The operator's own quit is under way, and opens nothing again.
      if (isQuitting()) return
      quitGuard.markForceQuitPending()
      shutdown.markQuitting()
      if (relaunch) runtime.relaunch()
      runtime.quit()
    },
  }
  const productUpdate = createProductUpdates({
    packaged,
    installation,
    layout,
    productPointerUrl,
    logPath: mainLogPath,
    // The record goes to all open windows, not just to the one that asked.
    pushStatus(record) {
      for (const window of runtime.windows()) window.push('onProductUpdateStatusChanged', record)
    },
    restart: updateRestart,
    log,
  })
  const desktopUpdate = createDesktopUpdate({
    platform,
    env,
    updatesRoot: () => layout().updatesRoot,
    backendBaseUrl: () => backend.answeringBaseUrl,
    restart: updateRestart,
    log,
  })
  // A packaged application ignores WEBUI_ACCOUNT_PORTAL; the variable takes effect only in a run
  // from the source folder.
  const externalNavigation = createExternalNavigation({
    openExternal: runtime.openExternal,
    log,
    accountPortal: packaged ? undefined : env.WEBUI_ACCOUNT_PORTAL,
  })
  const longPath = createWindowsLongPath({ platform, log })
  const support = createSupportActions({
    runtime,
    appVersion,
    platform,
    logsRoot: () => layout().logsRoot,
    mainLogPath,
    status,
    log,
  })
  // The bridge picks the handler by the name of the member the page called. The type demands an
  // entry for each member of the contract, so a forgotten one fails to compile. Where an entry
  // hands over a method itself, that method receives the page's argument unchanged.
  const requests: WebuiHandlers = {
    getBackendStartupStatus: status.rendererBackendStatus,
    restartBackendSidecar: backend.restartBackendFromRenderer,
    getWindowsLongPathStatus: longPath.getWindowsLongPathStatus,
    enableWindowsLongPaths: longPath.enableWindowsLongPaths,
    exportStartupDiagnostics: support.exportStartupDiagnostics,
    restartDesktopApp: support.restartDesktopApp,
    revealDesktopLog: support.revealDesktopLog,
    ...remoteService,
    openExternalUrl: externalNavigation.open,
    setQuitGuard: quitGuard.setQuitGuardState,
    getDesktopUpdateStatus: desktopUpdate.getDesktopUpdateStatus,
    restartToApplyDesktopUpdate: desktopUpdate.restartToApplyDesktopUpdate,
    getProductUpdateStatus: productUpdate.getProductUpdateStatus,
    checkProductUpdate: productUpdate.checkProductUpdate,
    downloadProductUpdate: productUpdate.downloadProductUpdate,
    startProductUpdateDownload: productUpdate.downloadProductUpdate,
    restartToApplyProductUpdate: productUpdate.restartToApplyProductUpdate,
    rollbackProductUpdate: productUpdate.rollbackProductUpdate,
    diagnoseProductRecovery: productUpdate.diagnoseProductRecovery,
    // The page's types do not hold at run time, so the value is converted: undefined switches
    // keeping awake off.
    setRecordingKeepAwake: (enabled) => keepAwake.setRecordingKeepAwake(Boolean(enabled)),
    // A missing key name arrives as an empty string, not as the text "undefined".
    sendNativeRecordingKey: (keyName) => nativeKeys.sendNativeRecordingKey(String(keyName ?? '')),
    executeStoragePlan: storageLifecycle.executeStoragePlan,
    executeStorageCommand: storageLifecycle.executeStorageCommand,
    showStorageItem: createStorageReveal({ ...runtime, place: layout, log }),
    getDataLocation: dataLocation.getDataLocation,
    chooseDataMigrationTarget: dataLocation.chooseDataMigrationTarget,
    startDataMigration: dataLocation.startDataMigration,
  }
  // Notices are handled like requests, by member name, for messages from the page rather than
  // questions.
  const noticeHandlers: WebuiNoticeHandlers = {
    markBackendRecoveryReady: () => log('renderer backend recovery surface ready'),
    quitWarningClosed: quitGuard.quitWarningClosed,
    captureRendererError: crashReports.captureRendererSentryEvent,
    trackAnalyticsEvent: analytics.trackAnalyticsEvent,
    setAnalyticsUser: analytics.setAnalyticsUser,
    setAnalyticsFingerprint: analytics.setAnalyticsFingerprint,
  }

  // Collected anew at each call, so a page that is loaded again sees the present state.
  // backendBaseUrl is the address meant for the backend and does not say that it answers.
  // guardedFor tells a reloaded page what the quit guard is still held for.
  function bridgeValues(): WebuiValues {
    // Passes on three fields of the configuration instead of the whole object. Inside this
    // function, release is that of the crash reports and hides the imported release() of the
    // operating system.
    const { enabled, environment, release } = crashReports.getSentryConfig()
    return {
      appMode: env.WEBUI_APP_MODE || 'desktop',
      backendBaseUrl: backend.sidecarBaseUrl,
      frontendBaseUrl: env.WEBUI_FRONTEND_BASE_URL || pathToFileURL(builtPage).href,
      platform,
      startupNotices,
      distributionNamespace: distributionNamespace(),
      guardedFor: quitGuard.reason() ?? '',
      sentry: { enabled, environment, release },
    }
  }

  /** Why the product release could not be made ready. Once set, every load shows the recovery page. */
  let startupRecoveryError = ''
  // Created last, when the services it takes directly exist; those made earlier reach it through
  // arrows.
  const mainWindow = createMainWindow({
    runtime,
    page: createFrontendPage({
      packaged,
      env,
      pagesFolder,
      builtPage,
      productRelease: activeProductRelease,
      // Passed as a function because the error is set, if at all, after the window object has been
      // created.
      startupRecoveryError: () => startupRecoveryError,
      log,
    }),
    pagesFolder,
    icon: join(applicationFolder, 'icons', ICONS[platform] ?? 'vantorelIcon.png'),
    distributionNamespace,
    bridge: {
      bridgeValues,
      onRequest: (member, request) => requests[member](request),
      onNotice: (member, notice) => noticeHandlers[member](notice),
      acceptCertificate: ({ hostname, port }) =>
        localBackendCertificateVerifyResult(hostname) &&
        (port !== new URL(backend.sidecarBaseUrl).port || backend.answeringBaseUrl !== ''),
      guardedRequests: { address: DEFAULT_EDGE_BASE_URL, allowed: edgeAgent.mayPageAsk },
      openRequested: (url) => void externalNavigation.open(url),
    },
    onClose: shutdown.handleWindowClose,
    onReload(event) {
      // A data move has the first say. The quit guard is asked only if the move let the reload
      // pass, so one reload is not held up twice.
      if (!dataLocation.blockLeavingDuringDataMigration(event)) quitGuard.handleReload(event)
    },
    onLoaded: dataLocation.pageLoaded,
    holdsArms: quitGuard.isActive,
    isMovingData: dataLocation.isMoving,
    isQuitting,
    log,
  })

  return {
    runtime,
    env,
    layout,
    log,
    mainLog,
    mainWindow,
    status,
    backend,
    startBackend,
    externalBackend,
    edgeAgent,
    shutdown,
    storageLifecycle,
    dataLocation,
    desktopUpdate,
    productUpdate,
    crashReports,
    analytics,
    // A setter is needed because the returned object would hold a copy of the string, and the page
    // would not see a change to it.
    setStartupRecoveryError(error: string) {
      startupRecoveryError = error
    },
  }
}

/**
 * Derived from the return value, so a service added there is part of the type without a second
 * declaration.
 */
export type Application = ReturnType<typeof createApplication>
