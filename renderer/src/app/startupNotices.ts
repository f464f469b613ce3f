import { useEffect, useState } from 'react'
import { describeTaskError, isRecord, stringValue } from '../shared/api'
import { pushToast, type ToastTone } from '../shared/kit/toast'

/** Tells what the shell noticed before the page was there, and what it goes on with from then; in the operator's language. */
export function useStartupNotices(languageSettled: boolean): void {
  const [untold, setUntold] = useState<readonly unknown[]>(() => window.webui?.startupNotices ?? [])

  useEffect(
    () =>
      window.webui?.onDataMigrationProgress?.(({ notice }) => {
        if (notice) setUntold((last) => [...last, notice])
      }),
    [],
  )

  useEffect(() => {
    if (!languageSettled || untold.length === 0) return
    for (const notice of untold) {
      const toast = startupNotice(notice)
      // It happened while the operator waited elsewhere, so it stays until it is read, whatever is told next.
      if (toast) pushToast(toast.message, toast.tone, { persistent: true, key: `startup-notice ${toast.message}` })
    }
    setUntold([])
  }, [languageSettled, untold])
}

export function startupNotice(notice: unknown): { message: string; tone: ToastTone } | null {
  if (!isRecord(notice)) return null
  const message = describeTaskError(notice)
  const level = stringValue(notice.level).toLowerCase()
  const tone = (['success', 'error', 'warning'] as const).find((known) => known === level) ?? 'info'
  return message ? { message, tone } : null
}
