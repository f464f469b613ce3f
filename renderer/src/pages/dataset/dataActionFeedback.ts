import { useEffect } from 'react'
import { describeApiErrorNotice, type ErrorNoticeData } from '../../shared/api'
import type { AsyncAction } from '../../shared/hooks/useAsyncAction'
import { dismissToast, pushErrorToast, pushToast } from '../../shared/kit/toast'

export const DATA_ACTION_ERROR_TOAST_KEY = 'data:action-error'

/** The screen has one word on what went wrong last; it stays until it is closed or something goes well. */
export function showActionError(error: ErrorNoticeData | string): void {
  pushErrorToast(error, { key: DATA_ACTION_ERROR_TOAST_KEY })
}

export function showActionFailure(error: unknown): void {
  showActionError(describeApiErrorNotice(error))
}

export function showActionSuccess(message: string): void {
  dismissToast(DATA_ACTION_ERROR_TOAST_KEY)
  pushToast(message)
}

/** Shows how the screen's busy action went. */
export function useDataActionFeedback({ errorNotice, message, setError, setMessage }: AsyncAction): void {
  useEffect(() => {
    if (errorNotice?.message) {
      showActionError(errorNotice)
      setError('')
    } else if (message) {
      showActionSuccess(message)
      setMessage('')
    }
  }, [errorNotice, message, setError, setMessage])
}
