import { describeApiErrorNotice, type ErrorNoticeData } from '../../shared/api'
import { type AsyncAction, useAsyncAction } from '../../shared/hooks/useAsyncAction'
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

/** That the arm's replay cannot be looked at is no longer true as soon as it can. */
const REPLAY_UNREAD_TOAST_KEY = 'data:replay-unread'

export function showReplayUnread(error: unknown): void {
  pushErrorToast(describeApiErrorNotice(error), { key: REPLAY_UNREAD_TOAST_KEY })
}

export const dismissReplayUnread = () => dismissToast(REPLAY_UNREAD_TOAST_KEY)

/** The screen's busy action. How it went is told also to an operator who has left the screen meanwhile. */
export function useDataAction(): AsyncAction {
  const action = useAsyncAction()

  async function runResult(work: () => Promise<unknown>, successMessage = '') {
    const result = await action.runResult(work)
    if (!result.ok) showActionError(result.notice)
    else if (successMessage) showActionSuccess(successMessage)
    return result
  }

  return {
    ...action,
    runResult,
    run: async (work, successMessage) => (await runResult(work, successMessage)).ok,
  }
}
