import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ApiError } from '../api'
import { insistOnStop } from './armStop'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

const lost = new ApiError('/stop', 'no answer', null, null)
const refused = new ApiError('/stop', 'refused', 500, null)
const moves = async () => false
const ends = async () => true
const nobodyTells = () => new Promise<boolean>(() => {})

test.each([
  { name: 'lost', failures: [lost, lost], isEnding: moves, sent: 3, outcome: 'stopped' },
  { name: 'lost while looks hang', failures: [lost], isEnding: nobodyTells, sent: 2, outcome: 'stopped' },
  { name: 'answered too late', failures: [lost], isEnding: ends, sent: 1, outcome: undefined },
  { name: 'refused', failures: [refused], isEnding: moves, sent: 1, outcome: refused },
  { name: 'lost again and again', failures: Array(9).fill(lost), isEnding: moves, sent: 4, outcome: lost },
])('a stop that is $name is sent $sent times', async ({ failures, isEnding, sent, outcome }) => {
  const send = vi.fn(async () => 'stopped')
  for (const failure of failures) send.mockRejectedValueOnce(failure)
  const result = insistOnStop(send, isEnding).catch((error) => error)
  await vi.runAllTimersAsync()
  expect(await result).toBe(outcome)
  expect(send).toHaveBeenCalledTimes(sent)
})
