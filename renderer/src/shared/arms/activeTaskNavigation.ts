import { useEffect, useId, useRef, useSyncExternalStore } from 'react'
import { ApiError } from '../api'
import { createListeners } from '../api/listeners'
import { rememberGoneWork } from './goneWork'

/** The task ended with the arm held in place: the operator releases it on the screen before leaving. */
export const ACTIVE_TASK_RELEASE_REQUIRED = 'release_required'

/** True only when the task has stopped. */
export type ActiveTaskStopResult = boolean | typeof ACTIVE_TASK_RELEASE_REQUIRED

interface ActiveTask {
  /** The task's name, translated. */
  reason: string
  /** The dialog's text; "{task}" in it stands for the reason. */
  bodyKey?: 'navigationGuard.body' | 'navigationGuard.bodyService'
  stop: () => Promise<ActiveTaskStopResult>
}

interface Guard extends ActiveTask {
  owner: string
}

interface GuardSnapshot {
  guard: Guard | null
  /** Where the operator wants to go: an address to enter, or a step within the screen. */
  pendingAction: (() => void) | null
  /** The arm holds itself, and the screen asks for its release: whoever wants to leave goes on after that. */
  awaitingRelease: boolean
}

const UNASKED = { pendingAction: null, awaitingRelease: false }
const UNARMED: GuardSnapshot = { guard: null, ...UNASKED }

// The arms run one task at a time, so the page has one guard.
let snapshot = UNARMED
const changes = createListeners<[]>()

/** While an arm holds itself, only its release leads away from the screen. */
let releaseDialogs = 0

/** The operator has confirmed that he leaves, and the task is being stopped. */
let isLeaving = false

/** The one address that the router may take without asking, because it was granted here. */
let bypassHash = ''

/** Keeps the operator on the screen while its task holds the arms. */
export function useActiveTaskNavigationGuard({
  active,
  reason,
  bodyKey,
  stop,
}: ActiveTask & { active: boolean }): void {
  const owner = useId()
  const latestStop = useRef(stop)
  useEffect(() => {
    latestStop.current = stop
  })

  useEffect(() => {
    if (active) armGuard({ owner, reason, bodyKey, stop: async () => latestStop.current() })
    else disarmGuard(owner)
  }, [active, owner, reason, bodyKey])

  useEffect(() => () => withdrawGuard(owner), [owner])
}

/** For the dialog that asks for the release: who wants to leave meanwhile goes on after it, and is asked nothing else. */
export function useReleaseBeforeLeaving(): void {
  useEffect(() => {
    releaseDialogs++
    // Whoever was only asked whether he wants to leave has not said so.
    if (isLeaving) publish({ ...snapshot, awaitingRelease: true })
    else if (!snapshot.awaitingRelease) publish({ ...snapshot, ...UNASKED })
    return () => {
      releaseDialogs--
    }
  }, [])
}

function armGuard(guard: Guard): void {
  publish(snapshot.guard?.owner === guard.owner ? { ...snapshot, guard } : { ...UNARMED, guard })
}

/** The task is over. When only the release was waited for, it has come, whoever was the first to tell. */
function disarmGuard(owner: string): void {
  const { guard, pendingAction, awaitingRelease } = snapshot
  if (guard?.owner !== owner) return
  publish(UNARMED)
  if (awaitingRelease) pendingAction?.()
}

function withdrawGuard(owner: string): void {
  if (snapshot.guard?.owner === owner) publish(UNARMED)
}

/** Enters a route of the page, or asks first. */
export function requestAppNavigation(target: string): void {
  const hash = target.startsWith('#/') ? target : `#/${target.replace(/^#/, '').replace(/^\//, '')}`
  if (hash !== window.location.hash) requestActiveTaskAction(() => enterHash(hash))
}

/** Runs a step that would leave a running task behind, or asks first. */
export function requestActiveTaskAction(action: () => void): void {
  if (!snapshot.guard) action()
  else if (!snapshot.awaitingRelease) {
    publish({ ...snapshot, pendingAction: action, awaitingRelease: releaseDialogs > 0 })
  }
}

/**
 * For every change of the address that the router sees. True when it was refused: the address is back where it was,
 * and the operator is asked.
 */
