/*
 * Runs the helpers that decide what a failed write means against hand-made answers, with no
 * backend. The first table drives `saveOrFind` through a write that always rejects, so the record
 * read afterwards alone decides the outcome; the second gives `leavesDoubt` one error at a time.
 */
import { expect, test } from 'vitest'
import { ApiError } from './apiError'
import { leavesDoubt, saveOrFind } from './writeOrFind'

const lost = () => Promise.reject(new Error('lost'))
const changes = { name: 'Tray', description: '', limits: { cache: 5 } }

// Fields beyond the changes, such as `logs` and `id`, are ignored at each depth, and a missing
// `description` equals the empty one. With `null` read, the write's own error comes back.
test.each([
  { seen: { name: 'Tray', limits: { cache: 5, logs: 1 }, id: 7 }, saved: true },
  { seen: { name: 'Tray', description: 'old', limits: { cache: 5 } }, saved: false },
  { seen: { name: 'Tray', limits: { cache: 4 } }, saved: false },
  { seen: null, saved: false },
])('a save without an answer counts as done only if everything was saved: $saved', async ({ seen, saved }) => {
  const outcome = saveOrFind(changes, lost, async () => seen)
  await (saved ? expect(outcome).resolves.toBe(seen) : expect(outcome).rejects.toThrow('lost'))
})

// At status 400 the end of the name decides: `response_invalid` leaves doubt, `package_invalid`
// does not.
test.each([
  { status: null, errorName: '', doubt: true },
  { status: 502, errorName: '', doubt: true },
  { status: 400, errorName: 'system.unknown', doubt: true },
  { status: 400, errorName: 'system.cloud.request_timeout', doubt: true },
  { status: 400, errorName: 'account.billing.response_invalid', doubt: true },
  { status: 402, errorName: 'account.credits.insufficient', doubt: false },
  { status: 400, errorName: 'account.credits.package_invalid', doubt: false },
])('a write that ended with $status $errorName may have been done: $doubt', ({ status, errorName, doubt }) => {
  expect(leavesDoubt(new ApiError('/', '', status, null, { errorName }))).toBe(doubt)
})
