/*
 * Computes the fingerprint twice in one page and compares what reaches the stubbed bridge.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { initializeAnalyticsFingerprint } from './analytics'

afterEach(() => vi.unstubAllGlobals())

test('the computer has the same fingerprint at every start, in the digits that the shell takes', async () => {
  const setAnalyticsFingerprint = vi.fn<(fingerprint: string) => void>()
  vi.stubGlobal('webui', { setAnalyticsFingerprint })
  for (const starts of [1, 2]) {
    // Returns before the fingerprint exists, so each round waits for its own call before the next
    // start.
    initializeAnalyticsFingerprint()
    await vi.waitFor(() => expect(setAnalyticsFingerprint).toHaveBeenCalledTimes(starts))
  }
  const [[first], [second]] = setAnalyticsFingerprint.mock.calls as [[string], [string]]
  expect(first).toMatch(/^\d{1,20}$/)
  expect(second).toBe(first)
})
