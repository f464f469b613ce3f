/*
 * Checks which refused stops count as a task that has already ended: those resolve to null, and
 * others reject with the very same error.
 */
import { expect, test } from 'vitest'
import { ApiError } from '../api'
import { settleTaskStop } from './activeTaskNavigation'

const refusal = (code: number, errorName: string) =>
  new ApiError('/api/runs/active/stop', 'refused', 409, null, { code, errorName })

// A listed code or a listed name is enough, but only on an `ApiError`: the last case has code 4401
// and still rejects.
test.each([
  { error: refusal(4401, ''), stopped: true },
  { error: refusal(9000, 'recording.not_found'), stopped: true },
  { error: refusal(4402, 'run.stop_failed'), stopped: false },
  { error: Object.assign(new Error('own fault'), { code: 4401 }), stopped: false },
])('a stop refused with $error.code "$error.errorName": stopped $stopped', async ({ error, stopped }) => {
  const stop = settleTaskStop(() => Promise.reject(error))
  if (stopped) expect(await stop).toBeNull()
  else await expect(stop).rejects.toBe(error)
})
