import type { AsyncAction } from './hooks/useAsyncAction'
import { useShown } from './hooks/useShown'
import { pushNoticeToast } from './kit/toast'

/**
 * The same action for work that may outlive its screen: it takes long, or the operator goes on meanwhile, or it stops
 * the backend and the screen is made anew. A failure that the old screen can no longer show is told beside the new one.
 */
export function useLastingAction(action: AsyncAction): AsyncAction {
  const shown = useShown()
  const runResult: AsyncAction['runResult'] = async (work, doneText) => {
    const outcome = await action.runResult(work, doneText)
    // The end of a cloud session is told by itself.
    if (!outcome.ok && !shown.current && outcome.notice.errorName !== 'cloud.auth.required') {
      pushNoticeToast(outcome.notice)
    }
    return outcome
  }
  return { ...action, runResult, run: async (work, doneText) => (await runResult(work, doneText)).ok }
}
