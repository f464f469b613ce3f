/*
 * Runs the poll hook in a browser at 10 ms intervals and checks which answers reach the screen,
 * when failures end it, and what a change of subject clears. The first test holds the promises
 * open and settles them out of order; the others switch a mock reader midway.
 */
import { StrictMode } from 'react'
import { expect, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { usePoll } from './usePoll'

/** Questions that the test answers in any order. */
function openQuestions() {
  const questions: { answer: (value: string) => void; fail: () => void }[] = []
  const read = () =>
    new Promise<string>((resolve, reject) => questions.push({ answer: resolve, fail: () => reject(new Error()) }))
  // Asks for at least `count`, because the interval goes on asking while earlier questions are
  // still open.
  const asked = (count: number) => vi.waitFor(() => expect(questions.length).toBeGreaterThanOrEqual(count))
  return { questions, read, asked }
}

test('an older answer never takes the place of a newer one, nor of what was asked anew', async () => {
  const { questions, read, asked } = openQuestions()
  const { result, act } = await renderHook(() => usePoll(read, { intervalMs: 10 }), { wrapper: StrictMode })
  // StrictMode asks twice at first; the first question no longer counts.
  await asked(5)
  questions[0]!.answer('of a screen that is gone')
  // Question 0 belongs to the effect run that StrictMode took down, so questions 2 and 3 are turns
  // 2 and 3 of the run that counts. Once turn 3 is heard, turn 2 is dropped.
  questions[3]!.answer('newer')
  await vi.waitFor(() => expect(result.current.answer).toBe('newer'))
  await act(() => questions[2]!.answer('older'))
  expect(result.current.answer).toBe('newer')

  // Its turn is higher than the one last heard, so it would still count if `restart` had not ended
  // its round.
  const late = questions.at(-1)!
  await act(() => result.current.restart({ forget: true }))
  await act(() => late.answer('before the restart'))
  expect(result.current.answer).toBeNull()
})

test('it ends after failures in a row, keeps the last answer, and goes on when asked', async () => {
  let works = true
  const read = vi.fn(async () => {
    if (!works) throw new Error('nobody there')
    // Answers with the number of calls so far, so a larger answer proves that a later read came
    // through.
    return read.mock.calls.length
  })
  const { result, act } = await renderHook(() => usePoll(read, { intervalMs: 10, failureLimit: 3 }))
  await vi.waitFor(() => expect(result.current.answer).toBeGreaterThan(1))
  works = false
  await vi.waitFor(() => expect(result.current.stopped).toBe(true))
  expect(result.current.answer).not.toBeNull()
  works = true
  await act(() => result.current.restart())
  const last = result.current.answer!
  await vi.waitFor(() => expect(result.current.answer).toBeGreaterThan(last))
})

test('another subject begins without an answer, and none asks nothing', async () => {
  const read = vi.fn(async () => 'Maya')
  const { result, rerender } = await renderHook(
    (props?: { subject: string | null }) => usePoll(read, { intervalMs: 10, subject: props?.subject ?? null }),
    { initialProps: { subject: 'first' as string | null } },
  )
  await vi.waitFor(() => expect(result.current.answer).toBe('Maya'))
  // No read settles from here on, so the second subject cannot get an answer before the check.
  read.mockImplementation(() => new Promise(() => {}))
  await rerender({ subject: 'second' })
  expect(result.current.answer).toBeNull()
  await rerender({ subject: null })
  const calls = read.mock.calls.length
  // Three intervals long: a poll that still ran would have asked again.
  await new Promise((resolve) => setTimeout(resolve, 30))
  expect(read).toHaveBeenCalledTimes(calls)
})
