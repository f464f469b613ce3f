/*
 * Checks which of several overlapping reads may reach the screen, who is told the outcome, and
 * when the hook reads again by itself. `openProject` leaves each read open in `reads`, in the
 * order of sending; a test settles them by index and compares what `shown` gives. Retries come
 * after 3 seconds of real time, hence the long timeouts.
 */
import { StrictMode, useEffect, useState } from 'react'
import { expect, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { ApiError, api } from '../api'
import { setLanguage } from '../i18n'
import { type ResourceReloadResult, useResource } from './useResource'

/** A screen that shows a project, on a backend whose answers the test gives one by one. */
async function openProject() {
  const reads: { answer: (text?: string) => void; fail: (message: string) => void }[] = []
  const read = (project: string) =>
    new Promise<string>((resolve, reject) => {
      reads.push({
        answer: (text = '') => resolve(project + text),
        fail: (message) => reject(new Error(message)),
      })
    })
  // Logs every rendering, so that a wrong pair of project and data is found even if it stood for
  // one rendering only.
  const renderings: { project: string; status: string; data: string | null }[] = []
  const { result, act, unmount } = await renderHook(
    () => {
      // The input is state of the component, so a test can change it and ask for a reload in one
      // update.
      const [project, choose] = useState('a')
      const resource = useResource(() => read(project), [project])
      renderings.push({ project, status: resource.status, data: resource.data })
      return { ...resource, choose }
    },
    { wrapper: StrictMode },
  )
  // Taken once, from an early rendering: this relies on both functions keeping their identity.
  const { reload, choose } = result.current
  return {
    reads,
    renderings,
    reload,
    choose,
    act,
    unmount,
    /** Status, data and error, as the screen has them now. */
    shown: () => {
      const { status, data, error } = result.current
      // Drops null data and an empty error: a first load reads "loading", a failed reload may read
      // "error a busy".
      return [status, data, error].filter(Boolean).join(' ')
    },
  }
}

test('never shows one record as another', async () => {
  const { reads, renderings, reload, choose, act, shown } = await openProject()
  // One read although StrictMode runs the effect twice: the second run finds the same inputs and
  // version under way.
  expect([reads.length, shown()]).toEqual([1, 'loading'])
  reads[0]!.answer()
  await expect.poll(shown).toBe('ready a')

  // A reload that asks for silence in the same update must not keep the old record up.
  let outcome: Promise<ResourceReloadResult<string>> | undefined
  // Both changes land in one rendering, so a single read serves them. It carries the silent
  // request, but the last settled inputs are still those of "a", so the silence is not granted and
  // the status turns to loading.
  await act(() => {
    choose('b')
    outcome = reload({ silent: true })
  })
  expect(shown()).toBe('loading a')
  reads[1]!.fail('out of reach')
  await expect.poll(shown).toBe('error a out of reach')
  expect(await outcome).toEqual({ ok: false, error: new Error('out of reach') })

  await act(() => choose('c'))
  // Takes over from the read for "c", which stays open as `reads[2]` and no longer counts as the
  // running one.
  await act(() => choose('d'))
  reads[3]!.answer()
  await expect.poll(shown).toBe('ready d')
  reads[2]!.answer()
  // A whole further reading gives the late answer for "c" time to show up in `renderings`, if it
  // could.
  const again = reload({ silent: true })
  await expect.poll(() => reads.length).toBe(5)
  reads[4]!.answer(' again')
  await again
  await expect.poll(shown).toBe('ready d again')

  // Looks at "ready" only, since old data may stand beside "loading" or "error". Each answer
  // begins with the letter of its project.
  const wrong = renderings.filter(({ project, status, data }) => status === 'ready' && !data?.startsWith(project))
  expect(wrong).toEqual([])
})

test('reloads asked for during a load become one, silent only if all are', async () => {
  const { reads, reload, shown } = await openProject()
  // All three come while the first read is out, so they share one queued request, and it stays
  // silent.
  const first = [reload({ silent: true }), reload({ silent: true }), reload({ silent: true })]
  reads[0]!.answer()
  await expect.poll(() => reads.length).toBe(2)
  expect(shown()).toBe('ready a')
  // One loud reload makes the shared request loud, and the screen says loading at once, while
  // `reads[1]` is still out.
  const second = [reload({ silent: true }), reload()]
  reads[1]!.fail('busy')
  expect(await Promise.all(first)).toEqual(Array(3).fill({ ok: false, error: new Error('busy') }))
  await expect.poll(shown).toBe('loading a')
  reads[2]!.answer(' 3')
  expect(await Promise.all(second)).toEqual(Array(2).fill({ ok: true, data: 'a 3' }))
  await expect.poll(shown).toBe('ready a 3')

  const third = reload({ silent: true })
  await expect.poll(() => reads.length).toBe(4)
  // A silent failure leaves status and data alone and only adds the error.
  reads[3]!.fail('busy')
  await third
  await expect.poll(shown).toBe('ready a 3 busy')
  // What is old on the screen does not stay.
  await expect.poll(() => reads.length, { timeout: 5000 }).toBe(5)
  reads[4]!.answer(' 4')
  await expect.poll(shown).toBe('ready a 4')
})

// The first reading is the one that opens the screen, so 2 means that the failed write led to
// another and 1 that it did not.
test.each([
  { outcome: 'lost', reply: () => Promise.reject(new TypeError('Failed to fetch')), reads: 2 },
  { outcome: 'already done', reply: async () => failed(409, 'project.name.duplicate'), reads: 2 },
  { outcome: 'refused', reply: async () => failed(422, 'project.name.invalid'), reads: 1 },
])('a screen looks again after a write that was $outcome: $reads readings', async ({ reply, reads: expected }) => {
  const { reads, shown } = await openProject()
  reads[0]!.answer()
  await expect.poll(shown).toBe('ready a')
  const send = vi.spyOn(window, 'fetch').mockImplementation(reply)
  await api.createProject({ name: 'a' }).catch(() => {})
  send.mockRestore()
  // A reading that must not come cannot be polled for, so the count is taken after a fixed wait.
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(reads).toHaveLength(expected)
  // The second reading, where there is one, is silent and still unanswered.
  expect(shown()).toBe('ready a')
})

/**
 * May stand below the table that uses it, because the replies call it only once the tests run.
 */
const failed = (status: number, name: string) =>
  Response.json({ code: 1, msg: 'refused', result: null, detail: { name } }, { status })

test('a silent reload is visible as long as there is nothing to show', async () => {
  const { reads, reload, shown } = await openProject()
  reads[0]!.fail('busy')
  await expect.poll(shown).toBe('error busy')
  // The first read failed, so there is no data yet, and a reload that somebody asked for is then
  // shown in spite of its silence.
  void reload({ silent: true })
  await expect.poll(shown).toBe('loading')
})

test('a screen that could not be read comes by itself, and says until then why it is not there', async () => {
  const { reads, reload, shown } = await openProject()
  reads[0]!.fail('busy')
  await expect.poll(shown).toBe('error busy')
  await expect.poll(() => reads.length, { timeout: 5000 }).toBe(2)
  // Unlike a silent reload that was asked for, the hook's own retry stays hidden even without
  // data, so the reason remains readable while `reads[1]` is out.
  expect(shown()).toBe('error busy')
  // Waits in the queue behind the retry, yet turns the screen to loading at once.
  void reload()
  await expect.poll(shown).toBe('loading')
  // With a request in the queue, the next read follows this failure directly and not after 3
  // seconds, so the poll below needs no longer timeout.
  reads[1]!.fail('still busy')
  await expect.poll(() => reads.length).toBe(3)
  reads[2]!.fail('very busy')
  await expect.poll(shown).toBe('error very busy')
  await expect.poll(() => reads.length, { timeout: 5000 }).toBe(4)
  reads[3]!.answer()
  await expect.poll(shown).toBe('ready a')
})

test.each([
  { status: 400, reads: 2 },
  { status: 401, reads: 1 },
])('a read that failed with $status is sent $reads times', async ({ status, reads }) => {
  const read = vi.fn(() => Promise.reject(new ApiError('/api/setup', '', status)))
  // Each rendering passes a fresh empty array; inputs are compared value by value, so that starts
  // no new load.
  await renderHook(() => useResource(read, []))
  // Long enough for one retry after 3 seconds, too short for a second one at about 6. A 401 is a
  // refusal and gets none.
  await new Promise((resolve) => setTimeout(resolve, 4000))
  expect(read).toHaveBeenCalledTimes(reads)
})

test('nobody waits for ever on a screen that was closed', async () => {
  const { reads, reload, unmount } = await openProject()
  // The first read is still unanswered, so this one waits in the queue until the unmounting
  // releases it.
  const queued = reload()
  await unmount()
  const abandoned = { ok: false, error: expect.objectContaining({ name: 'AbortError' }) }
  expect(await queued).toEqual(abandoned)
  expect(await reload()).toEqual(abandoned)
  reads[0]!.answer()
  expect(await reload()).toEqual(abandoned)
  // Only the effect starts a read, and it no longer runs, so neither reload after the closing
  // reached the loader.
  expect(reads).toHaveLength(1)
})

test('a reload asked for while React mounts the screen a second time is answered', async () => {
  const outcomes: unknown[] = []
  await renderHook(
    () => {
      const { reload } = useResource(async () => 'read', [])
      // StrictMode takes the effects down and runs them again at once. The hook checks only in a
      // later turn whether it is gone, so a reload asked for in between is kept and not aborted.
      useEffect(() => {
        reload().then((outcome) => outcomes.push(outcome))
      }, [reload])
    },
    { wrapper: StrictMode },
  )
  // Two outcomes, because the effect asks once in each of its two runs.
  await expect.poll(() => outcomes).toEqual(Array(2).fill({ ok: true, data: 'read' }))
})

test('a failure is told in the language that the screen has now', async () => {
  setLanguage('en')
  const { result, rerender } = await renderHook(() =>
    useResource(() => Promise.reject(new ApiError('/api/setup', '', 500, null, { code: 1012 })), []),
  )
  await expect.poll(() => result.current.error).toContain('timed out')
  setLanguage('fr')
  // The hook keeps the error itself and puts it into words at each rendering, so the new language
  // needs a rendering but no new read.
  await rerender()
  expect(result.current.error).toContain('expiré')
})
