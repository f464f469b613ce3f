import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import type {
  CloseRequest,
  DesktopRuntime,
  LoadFailure,
  PageTarget,
  Preventable,
  ShellWindow,
  WindowOptions,
} from '../desktop-runtime/port'
import { messageOf } from '../system/error-text'
import { redact } from '../system/redact'
import { type FrontendPage, frontendTarget, waitForFrontendServer } from './frontend-page'
import { WINDOW_SIZE } from './window-size'

const PRODUCT_NAME = 'Vantorel Robotics'
const MAX_LOAD_RETRIES = 10
const MAX_CRASH_RELOADS = 2
const PATIENCE_MS = 15_000
/** Whoever stands beside a moving arm has lost its stop button. A page that only draws much answers sooner. */
const PATIENCE_BESIDE_ARMS_MS = 4_000
/** Longer than a browser takes to open; one that hangs must not hold up a quit. */
const OPENING_WAIT_MS = 3000
const ABORTED = -3
/** Connection refused, and no network: what a server that is not up yet looks like. */
const RETRIED_FAILURES = [-102, -106]

export interface StartupProgress {
  phase: string
  progress: number
  message: string
  detail: string
}

interface Dependencies {
  runtime: Pick<DesktopRuntime, 'openWindow' | 'windows' | 'errorBox' | 'packaged'>
  page: FrontendPage
  pagesFolder: string
  icon: string
  /** Marks a test channel in the title. */
  distributionNamespace: () => string
  bridge: Pick<
    WindowOptions,
    'bridgeValues' | 'onRequest' | 'onNotice' | 'acceptCertificate' | 'guardedRequests' | 'openRequested'
  >
  onClose: (event: CloseRequest) => void
  onReload: (event: Preventable) => void
  onLoaded: () => void
  /** The page says that arms are at work or held. */
  holdsArms: () => boolean
  isMovingData: () => boolean
  isQuitting: () => boolean
  log: (message: string) => void
}

