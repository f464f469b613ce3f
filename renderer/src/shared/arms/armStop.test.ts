import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ApiError } from '../api'
import { abandonStops, insistOnStop } from './armStop'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  abandonStops()
  vi.useRealTimers()
})

const lost = new ApiError('/stop', 'no answer', null, null)
const refused = new ApiError('/stop', 'refused', 500, null)
const gone = new ApiError('/stop', 'gone', 404, null, { code: 5025 })
const moves = async () => false
const ends = async () => true
const nobodyTells = () => new Promise<boolean>(() => {})

test.each([
  { name: 'lost', failures: [lost, lost], isEnding: moves, sent: 3, outcome: 'stopped' },
  { name: 'lost while looks hang', failures: [lost], isEnding: nobodyTells, sent: 2, outcome: 'stopped' },
  { name: 'lost on the way back', failures: [lost], isEnding: ends, sent: 1, outcome: undefined },
  { name: 'refused', failures: [refused], isEnding: moves, sent: 2, outcome: 'stopped' },
  { name: 'lost until the work is gone', failures: [lost, gone], isEnding: moves, sent: 2, outcome: null },
  { name: 'lost for minutes', failures: Array(200).fill(lost), isEnding: moves, sent: 201, outcome: 'stopped' },
])('a stop that is $name is sent $sent times', async ({ failures, isEnding, sent, outcome }) => {
  const send = vi.fn(async () => 'stopped')
  for (const failure of failures) send.mockRejectedValueOnce(failure)
  const result = insistOnStop('run', send, isEnding)
  await vi.runAllTimersAsync()
  expect(await result).toBe(outcome)
  expect(send).toHaveBeenCalledTimes(sent)
})

test('a second press sends at once while the first hangs, but not on a double click, nor to work that ends', async () => {
  const isEnding = vi.fn(moves)
  const send = vi.fn(() => new Promise<string>(() => {}))
  const press = () => insistOnStop('run', send, isEnding)
  const first = press()
  press()
  await vi.advanceTimersByTimeAsync(700)
  expect(send).toHaveBeenCalledTimes(1)
  press()
  await vi.advanceTimersByTimeAsync(700)
  expect(send).toHaveBeenCalledTimes(2)
  isEnding.mockImplementation(ends)
  press()
  expect(await first).toBeUndefined()
  expect(send).toHaveBeenCalledTimes(2)
})
