import type { QuitGuard } from '../../contract/webui'
import type { CloseRequest, Preventable, ShellWindow } from '../desktop-runtime/port'

interface Dependencies {
  mainWindow: () => ShellWindow | null
  log: (message: string) => void
}

function readGuard(payload: unknown): QuitGuard {
  const { active, reason } = (payload ?? {}) as Partial<QuitGuard>
  if (!active) return { active: false, reason: null }
  return { active: true, reason: String(reason ?? '').trim() || 'session' }
}

/** The page shows the warning for six seconds, or until it is closed. Only while it is up does a second press answer it. */
const WARNING_MS = 6_500
/** A double click is one press, and so is a shortcut held down: nobody has read the warning yet. */
const READING_MS = 600
const NOT_WARNED = Number.NEGATIVE_INFINITY

/** Refuses the first attempt to leave while a page says that hardware is at work; the second goes through. */
export function createQuitGuard({ mainWindow, log }: Dependencies) {
  let guard: QuitGuard = { active: false, reason: null }
  let warnedAt = NOT_WARNED
  // Never taken back: who insisted once is not asked again.
  let forced = false

  /** True for the first attempt, which the page then explains; false for whoever has read that and insists. */
  function refuses(reason: string | null): boolean {
    if (forced) return false
    const sinceWarning = performance.now() - warnedAt
    if (sinceWarning >= READING_MS && sinceWarning < WARNING_MS) {
      log(`force quit while guarded session active reason=${reason}`)
      forced = true
      return false
    }
    warnedAt = performance.now()
    log(`quit blocked reason=${reason} attempt=1 (repeat shortcut to force quit)`)
    mainWindow()?.push('onQuitBlocked', { reason, attempt: 1, forceNext: true })
    return true
  }

  return {
    refuses,
    isForced: () => forced,

    setQuitGuardState(payload: unknown): QuitGuard {
      const next = readGuard(payload)
      // A page that only says again that the arms rest must not take back a warning about other work.
      if (next.active !== guard.active) warnedAt = NOT_WARNED
      guard = next
      log(`quit guard updated active=${guard.active} reason=${guard.reason ?? 'none'}`)
      return guard
    },

    isActive: () => guard.active,
    reason: () => guard.reason,

    quitWarningClosed() {
      warnedAt = NOT_WARNED
    },

    markForceQuitPending() {
      forced = true
    },

    /** Decides one quit, or a window close that means one. */
    allowsQuit(event: Preventable): boolean {
      if (!guard.active || !refuses(guard.reason)) return true
      event.prevent()
      return false
    },

    /** True for a lost window that has to come back: the operator would stand beside arms without the stop button. */
    bringsBack({ lost, prevent }: CloseRequest): boolean {
      if (!lost || !guard.active) return false
      warnedAt = NOT_WARNED // The warning is gone with the window.
      log('window lost while guarded session active; opening it again')
      prevent()
      return true
    },

    /** A reload would take the stop button from the screen. It is no attempt to quit, however often it is tried. */
    handleReload(event: Preventable) {
      if (!guard.active) return
      log(`reload blocked reason=${guard.reason}`)
      event.prevent()
      mainWindow()?.push('onQuitBlocked', { reason: guard.reason, attempt: 0, forceNext: false })
    },
  }
}

export type QuitGuardService = ReturnType<typeof createQuitGuard>
