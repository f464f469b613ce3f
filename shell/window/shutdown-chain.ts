import { setTimeout as pause } from 'node:timers/promises'
import type { CloseRequest, Preventable, QuitRequest, ShellWindow } from '../desktop-runtime/port'
import { traceOf } from '../system/error-text'
import type { QuitGuardService } from './quit-guard'

interface Dependencies {
  quitGuard: QuitGuardService
  mainWindow: () => ShellWindow | null
  windowOpened: () => Promise<void>
  /** True when a running data-folder move refused the event. */
  blockedByDataMove: (event: Preventable) => boolean
  /** Work without arms that would be lost with the backend; null without any, or when nobody can tell. */
  workThatWouldBeLost: () => Promise<string | null>
  requestQuit: () => void
  cancelRelaunch: () => void
  stopUpdates: () => void
  releaseKeepAwake: () => void
  closeRemoteControl: () => Promise<unknown>
  stopBackend: () => Promise<void>
  stopEdgeAgent: () => Promise<void>
  flushAnalytics: () => Promise<void>
  log: (message: string) => void
}

/** An agent that hangs must not hold up the stop of an arm. */
const REMOTE_START_MS = 1000
const REMOTE_WAIT_MS = 5000

/** The one way out: whatever asks to quit, the children are stopped once, in order, before the application ends. */
export function createShutdownChain(dependencies: Dependencies) {
  const { log, quitGuard } = dependencies
  let quitting = false
  let stage: 'open' | 'stopping' | 'complete' = 'open'

  async function attempt(step: () => Promise<unknown>, failure: string) {
    try {
      await step()
    } catch (error) {
      log(`${failure}: ${traceOf(error)}`)
    }
  }

  async function leave() {
    // The arms have been asked about already.
    const work = quitGuard.isForced() ? null : await dependencies.workThatWouldBeLost()
    if (work && quitGuard.refuses(work)) {
      stage = 'open'
      quitting = false
      dependencies.cancelRelaunch()
      return
    }
    await stopEverything()
  }

  async function stopEverything() {
    try {
      dependencies.stopUpdates()
      dependencies.releaseKeepAwake()
      dependencies.mainWindow()?.push('onShutdownStarted', undefined)
      // First, or whoever steers from afar would find the arm again at the next start.
      const closed = attempt(dependencies.closeRemoteControl, 'remote service could not be closed')
      await Promise.race([closed, pause(REMOTE_START_MS, null, { ref: false })])
      await attempt(dependencies.stopBackend, 'graceful sidecar shutdown failed')
      await Promise.race([closed, pause(REMOTE_WAIT_MS, null, { ref: false })])
      await attempt(dependencies.stopEdgeAgent, 'edge-agent shutdown failed')
      await dependencies.flushAnalytics()
      await dependencies.windowOpened()
      stage = 'complete'
      log('Runtime bootstrap and backend shutdown complete; proceeding with app quit')
      dependencies.requestQuit()
    } catch (error) {
      stage = 'open'
      quitting = false
      log(`shutdown failed; the application stays open: ${traceOf(error)}`)
    }
  }

  return {
    /** The last window is gone, and with it whoever could be warned. */
    quitWithoutWindow() {
      quitGuard.markForceQuitPending()
      dependencies.requestQuit()
    },

    /** While it is set, nothing starts a backend, and the window forgives failed loads. */
    isQuitting: () => quitting,
    markQuitting() {
      quitting = true
    },

    handleBeforeQuit(event: QuitRequest) {
      log('app before-quit event')
      if (stage === 'complete') return
      if (stage === 'stopping') {
        event.prevent()
        if (event.certain) quitGuard.markForceQuitPending()
        return
      }
      if (dependencies.blockedByDataMove(event) || !(event.certain || quitGuard.allowsQuit(event))) {
        // Whoever was refused a restart may want to quit for good later.
        dependencies.cancelRelaunch()
        return
      }
      event.prevent()
      stage = 'stopping'
      quitting = true
      if (event.certain) quitGuard.markForceQuitPending()
      void leave()
    },

    handleWindowClose(event: CloseRequest) {
      if (stage === 'complete') return
      if (stage === 'stopping') {
        event.prevent()
        // Tells the window that it is leaving, not refused: a browser that dies now is not started again.
        dependencies.requestQuit()
        return
      }
      if (dependencies.blockedByDataMove(event)) return
      if (quitGuard.bringsBack(event) || !quitGuard.allowsQuit(event)) return
      event.prevent()
      log('window close deferred until Runtime bootstrap and Backend shutdown complete')
      dependencies.requestQuit()
    },
  }
}
