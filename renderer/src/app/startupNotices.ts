import { describeTaskError, isRecord, stringValue } from '../shared/api'
import { pushToast, type ToastTone } from '../shared/kit/toast'

/** Tells what the shell noticed before the page was there. */
export function showStartupNotices(notices: readonly unknown[] = []): void {
  for (const notice of notices) {
    const toast = startupNotice(notice)
    if (toast) pushToast(toast.message, toast.tone)
  }
}

export function startupNotice(notice: unknown): { message: string; tone: ToastTone } | null {
  if (!isRecord(notice)) return null
  const message = describeTaskError(notice)
  const level = stringValue(notice.level).toLowerCase()
  const tone = (['success', 'error', 'warning'] as const).find((known) => known === level) ?? 'info'
  return message ? { message, tone } : null
}
