/*
 * Checks that the function from `useLeaveTo` changes the hash while its component is mounted and
 * leaves it alone afterwards.
 */
import { StrictMode } from 'react'
import { afterEach, expect, test } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { useLeaveTo } from './useLeaveTo'

// The hash belongs to the page and would otherwise outlast the test.
afterEach(() => {
  window.location.hash = ''
})

test('an answer opens the next screen only for an operator who still waits for it', async () => {
  window.location.hash = '#/project'
  const { result, unmount } = await renderHook(useLeaveTo, { wrapper: StrictMode })
  result.current('#/workspace')
  expect(window.location.hash).toBe('#/workspace')
  await unmount()
  window.location.hash = '#/device'
  result.current('#/workspace')
  expect(window.location.hash).toBe('#/device')
})
