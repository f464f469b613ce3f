/*
 * Plays an arm that moves for 1200 ms, rests until 3000 ms and then goes on, all on a fake clock.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { followArm } from './arm-view'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('a camera never sees the arm jump back, neither when it comes to rest nor when it goes on', () => {
  const started = performance.now()
  const stopsAfter = 1200
  const goesOnAfter = 3000
  const see = followArm(() => {
    const time = performance.now() - started
    const moves = time < stopsAfter || time >= goesOnAfter
    return { moves, movedMs: Math.min(time, stopsAfter) + Math.max(0, time - goesOnAfter) }
  })
  let last = 0
  for (let picture = 0; picture < 150; picture++) {
    vi.advanceTimersByTime(33)
    const { movedMs } = see()!
    expect(movedMs).toBeGreaterThanOrEqual(last)
    last = movedMs
  }
  // The 150 pictures end at 4950 ms, with 1200 + 1950 = 3150 ms moved; a view stuck at the rest
  // would fail here.
  expect(last).toBeGreaterThan(2500)
})
