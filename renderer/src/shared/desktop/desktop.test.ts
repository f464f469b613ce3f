/*
 * Pins how loose shell data becomes a full status, and what the page then does with it. `read`
 * normalizes the payload; the mask and load decisions take its result together with the app mode.
 * The test of the question and the subscription replaces `window`, which is restored after each
 * test.
 */
import { afterEach, describe, expect, test, vi } from 'vitest'
import {
  normalizeBackendStartupStatus as read,
  readBackendStartupStatus,
  shouldLoadBackendResources,
  shouldShowBackendStartupMask,
  subscribeBackendStartupStatus,
} from './desktop'

afterEach(() => vi.unstubAllGlobals())

describe('the status of the shell', () => {
  test.each([
    { raw: 150, progress: 100 },
    { raw: -3, progress: 0 },
    { raw: '42.5', progress: 42.5 },
    { raw: ' ', progress: null },
    { raw: 'half', progress: null },
    { raw: null, progress: null },
  ])('a progress of $raw reads as $progress', ({ raw, progress }) => {
    expect(read({ progress: raw }).progress).toBe(progress)
  })

  // Both numbers count or neither does. Fractions are cut, so 2.9 of '17' reads as 2 of 17, while
  // 5 of 3 and item 0 drop the pair.
  test.each([
    { raw: [3, 17], pair: [3, 17] },
    { raw: [2.9, '17'], pair: [2, 17] },
    { raw: [5, 3], pair: [null, null] },
    { raw: [0, 3], pair: [null, null] },
    { raw: [3, undefined], pair: [null, null] },
  ])('items $raw read as $pair', ({ raw: [currentItem, totalItems], pair }) => {
    const status = read({ currentItem, totalItems })
    expect([status.currentItem, status.totalItems]).toEqual(pair)
  })

  test('long names are cut, and only the last five activities count', () => {
    // Seven entries go in: the last five are c, d, e, the text and g, and only then is the text
    // dropped, leaving four.
    const status = read({
      component: ` ${'x'.repeat(70)}`,
      activities: [...'abcde'.split('').map((phase) => ({ phase })), 'no record', { phase: 'g', progress: 120 }],
    })
    expect(status.component).toHaveLength(64)
    expect(status.activities.map(({ phase }) => phase)).toEqual(['c', 'd', 'e', 'g'])
    expect(status.activities.at(-1)?.progress).toBe(100)
  })

  // Without an `actions` record, restart needs a managed backend that is neither starting nor
  // ready, and the log needs a path. A given record decides alone, and only `true` grants: 'yes'
  // does not.
  test.each([
    { raw: { managed: true, logPath: '/log' }, actions: { restartBackend: true, openLog: true } },
    { raw: { managed: true, starting: true }, actions: { restartBackend: false, openLog: false } },
    { raw: { managed: true, actions: { restartBackend: 'yes' } }, actions: { restartBackend: false, openLog: false } },
  ])('what may be done about $raw', ({ raw, actions }) => {
    expect(read(raw).actions).toEqual(actions)
  })

  test.each([undefined, null, [], 7, 'ready'])('%j is no status, and never a ready one', (payload) => {
    expect(read(payload)).toMatchObject({ ready: false, managed: false, error: 'backend status unavailable' })
  })

  test('a question that fails is a failed status; without a shell there is none', async () => {
    vi.stubGlobal('window', { webui: { getBackendStartupStatus: () => Promise.reject(new Error('pipe closed')) } })
    expect(await readBackendStartupStatus()).toMatchObject({ ready: false, error: 'pipe closed' })
    vi.stubGlobal('window', {})
    expect(await readBackendStartupStatus()).toBeNull()
    // Without a shell the caller still gets a function to call for unsubscribing.
    expect(subscribeBackendStartupStatus(() => {})()).toBeUndefined()
  })
})

// An error lifts the mask even while `starting` is still true; loading waits for `ready` in the
// desktop alone.
test.each([
  { name: 'no word yet', raw: null, mask: false, load: false },
  { name: 'starting', raw: { managed: true, starting: true }, mask: true, load: false },
  { name: 'somebody else’s backend', raw: { starting: true }, mask: false, load: false },
  { name: 'failed', raw: { managed: true, starting: true, error: 'exited' }, mask: false, load: false },
  { name: 'ready', raw: { managed: true, ready: true }, mask: false, load: true },
])('in the desktop, $name: mask $mask, load $load', ({ raw, mask, load }) => {
  const status = raw && read(raw)
  expect(shouldShowBackendStartupMask(status, 'desktop')).toBe(mask)
  expect(shouldLoadBackendResources(status, 'desktop')).toBe(load)
  expect(shouldShowBackendStartupMask(status, undefined)).toBe(false)
  expect(shouldLoadBackendResources(status, undefined)).toBe(true)
})
