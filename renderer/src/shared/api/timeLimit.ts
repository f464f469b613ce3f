import { ApiError } from './apiError'

/** Ends a request that has no answer in time. Whoever sees it move on gives it new time. */
export function createTimeLimit(path: string, limitMs: number) {
  const limit = new AbortController()
  let timer: ReturnType<typeof setTimeout>
  const restart = (ms = limitMs) => {
    clearTimeout(timer)
    timer = setTimeout(() => limit.abort(timeoutError(path)), ms)
  }
  restart()
  return { signal: limit.signal, restart, end: () => clearTimeout(timer) }
}

function timeoutError(path: string) {
  return new ApiError(path, 'The backend did not answer in time', null, null, {
    code: 1040,
    errorName: 'system.backend.request_timeout',
    domain: 'system',
    retryable: true,
  })
}
