import { type Dispatch, type SetStateAction, useState } from 'react'
import { describeApiErrorNotice, type ErrorNoticeData } from '../api'

export type AsyncActionResult = { ok: true } | { ok: false; error: unknown; notice: ErrorNoticeData }

interface ActionState {
  busy: boolean
  error: string
  errorNotice: ErrorNoticeData | null
  message: string
}

export type AsyncAction = ActionState & ReturnType<typeof createActions>

const AT_REST: ActionState = { busy: false, error: '', errorNotice: null, message: '' }

/**
 * Runs an operator's actions and keeps what a screen shows of them. It does not exclude a second action: test `busy`
 * before starting one. The functions keep their identity.
 */
export function useAsyncAction(): AsyncAction {
  const [state, setState] = useState(AT_REST)
  const [actions] = useState(() => createActions(setState))
  return { ...state, ...actions }
}

function createActions(setState: Dispatch<SetStateAction<ActionState>>) {
  const change = (part: Partial<ActionState>) => setState((state) => ({ ...state, ...part }))

  /** Never rejects. */
  async function runResult(action: () => Promise<unknown>, successMessage = ''): Promise<AsyncActionResult> {
    setState({ ...AT_REST, busy: true })
    try {
      await action()
    } catch (error) {
      const notice = describeApiErrorNotice(error)
      change({ busy: false, error: notice.message, errorNotice: notice })
      return { ok: false, error, notice }
    }
    change(successMessage ? { busy: false, message: successMessage } : { busy: false })
    return { ok: true }
  }

  return {
    runResult,
    /** As `runResult`, for callers that only need to know whether it went well. */
    run: async (action: () => Promise<unknown>, successMessage?: string) =>
      (await runResult(action, successMessage)).ok,
    /** The empty text clears the error. */
    setError: (message: string) =>
      change({
        error: message,
        errorNotice: message ? { code: null, message, debugMessage: '', errorName: '' } : null,
      }),
    setMessage: (message: string) => change({ message }),
  }
}
