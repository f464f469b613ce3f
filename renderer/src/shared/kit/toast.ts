import { useEffect, useSyncExternalStore } from 'react'
import type { ErrorNoticeData } from '../api'
import { createListeners } from '../api/listeners'
import type { JsonObject } from '../records/record'

export type ToastTone = 'success' | 'error' | 'warning' | 'info'
export type ToastPlacement = 'top-right' | 'top-center'

interface ToastDetails {
  code: number | null
  errorName: string
  domain: string
  debugMessage: string
  source: string
  context: JsonObject
  retryable: boolean | null
  diagnostics: JsonObject | null
}

export interface ToastOptions extends Partial<ToastDetails> {
  /** The concern that the toast speaks for: a later one with the same key takes its place. */
  key?: string
  placement?: ToastPlacement
  /** Stays until it is closed; errors do so by themselves. */
  persistent?: boolean
}

export interface ToastItem extends ToastDetails {
  id: number
  key?: string
  message: string
  tone: ToastTone
  placement: ToastPlacement
  persistent: boolean
  /** Milliseconds since the epoch. */
  createdAt: number
}

let toasts: readonly ToastItem[] = []
let lastId = 0
const timers = new Map<number, ReturnType<typeof setTimeout>>()
const changes = createListeners<[]>()

export function pushToast(message: string, tone: ToastTone = 'success', options: ToastOptions = {}): number {
  const { key } = options
  const replaced = key ? toasts.find((toast) => toast.key === key) : undefined
  const toast: ToastItem = {
    id: replaced?.id ?? ++lastId,
    key,
    message,
    tone,
    placement: options.placement ?? 'top-right',
    persistent: options.persistent ?? tone === 'error',
    code: options.code ?? null,
    errorName: options.errorName ?? '',
    domain: options.domain ?? '',
    debugMessage: options.debugMessage ?? '',
    source: options.source ?? '',
    context: options.context ?? {},
    retryable: options.retryable ?? null,
    diagnostics: options.diagnostics ?? null,
    createdAt: Date.now(),
  }
  if (replaced) {
    publish(toasts.map((other) => (other === replaced ? toast : other)))
  } else {
    // Only the latest word without a concern of its own is worth the space.
    publish([...(key ? toasts : toasts.filter((other) => other.key)), toast])
  }
  if (!toast.persistent) {
    timers.set(
      toast.id,
      setTimeout(() => dismissToast(toast.id), tone === 'warning' ? 6000 : 3600),
    )
  }
  return toast.id
}

/** Whoever calls a file saved is contradicted in the same place when it was not. */
export const savedFileToastKey = (name: string) => `saved-file ${name}`

export function pushErrorToast(error: ErrorNoticeData | string, options?: ToastOptions): number {
  const notice = typeof error === 'string' ? { code: null, message: error, debugMessage: '', errorName: '' } : error
  return pushNoticeToast({ ...notice, severity: 'error' }, options)
}

/** That the cloud session has ended. */
export const SESSION_ENDED = 'cloud-session-ended'

export function pushNoticeToast(notice: ErrorNoticeData, options: ToastOptions = {}): number {
  if (notice.errorName === 'cloud.auth.required') dismissToast(SESSION_ENDED) // Else it is told twice.
  return pushToast(notice.message, notice.severity === 'warning' ? 'warning' : 'error', {
    ...options,
    code: options.code ?? notice.code,
    errorName: notice.errorName || options.errorName,
    debugMessage: notice.debugMessage || options.debugMessage,
    domain: notice.domain || options.domain,
    source: notice.source || options.source,
    context: notice.context ?? options.context,
    diagnostics: notice.diagnostics ?? options.diagnostics,
    retryable: notice.retryable ?? options.retryable,
  })
}

/** Removes the toast with this id or key; without either, every toast. */
export function dismissToast(target?: number | string): void {
  const kept = target === undefined ? [] : toasts.filter((toast) => toast.id !== target && toast.key !== target)
  if (kept.length < toasts.length) publish(kept)
}

function publish(next: readonly ToastItem[]): void {
  // A toast that goes or is replaced takes its timer along, so that none ends a newer toast.
  for (const toast of toasts) {
    if (next.includes(toast)) continue
    clearTimeout(timers.get(toast.id))
    timers.delete(toast.id)
  }
  toasts = next
  changes.notify()
}

export function toastList(): readonly ToastItem[] {
  return toasts
}

export function useToast(): readonly ToastItem[] {
  return useSyncExternalStore(changes.subscribe, toastList)
}

/** Shows how an action of the screen went: its error, else its success, in one toast that leaves with the screen. */
export function useActionToastFeedback(
  error: ErrorNoticeData | string | null | undefined,
  message: string | null | undefined,
  { key }: { key: string },
): void {
  useEffect(() => () => dismissToast(key), [key])

  useEffect(() => {
    if (typeof error === 'string' && error) pushErrorToast(error, { key })
    else if (error && typeof error === 'object') pushNoticeToast(error, { key })
    else if (message) pushToast(message, 'success', { key })
    else dismissToast(key)
  }, [error, message, key])
}
