import { createListeners } from '../api/listeners'

const KEY = 'vantorel.robotics.arms.atWork'

let holder = ''
// The shell remembers what a browser that was lost has forgotten.
let reason = (sessionStorage.getItem(KEY) ?? window.webui?.guardedFor) || null
const changes = createListeners<[]>()

// A page that was loaded anew while an arm was at work holds the window until the backend has told how the arm stands.
if (reason !== null) hold()

/** Keeps the window open, and the page in it, because hardware is at work. */
export function holdWindow(owner: string, nextReason: string): void {
  holder = owner
  reason = nextReason
  sessionStorage.setItem(KEY, reason)
  hold()
  changes.notify()
}

/** Only for who knows that the hardware rests. Without an owner it is the word of the backend about everything. */
export function letWindowGo(owner?: string): void {
  if (owner !== undefined && owner !== holder) return
  holder = ''
  reason = null
  sessionStorage.setItem(KEY, '') // Newer than what the shell remembers.
  letGo()
  changes.notify()
}

/** Loads the page anew although hardware is at work; the next page holds the window again. */
export function reloadHeldPage(): void {
  letGo().finally(() => window.location.reload())
}

/** Why the window is held; null when it is not. */
export const windowHolder = () => reason
export const subscribeWindowHolder = changes.subscribe

function hold() {
  void window.webui?.setQuitGuard?.({ active: true, reason })
  window.addEventListener('beforeunload', veto)
}

async function letGo() {
  window.removeEventListener('beforeunload', veto)
  await window.webui?.setQuitGuard?.({ active: false, reason: null })
}

function veto(event: BeforeUnloadEvent) {
  event.preventDefault()
}
