import { type AsyncAction, useAsyncAction } from './hooks/useAsyncAction'
import { useActionToastFeedback } from './kit/toast'
import { useLastingAction } from './useLastingAction'

/**
 * An action whose end a toast tells, its failure also after the screen was left. What does not depend on each other has
 * one each, and so never waits for another.
 */
export function useToldAction(key: string): AsyncAction {
  const action = useAsyncAction()
  useActionToastFeedback(action.errorNotice, action.message, { key })
  return useLastingAction(action)
}
