import { ApiError } from '../../shared/api'

export const delay = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms))

/** The answer, or a failure when it does not come in time. The request itself goes on. */
export async function inTime<Answer>(answer: Promise<Answer>, limitMs: number): Promise<Answer> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const lateness = new Promise<never>((_, reject) => {
    const details = { code: 1012, errorName: 'system.request.timeout', domain: 'system', retryable: true }
    timer = setTimeout(
      () => reject(new ApiError('', 'The backend did not answer in time', null, null, details)),
      limitMs,
    )
  })
  try {
    return await Promise.race([answer, lateness])
  } finally {
    clearTimeout(timer)
  }
}
