/*
 * Takes `useAsyncAction` through a failed action, a slow one that succeeds and an error set by
 * hand, and checks the shown state after each.
 */
import { StrictMode } from 'react'
import { expect, test } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { useAsyncAction } from './useAsyncAction'

test('tells how an action went, and forgets the last one when the next begins', async () => {
  const { result, act } = await renderHook(() => useAsyncAction(), { wrapper: StrictMode })
  // These functions stay valid across renders, but the state does not: it has to be read from
  // `result.current` each time.
  const { run, runResult, setError } = result.current
  let finish = () => {}
  // Stays pending until `finish` is called, so the busy state can be observed in between.
  const saving = () =>
    new Promise<void>((resolve) => {
      finish = resolve
    })

  await act(async () => expect(await run(() => Promise.reject(new Error('The arm is busy.')))).toBe(false))
  expect(result.current).toMatchObject({ busy: false, error: 'The arm is busy.', message: '' })
  expect(result.current.errorNotice).toMatchObject({ message: 'The arm is busy.' })

  let saved: Promise<unknown> | undefined
  // The promise is kept, not awaited: it cannot settle before `finish` is called in the next step.
  await act(() => {
    saved = runResult(saving, 'Saved')
  })
  expect(result.current).toMatchObject({ busy: true, error: '', errorNotice: null, message: '' })
  await act(async () => {
    finish()
    expect(await saved).toEqual({ ok: true })
  })
  expect(result.current).toMatchObject({ busy: false, message: 'Saved' })

  await act(() => setError('Choose a camera.'))
  expect(result.current.errorNotice).toEqual({
    code: null,
    message: 'Choose a camera.',
    debugMessage: '',
    errorName: '',
  })
  await act(() => setError(''))
  expect(result.current).toMatchObject({ error: '', errorNotice: null })
})
