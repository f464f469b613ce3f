import type { AsyncAction } from './hooks/useAsyncAction'
import { useShown } from './hooks/useShown'
import { pushNoticeToast } from './kit/toast'

/**
 * Runs work that may outlive its screen: it takes long, or stops the backend, and the screen is made anew when that returns.
 * A failure that the old screen can no longer show is told beside the new one.
 */
export function useLastingAction(action: AsyncAction) {
  const shown = useShown()
  return async (work: () => Promise<unknown>, doneText?: string): Promise<boolean> => {
    const outcome = await action.runResult(work, doneText)
    if (!outcome.ok && !shown.current) pushNoticeToast(outcome.notice)
    return outcome.ok
  }
}