export function interceptExternalHashChange(attemptedHash: string, acceptedHash: string): boolean {
  // Good for one change only: a leftover would let a later one pass unasked.
  const granted = attemptedHash === bypassHash
  bypassHash = ''
  if (granted || !snapshot.guard || attemptedHash === acceptedHash) return false
  window.history.replaceState(null, '', acceptedHash || '#/overview')
  requestActiveTaskAction(() => enterHash(attemptedHash))
  return true
}

/** Takes the clicks on links within the page while a task runs. */
export function interceptActiveTaskAnchor(event: {
  target: EventTarget
  preventDefault(): void
  stopPropagation(): void
}): void {
  if (!snapshot.guard || !(event.target instanceof Element)) return
  const hash = event.target.closest('a[href^="#/"]')?.getAttribute('href')
  if (!hash) return
  event.preventDefault()
  event.stopPropagation()
  requestAppNavigation(hash)
}

export function cancelPendingActiveTaskNavigation(): void {
  publish({ ...snapshot, pendingAction: null })
}

/** Stops the task and goes where the operator wanted; false when it may still hold the arms, so nobody leaves. */
export async function stopActiveTaskAndLeave(): Promise<boolean> {
  const { guard, pendingAction } = snapshot
  if (!guard || !pendingAction) return true
  isLeaving = true
  const result = await guard.stop().catch((error: unknown) => {
    console.error('[task-stop] the task could not be stopped', error)
    return false as const
  })
  isLeaving = false
  const current = snapshot.guard
  if (result === ACTIVE_TASK_RELEASE_REQUIRED) {
    if (current?.owner === guard.owner) publish({ ...snapshot, awaitingRelease: true })
    return true
  }
  if (result !== true) return false
  // The screen may have disarmed already. Another screen's task, though, was not stopped by this.
  if (current && current.owner !== guard.owner) return true
  publish({ ...UNARMED, guard: current })
  pendingAction()
  return true
}

/** Goes on after the operator has released the arm; false when nothing waited for that. */
export function completePendingActiveTaskNavigation(): boolean {
  const { guard, pendingAction, awaitingRelease } = snapshot
  if (!awaitingRelease || !pendingAction) return false
  publish({ ...UNARMED, guard })
  pendingAction()
  return true
}

const ALREADY_FINISHED_TASK_CODES: readonly unknown[] = [3002, 4101, 4201, 4302, 4401, 5025, 5029, 5030, 7003]
const ALREADY_FINISHED_TASK_NAMES = [
  'session.not_active',
  'setup.session_zero.not_found',
  'setup.motion_verification.not_found',
  'setup.gravity_compensation.not_found',
  'setup.calibration.not_found',
  'recording.not_found',
  'recording.action.recording_not_found',
  'recording.action.playback_not_found',
  'dataset.replay.not_active',
]

/** Runs a stop; null when the backend says that the task has ended already, which is as good as stopped. */
export async function settleTaskStop<Answer>(stop: () => Promise<Answer>): Promise<Answer | null> {
  try {
    return await stop()
  } catch (error) {
    if (!isFinishedTaskError(error)) throw error
    const { code, errorName, path } = error
    console.warn('[task-stop] backend reports task already finished', { code, errorName, path })
    const id = /([^/]+)\/stop$/.exec(path)?.[1]
    if (id) rememberGoneWork(decodeURIComponent(id))
    return null
  }
}

/** Whether the backend says that there is no such task, or no longer. */
export function isFinishedTaskError(error: unknown): error is ApiError {
  return (
    error instanceof ApiError &&
    (ALREADY_FINISHED_TASK_CODES.includes(error.code) || ALREADY_FINISHED_TASK_NAMES.includes(error.errorName))
  )
}

export function useActiveTaskNavigation(): GuardSnapshot {
  return useSyncExternalStore(changes.subscribe, () => snapshot)
}

function enterHash(hash: string): void {
  if (hash === window.location.hash) return
  window.location.hash = hash
  // Read back, because the browser escapes what it is given.
  bypassHash = window.location.hash
}

function publish(next: GuardSnapshot): void {
  snapshot = next
  changes.notify()
}
