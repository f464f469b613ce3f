/*
 * Takes the application from launch to a shown page in one awaited sequence, then starts the
 * backend without waiting for it. run sets up crash reporting, the single-instance lock and the
 * quit handlers before readyPhase opens the log, prepares the data location and the product store,
 * and loads the pages. A quit can overtake the long steps, so shutdown.isQuitting() is asked again
 * after them. Failures are written to the shared status before the page is notified, and started
 * tells a second launch whether the sequence is over.
 */
import { join } from 'node:path'
import type { Application } from './application'
import { backendFetch } from './backend/backend-http'
import { classifyBackendStartupError } from './backend/backend-startup-error'
import type { BackendStartResult } from './backend/backend-startup-status'
import { messageOf, traceOf } from './system/error-text'
import { bridgeWindowsInstallerRelaunch } from './updates/platform-installers'
import type { StartupProgress } from './window/main-window'

/**
 * Progress has to grow in the order in which the stages are shown: 8, 20, 68, 82. The status set
 * before the window exists begins below them, at 5.
 */
const STAGES = {
  startupCheck: {
    phase: 'startup-check',
    progress: 8,
    message: '正在检查本地版本…',
    detail: '首次启动可能需要几分钟，请勿关闭应用。',
  },
  productBaseline: {
    phase: 'product-baseline',
    progress: 20,
    message: '正在准备首次运行环境…',
    detail: '正在验证并准备本地运行组件。',
  },
  productReady: {
    phase: 'product-ready',
    progress: 68,
    message: '本地运行环境已准备完成',
    detail: '正在检查应用数据。',
  },
  backendStartup: {
    phase: 'backend-startup',
    progress: 82,
    message: '正在启动本地服务…',
    detail: '即将进入 Vantorel Robotics。',
  },
} satisfies Record<string, StartupProgress>

