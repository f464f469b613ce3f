/*
 * Follows one part through a good reading, a failed one, a change of account and a recovery,
 * comparing what the hook shows after each.
 */
import { expect, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { usePart } from './usePart'

test('what cannot be read again stays as it was told, and never stands for something else', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  // Read at each load, so flipping it decides how the next reading ends.
  let isThere = true
  const load = (account: string) => async () => {
    if (!isThere) throw new Error('out of reach')
    return [`job of ${account}`]
  }
  const { result, rerender, act } = await renderHook((account: string = 'a') =>
    usePart('jobs', load(account), (jobs) => (jobs ?? []) as string[], [account]),
  )
  const shown = () => {
    const { value, known, missing, loading } = result.current
    return { value, known, missing, loading }
  }
  await expect.poll(shown).toEqual({ value: ['job of a'], known: true, missing: false, loading: false })

  isThere = false
  await act(() => void result.current.reload())
  await expect.poll(shown).toEqual({ value: ['job of a'], known: true, missing: true, loading: false })

  // The new input changes the subject from ["a"] to ["b"], so the value kept for the first account
  // no longer applies and the result of reading `undefined` is shown.
  await rerender('b')
  await expect.poll(shown).toEqual({ value: [], known: false, missing: true, loading: false })

  isThere = true
  await act(() => void result.current.reload())
  await expect.poll(shown).toEqual({ value: ['job of b'], known: true, missing: false, loading: false })
})
