/*
 * Drives the repeated observation on faked time, with answers that stay out until a test gives
 * them. StrictMode starts the effect twice, so the exact counts also show that the first cycle's
 * timer was cleared.
 */
import { StrictMode } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { useSilentObservation } from './useSilentObservation'

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
})
afterEach(() => {
  vi.useRealTimers()
})

/** A poll every second, whose answers the test gives. */
async function startPolling() {
  const answers: (() => void)[] = []
  // Made once, outside the rendering: a new function at each `rerender` would begin a new
  // interval.
  const observe = () =>
    new Promise<void>((resolve) => {
      answers.push(resolve)
    })
  const { rerender, unmount } = await renderHook(
    ({ enabled }: { enabled: boolean } = { enabled: true }) => useSilentObservation(enabled, 1000, observe),
    {
      wrapper: StrictMode,
    },
  )
  // The async form lets promises settle between timers; the next timer is set only after `observe`
  // has settled.
  return { answers, unmount, enable: (enabled: boolean) => rerender({ enabled }), pass: vi.advanceTimersByTimeAsync }
}

test('begins after one interval and leaves one between an answer and the next poll', async () => {
  const { answers, pass } = await startPolling()
  await pass(999)
  expect(answers).toHaveLength(0)
  await pass(1)
  expect(answers).toHaveLength(1)
  // Ten intervals bring no second poll while the first is unanswered.
  await pass(10_000)
  expect(answers).toHaveLength(1)
  answers[0]!()
  await pass(999)
  expect(answers).toHaveLength(1)
  await pass(1)
  expect(answers).toHaveLength(2)
})

test('a poll that is switched off and on waits for the answer that is still out', async () => {
  const { answers, pass, enable } = await startPolling()
  await pass(1000)
  await enable(false)
  await enable(true)
  // The new cycle ticks five times, finds the old observation still out and only sets its timer
  // again.
  await pass(5000)
  expect(answers).toHaveLength(1)
  answers[0]!()
  await pass(1000)
  expect(answers).toHaveLength(2)
})

test.each(['switched off', 'closed'])('asks nothing more once it is %s', async (how) => {
  const { answers, pass, enable, unmount } = await startPolling()
  await pass(1000)
  await (how === 'closed' ? unmount() : enable(false))
  // Answered after the end, so the old tick runs to its finish and must not set another timer.
  answers[0]!()
  await pass(10_000)
  expect(answers).toHaveLength(1)
  expect(vi.getTimerCount()).toBe(0)
})
