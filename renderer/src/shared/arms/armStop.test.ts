/*
 * Drives stops and starts of the arms on fake timers, so that retries and limits of many seconds
 * pass at once. The first tests hand in their own `send` and `isEnding` or `look`; the last group
 * answers a start by hand after `stopStart`, while a spied replay query says what is at work. Open
 * stops live in the module, so they are cleared after each test.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { ApiError, api } from '../api'
import { abandonStops, insistOnStop, needsAnotherStop, startArms, stopStart, untilAtRest } from './armStop'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  // A stop left open under 'run' would take the next test's call for a press and hand out the old
  // promise.
  abandonStops()
  vi.useRealTimers()
})

const lost = new ApiError('/stop', 'no answer', null, null)
const refused = new ApiError('/stop', 'refused', 500, null)
const gone = new ApiError('/stop', 'gone', 404, null, { code: 5025 })
const moves = async () => false
const ends = async () => true
const nobodyTells = () => new Promise<boolean>(() => {})

// Two lost stops and the one that is answered make 3, and 200 make 201, as nothing caps the
// attempts. With `gone` the second send settles it with null; with `ends` the look settles it
// before a second send.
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
  // 700 ms after the first send is past the 600 ms of a double click, so this press counts.
  press()
  await vi.advanceTimersByTimeAsync(700)
  expect(send).toHaveBeenCalledTimes(2)
  isEnding.mockImplementation(ends)
  press()
  expect(await first).toBeUndefined()
  expect(send).toHaveBeenCalledTimes(2)
})

test.each([
  { meanwhile: 'no stop', isNeeded: true },
  { meanwhile: 'a stop', isNeeded: false },
])('after a wait in vain that saw $meanwhile, another one is needed: $isNeeded', async ({ isNeeded }) => {
  const rest = untilAtRest(
    () => false,
    () => 'run',
  )
  // Still short of the 20 s limit, which the 3 s below pass. A stop sent in between is later than
  // the start of the wait, so the work does not count as stuck.
  await vi.advanceTimersByTimeAsync(18_000)
  expect(needsAnotherStop('run')).toBe(false)
  if (!isNeeded) await insistOnStop('run', async () => 'stopped', moves)
  await vi.advanceTimersByTimeAsync(3000)
  expect(await rest).toBe(false)
  expect(needsAnotherStop('run')).toBe(isNeeded)
})

describe('a start that is stopped before its answer', () => {
  const replay = (id: string, status: string) => ({ replay_id: id, status })
  const seen = vi.spyOn(api, 'getActiveDatasetReplay')
  const stopActive = vi.spyOn(api, 'stopDatasetReplay')
  const stop = vi.fn(async () => {})
  let answer = (_replay: unknown) => {}
  beforeEach(async () => {
    vi.clearAllMocks()
    seen.mockResolvedValue(null)
    stopActive.mockResolvedValue({})
    const send = () =>
      new Promise((resolve) => {
        answer = resolve
      })
    void startArms({ screen: 'data', send, stop })
    // Lets `startArms` get past its `await` and call `send`; a stop before that would end it with
    // nothing sent.
    await vi.advanceTimersByTimeAsync(0)
    stopStart()
  })

  test.each([
    ['is stopped although no list names it yet', null, 1],
    ['is stopped when it moves', replay('a', 'running'), 1],
    ['gets no second stop on its way home', replay('a', 'stopping'), 0],
    ['gets no second stop when the arm holds itself', replay('a', 'damped_hold'), 0],
  ])('%s', async (_, work, stops) => {
    // The loop looks again only at 200 ms, so here the answer comes first and alone decides about
    // a stop.
    await vi.advanceTimersByTimeAsync(100)
    seen.mockResolvedValue(work)
    answer({})
    await vi.advanceTimersByTimeAsync(50)
    expect(stop).toHaveBeenCalledTimes(stops)
    expect(stopActive).not.toHaveBeenCalled()
  })

  test('is stopped once more when the browser has sent it again', async () => {
    seen.mockResolvedValue(replay('a', 'running'))
    await vi.advanceTimersByTimeAsync(300)
    expect(stopActive).toHaveBeenCalledTimes(1)
    // 'a' has had its stop; another id is a second replay, which needs its own.
    seen.mockResolvedValue(replay('b', 'running'))
    answer({})
    await vi.advanceTimersByTimeAsync(0)
    expect(stop).toHaveBeenCalledTimes(1)
  })
})