/** From an application without a window to one whose page is shown and whose backend is starting, in a fixed order. */
export function createStartUp(application: Application) {
  const { runtime, env, layout, log, mainWindow, status, backend, edgeAgent, shutdown, dataLocation } = application
  const logFile = (name: string) => join(layout().logsRoot, name)
  // Read by the second-launch callback at the time of the call, and set once the sequence has
  // ended, well or badly.
  let started = false

  // The two refreshes are independent and nobody waits for them, so each handles its own rejection
  // and only logs it.
  function refreshAfterSleep() {
    log('power: resumed from sleep — refreshing Edge and CAN scan cache')
    edgeAgent
      .ensureEdgeAgentForIdentity()
      .catch((error) => log(`power: post-wake Edge ensure failed: ${messageOf(error)}`))
    // Without an answering backend there is no cache to invalidate, and no address to send the
    // request to.
    if (!backend.answeringBaseUrl) return
    backendFetch(new URL('/api/setup/can-interfaces/cache/invalidate', backend.answeringBaseUrl).href, {
      method: 'POST',
      timeout: 5000,
    }).catch((error) => log(`power: post-wake cache invalidate failed: ${messageOf(error)}`))
  }

  // Takes the result of a start that did not throw, ready or not. The waits it begins are left to
  // run by themselves, each with its own rejection handler.
  function settle(result: BackendStartResult) {
    // Registered only now, so a wake-up during the start does not trigger the refresh.
    runtime.on('resume', refreshAfterSleep)
    edgeAgent.ensureEdgeAgentForIdentity().then(
      (ensured) => log(`edge-agent ensure: ${JSON.stringify(ensured)}`),
      (error) => log(`edge-agent ensure failed: ${traceOf(error)}`),
    )
    if (result.ready) log(`backend ready at ${backend.sidecarBaseUrl}`)
    else {
      log(`backend not ready at startup error=${result.error ?? '<unknown>'} logPath=${result.logPath ?? '<none>'}`)
    }
    status.notifyBackendStartupStatus()
    // The start may have found the backend at another address, which a page that reloads itself must learn.
    mainWindow
      .current()
      ?.refreshBridgeValues()
      .catch(() => {}) // A window that is gone needs none.
    // A managed backend that is not ready gets no recovery scheduled here. With ready false and
    // managed false, the shell goes on looking for the external one at this address.
    if (!result.ready && !result.managed) {
      application.externalBackend.scheduleExternalBackendRecovery(backend.sidecarBaseUrl)
    }
    // A quit is no failed start: the next one goes on with a move.
    if (!shutdown.isQuitting()) dataLocation.startDataLocationBackgroundWork(result)
  }

  // The caller does not await this, so nothing may escape it. The try also covers settle: an
  // exception thrown there ends in the same failed status as a rejected start.
  async function startBackendInBackground() {
    try {
      settle(await application.startBackend())
    } catch (error) {
      const detail = classifyBackendStartupError({
        reason: 'ensure-backend-exception',
        debugMessage: messageOf(error),
        context: { base_url: backend.sidecarBaseUrl },
      })
      log(`ensureBackend rejected: ${messageOf(error)}`)
      const failed = {
        ready: false,
        error: detail.user_message,
        detail,
        logPath: logFile('webui-backend.log'),
        managed: true,
      }
      // The status is replaced before the notification, because the notification takes no argument
      // and the page is to learn the new state.
      status.replaceBackendStartupStatus(failed)
      status.notifyBackendStartupStatus()
      dataLocation.startDataLocationBackgroundWork(failed)
    }
  }

  /** False when the product release could not be made ready. */
  async function prepareProductStore(): Promise<boolean> {
    try {
      await mainWindow.updateShellStartupProgress(STAGES.productBaseline)
      await application.productUpdate.reconcileStoreBeforeStartup()
      await mainWindow.updateShellStartupProgress(STAGES.productReady)
      return true
    } catch (error) {
      const message = messageOf(error)
      application.setStartupRecoveryError(message)
      log(`Product Release startup reconciliation failed: ${message}`)
      // Only recorded here; readyPhase notifies the page after it has loaded it.
      status.replaceBackendStartupStatus({
        ready: false,
        starting: false,
        phase: 'product-recovery',
        progress: null,
        message: '',
        error: message,
        logPath: logFile('electron-main.log'),
        managed: true,
      })
      return false
    }
  }

  // The order carries meaning: the log is open before anything else is reported, the data location
  // is settled before stale claims are cleared, and the window exists before the product store
  // reports progress to it. An early return is no failure, and run still answers true.
  async function readyPhase() {
    application.mainLog.openPersistentLog(layout().logsRoot)
    log('shell ready')
    edgeAgent.startEdgeWatchdog()
    const handedOver = await bridgeWindowsInstallerRelaunch({
      relaunch: runtime.relaunch,
      quit() {
        // Marked before the quit is requested, so that code asking isQuitting() during the
        // handover already sees it.
        shutdown.markQuitting()
        runtime.quit()
      },
      log: (message) => log(`desktop-update: ${message}`),
    })
    if (handedOver) return
    // False means that the start must not go on, so nothing after this line touches the stored
    // data.
    if (!(await dataLocation.prepareDataLocationAtStartup())) return
    application.desktopUpdate.consumeDesktopUpdateMarkerAtStartup()
    await application.storageLifecycle.clearStaleClaims()
    env.WEBUI_BACKEND_BASE_URL = backend.sidecarBaseUrl
    status.replaceBackendStartupStatus({
      ready: false,
      starting: true,
      phase: 'bootstrap',
      progress: 5,
      message: 'Starting local backend...',
      error: null,
      logPath: logFile('webui-backend.log'),
      managed: true,
    })

    // The product page is held back, because the start-up page has to be shown while the store is
    // prepared.
    const window = await mainWindow.createWindow({ deferFrontendLoad: true })
    await mainWindow.loadShellStartup(window, STAGES.startupCheck)
    const prepared = await prepareProductStore()
    // Preparing can take long, and the window may have been closed in the meantime.
    if (shutdown.isQuitting()) return
    application.analytics.initializeAnalytics()
    // prepareProductStore has already set the recovery error, so this load brings up the recovery
    // page with its reason. Returning here keeps a backend from starting without a product
    // release.
    if (!prepared) {
      await mainWindow.loadFrontendIntoWindow(window)
      status.notifyBackendStartupStatus()
      return
    }
    await mainWindow.updateShellStartupProgress(STAGES.backendStartup)
    await mainWindow.loadFrontendIntoWindow(window)
    if (shutdown.isQuitting()) return
    // Last and not awaited: the page is already shown, and it follows the backend through status
    // notifications.
    void startBackendInBackground()
  }

  async function isOnlyInstance(): Promise<boolean> {
    try {
      return await runtime.requestSingleInstance(() => void mainWindow.showAgain({ started }))
    } catch (error) {
      // Better two windows than none; the backend's port still tells two workbenches apart.
      log(`single-instance: there can be no lock, going on without it: ${messageOf(error)}`)
      return true
    }
  }

  return {
    /** Resolves once the page is shown; false when nothing could be shown at all. */
    async run(): Promise<boolean> {
      application.crashReports.initializeSentryMain()
      if (runtime.packaged) {
        if (!(await isOnlyInstance())) {
          log('single-instance: another instance is running, quitting')
          runtime.quit()
          // Making way for the running instance is an orderly end, so it does not count as a
          // failure to show something.
          return true
        }
      } else {
        log('dev mode: single-instance lock disabled')
      }
      // The handlers are in place before readyPhase, because a quit or a closed window can come in
      // the middle of the start.
      runtime.on('before-quit', shutdown.handleBeforeQuit)
      runtime.on('will-quit', () => log('app will-quit event'))
      runtime.on('quit', (exitCode) => log(`app quit event exitCode=${exitCode}`))
      runtime.on('window-all-closed', () => {
        log(`window-all-closed platform=${process.platform}`)
        shutdown.quitWithoutWindow()
      })

      try {
        await readyPhase()
      } catch (error) {
        // Closing the window makes a pending load reject, so the same exception can mean a quit or
        // a real failure; only the shutdown state tells them apart.
        if (shutdown.isQuitting()) {
          // Whoever closed the window while it was loading needs no error box.
          log(`startup ended by the quit: ${messageOf(error)}`)
        } else {
          log(`startup failed: ${traceOf(error)}`)
          // A page that loads after all must not wait for a backend that nobody starts; it offers to start it.
          status.replaceBackendStartupStatus({
            ready: false,
            error: messageOf(error),
            logPath: logFile('electron-main.log'),
            managed: true,
          })
          status.notifyBackendStartupStatus()
          return await mainWindow.showStartupFailureSurface(messageOf(error))
        }
      } finally {
        // Also runs after the failure surface has been awaited, so a second launch finds the
        // sequence over in that case too.
        started = true
      }
      return true
    },
  }
}
