import type { QuitGuard } from '../../contract/webui'
import type { Preventable, ShellWindow } from '../desktop-runtime/port'

interface Dependencies {
  mainWindow: () => ShellWindow | null
  log: (message: string) => void
}

function readGuard(payload: unknown): QuitGuard {
  const { active, reason } = (payload ?? {}) as Partial<QuitGuard>
  if (!active) return { active: false, reason: null }
  return { active: true, reason: String(reason ?? '').trim() || 'session' }
}

/** Refuses the first attempt to leave while a page says that hardware is at work; the second goes through. */
export function createQuitGuard({ mainWindow, log }: Dependencies) {
  let guard: QuitGuard = { active: false, reason: null }
  let quitAttempts = 0
  let windowCloseAttempts = 0
  // Never taken back: who insisted once is not asked again.
  let forced = false

  function refuse(event: Preventable, attempt: number) {
    event.prevent()
    mainWindow()?.push('onQuitBlocked', { reason: guard.reason, attempt, forceNext: true })
  }

  return {
    set(payload: unknown): QuitGuard {
      const next = readGuard(payload)
      if (!next.active || !guard.active) {
        quitAttempts = 0
        windowCloseAttempts = 0
      }
      guard = next
      log(`quit guard updated active=${guard.active} reason=${guard.reason ?? 'none'}`)
      return guard
    },

    isActive: () => guard.active,

    forceNextQuit() {
      forced = true
    },

    /** Decides one quit, or a window close that means one. */
    allowsQuit(event: Preventable): boolean {
      if (forced || !guard.active) return true
      quitAttempts += 1
      if (quitAttempts === 1) {
        log(`quit blocked reason=${guard.reason} attempt=${quitAttempts} (repeat shortcut to force quit)`)
        refuse(event, quitAttempts)
        return false
      }
      log(`force quit while guarded session active reason=${guard.reason}`)
      forced = true
      return true
    },

    /** On macOS a window may close while the application goes on; that has a count of its own. */
    decideWindowClose(event: Preventable) {
      if (!guard.active) {
        windowCloseAttempts = 0
        return
      }
      windowCloseAttempts += 1
      if (windowCloseAttempts === 1) {
        log(
          `window close blocked reason=${guard.reason} attempt=${windowCloseAttempts} (repeat shortcut to close the window)`,
        )
        refuse(event, windowCloseAttempts)
        return
      }
      log(`closing window while guarded session active reason=${guard.reason}`)
      windowCloseAttempts = 0
    },
  }
}

export type QuitGuardService = ReturnType<typeof createQuitGuard>
