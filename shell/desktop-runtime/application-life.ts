import { EventEmitter } from 'node:events'
import type { DesktopRuntime, Preventable } from './port'

/** A window as its runtime sees it. */
export interface LivingWindow {
  readonly destroyed: boolean
  /** False when a listener refused the close. */
  tryClose(): Promise<boolean>
}

/** Asks the listeners of an event that they may refuse; they decide before this returns. */
export function allowedByListeners(events: EventEmitter, event: string, facts = {}): boolean {
  let allowed = true
  const question: Preventable = {
    ...facts,
    prevent() {
      allowed = false
    },
  }
  try {
    events.emit(event, question)
  } catch (error) {
    // What a failed listener had to stop may still run, so nothing ends; the error is reported as any other.
    question.prevent()
    setImmediate(() => {
      throw error
    })
  }
  return allowed
}

/** The order in which an application ends, the same for the real windows and for a test's. */
export function createApplicationLife(windows: () => readonly LivingWindow[], end: (exitCode: number) => void) {
  const events = new EventEmitter()
  let quitting = false
  let quitRequests = 0

  async function closeAndEnd() {
    for (const window of [...windows()]) {
      if (!(await window.tryClose())) {
        quitting = false
        return
      }
    }
    events.emit('will-quit')
    events.emit('quit', 0)
    end(0)
  }

  return {
    events,
    on: ((event: string, listener: (...details: unknown[]) => void) => {
      events.on(event, listener)
    }) as DesktopRuntime['on'],

    /** How often a quit was asked for, granted or not. */
    quitRequests: () => quitRequests,

    quit({ certain = false } = {}) {
      quitRequests += 1
      if (quitting || !allowedByListeners(events, 'before-quit', { certain })) return
      quitting = true
      void closeAndEnd()
    },

    /** To be called after a window has closed, whatever closed it. */
    windowClosed() {
      if (!quitting && windows().length === 0) events.emit('window-all-closed')
    },
  }
}
