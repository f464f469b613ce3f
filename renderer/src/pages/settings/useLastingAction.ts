import type { AsyncAction } from '../../shared/hooks/useAsyncAction'
import { useShown } from '../../shared/hooks/useShown'
import { pushNoticeToast } from '../../shared/kit/toast'

/**
 * Runs work that may stop the backend, and so outlive its screen: the screen is made anew when the backend returns. A
 * failure that the old screen can no longer show is told beside the new one.
 */
export function useLastingAction(action: AsyncAction) {
  const shown = useShown()
  return async (work: () => Promise<unknown>, doneText?: string): Promise<boolean> => {
    const outcome = await action.runResult(work, doneText)
    if (!outcome.ok && !shown.current) pushNoticeToast(outcome.notice)
    return outcome.ok
  }
}