/** The one window: what it shows, and how it recovers from a page that does not load or crashes. */
export function createMainWindow(dependencies: Dependencies) {
  const { runtime, page, isQuitting, log } = dependencies
  let mainWindow: ShellWindow | null = null
  let opening: Promise<unknown> = Promise.resolve()

  const living = () => (mainWindow && !mainWindow.destroyed ? mainWindow : null)

  /** A load ends early when its page crashes, another load replaces it or the window closes: each of them goes on by itself. */
  async function loadUnlessReplaced(window: ShellWindow, target: PageTarget) {
    try {
      await window.load(target)
    } catch (error) {
      if ((error as Partial<LoadFailure>).code !== ABORTED) throw error
    }
  }

  async function loadFrontendIntoWindow(window: ShellWindow) {
    const target = page.getFrontendTarget()
    if (target.type === 'file') {
      log(`loading frontend file ${target.value}`)
    } else {
      if (/^https?:/.test(target.value)) {
        try {
          await waitForFrontendServer(target.value, runtime.packaged ? 5_000 : 20_000)
        } catch (error) {
          log(`frontend server not ready: ${messageOf(error)}; loading anyway`)
        }
      }
      log(`loading frontend URL ${target.value}`)
    }
    await loadUnlessReplaced(window, target)
  }

  async function loadIntoMainWindow(target: PageTarget) {
    const window = living()
    if (!window) throw new Error('main window is unavailable')
    await window.load(target)
  }

  const loadRecovery = (error: string) =>
    loadIntoMainWindow({ type: 'url', value: page.productRecoveryUrl(error, dependencies.holdsArms()) })

  function attachFrontendLoadRecovery(window: ShellWindow) {
    let loadRetries = 0
    let loadFailureRouted = false
    let crashes = 0
    let crashRouted = false

    function later(delayMs: number, action: () => Promise<void>, failure: string) {
      setTimeout(() => {
        if (window.destroyed || isQuitting()) return
        action().catch((error) => log(`${failure}: ${messageOf(error)}`))
      }, delayMs).unref()
    }

    function routeFrontendLoadFailureToRecovery(code: number, description: string) {
      if (loadFailureRouted) return
      loadFailureRouted = true
      const reason = description ? `code=${code}, ${description}` : `code=${code}`
      loadRecovery(`The application frontend could not be loaded (${reason}).`).catch((error) =>
        log(`frontend load failure recovery failed: ${messageOf(error)}`),
      )
    }

    window.on('load-finished', (url) => {
      if (!url || url.startsWith('chrome-error://')) return
      loadRetries = 0
      loadFailureRouted = false
      crashes = 0
      crashRouted = false
    })

    window.on('load-failed', ({ code, description, url, mainFrame }) => {
      if (!mainFrame || isQuitting()) return
      log(`main window failed to load frontend errorCode=${code} errorDescription=${description} url=${url}`)
      if (code === ABORTED) return
      const target = page.getFrontendTarget()
      if (target.type === 'file') {
        routeFrontendLoadFailureToRecovery(code, description)
        return
      }
      if (!RETRIED_FAILURES.includes(code)) return
      if (loadRetries >= MAX_LOAD_RETRIES) {
        log(`frontend load retries exhausted for ${target.value}`)
        routeFrontendLoadFailureToRecovery(code, description)
        return
      }
      loadRetries += 1
      const delayMs = Math.min(4000, 400 * loadRetries)
      log(`retrying frontend load attempt=${loadRetries}/${MAX_LOAD_RETRIES} delayMs=${delayMs}`)
      later(delayMs, () => loadFrontendIntoWindow(window), 'frontend reload failed')
    })

    window.on('renderer-gone', (reason, exitCode) => {
      log(`renderer process gone reason=${reason} exitCode=${exitCode}`)
      if (isQuitting() || reason === 'clean-exit') return
      crashes += 1
      if (crashes <= MAX_CRASH_RELOADS) {
        const delayMs = 1000 * crashes
        log(`reloading renderer after crash attempt=${crashes}/${MAX_CRASH_RELOADS} delayMs=${delayMs}`)
        later(delayMs, () => window.reload(), 'renderer reload failed')
        return
      }
      if (crashRouted) return
      crashRouted = true
      loadRecovery(`The application window crashed repeatedly (reason=${reason}, exitCode=${exitCode}).`).catch(
        (error) => log(`renderer crash recovery failed: ${messageOf(error)}`),
      )
    })
  }

  async function createWindow({ deferFrontendLoad = false } = {}): Promise<ShellWindow> {
    const namespace = dependencies.distributionNamespace()
    const opened = runtime.openWindow({
      ...WINDOW_SIZE,
      minWidth: 1120,
      minHeight: 760,
      background: '#f4f6f1',
      title: namespace ? `${PRODUCT_NAME} [TEST · ${namespace}]` : PRODUCT_NAME,
      icon: dependencies.icon,
      patienceMs: () => (dependencies.holdsArms() ? PATIENCE_BESIDE_ARMS_MS : PATIENCE_MS),
      ...dependencies.bridge,
    })
    opening = opened.catch(() => {}) // Whoever opens it hears of the failure.
    const window = await opened
    window.on('load-started', () => log('main window started loading frontend'))
    window.on('load-finished', () => log('main window finished loading frontend'))
    window.on('load-finished', dependencies.onLoaded)
    window.on('console', (level, message, source, line) =>
      log(redact(`renderer console level=${level} source=${source || '<unknown>'} line=${line} message=${message}`)),
    )
    attachFrontendLoadRecovery(window)
    window.on('close', dependencies.onClose)
    window.on('reload', dependencies.onReload)
    window.on('closed', () => {
      log('main window closed')
      if (mainWindow === window) mainWindow = null
    })
    mainWindow = window
    if (!deferFrontendLoad) {
      loadFrontendIntoWindow(window).catch((error) => log(`initial frontend load failed: ${messageOf(error)}`))
    }
    return window
  }

  async function updateShellStartupProgress(record: StartupProgress) {
    await living()?.callPage('setShellStartupStatus', record)
  }

  return {
    current: living,
    createWindow,
    /** A quit that came before the window was there would leave its browser behind. */
    async whenOpened() {
      await Promise.race([opening, pause(OPENING_WAIT_MS, undefined, { ref: false })])
    },
    loadFrontendIntoWindow,
    updateShellStartupProgress,

    loadExplicitFrontendEntry: (entry: string) => loadIntoMainWindow(frontendTarget(entry)),

    loadProductRecovery: ({ primary_error, fallback_error }: { primary_error: string; fallback_error?: string }) =>
      loadRecovery([primary_error, fallback_error].filter(Boolean).join('\n\n')),

    async loadShellStartup(window: ShellWindow, record: StartupProgress) {
      await loadUnlessReplaced(window, { type: 'file', value: join(dependencies.pagesFolder, 'startup.html') })
      await updateShellStartupProgress(record)
    },

    /** The last resort: the recovery page, or a native box when the window cannot show it. False without a window. */
    async showStartupFailureSurface(detail: string): Promise<boolean> {
      const message = detail || 'Startup failed.'
      try {
        await loadRecovery(message)
      } catch {
        await runtime.errorBox(PRODUCT_NAME, message)
      }
      return living() !== null
    },

    /**
     * The application was started a second time. While it is still starting, a new load would end the start; while arms
     * are at work, it would take away the screen that can stop them, and during a move of the data its outcome.
     */
    async showAgain({ started }: { started: boolean }) {
      log('second-instance: focusing existing window')
      const window = runtime.windows()[0]
      if (!window) {
        if (started) await createWindow()
        return
      }
      window.focus()
      if (!started || dependencies.holdsArms() || dependencies.isMovingData()) return
      try {
        await loadFrontendIntoWindow(window)
      } catch (error) {
        log(`second-instance frontend reload failed: ${messageOf(error)}`)
      }
    },
  }
}
