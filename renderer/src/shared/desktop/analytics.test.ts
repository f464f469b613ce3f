/*
 * Checks the analytics calls against a stubbed `window`: which page an event carries, how page
 * names become hash paths, that bridge failures stay inside, and which error fields are reported.
 * The stub must stand before each call, because the module reads `window` at call time.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { analyticsErrorParams, setAnalyticsUser, trackAnalyticsEvent, trackAnalyticsPageView } from './analytics'

afterEach(() => {
  vi.unstubAllGlobals()
})

function stubPage(hash: string) {
  const track = vi.fn()
  vi.stubGlobal('window', { location: { hash }, webui: { trackAnalyticsEvent: track } })
  return track
}

test.each([
  ['#/device?step=2', {}, '#/device'],
  ['', {}, undefined],
  ['#/device', { page_path: '#/own' }, '#/own'],
  ['#/device', { page_path: null }, '#/device'],
])('an event on "%s" with %o carries the page %s, last', (hash, params, page) => {
  const track = stubPage(hash)
  trackAnalyticsEvent('robot_connect_start', { ...params, step: 1 })
  expect(track).toHaveBeenCalledWith('robot_connect_start', { step: 1, page_path: page })
  // `toHaveBeenCalledWith` ignores key order, so the order is checked apart: an own `page_path` is
  // pulled out and added again at the end.
  expect(Object.keys(track.mock.calls[0]![1])).toEqual(['step', 'page_path'])
})

test.each(['run', '/run', '#/run'])('a view of the page "%s"', (page) => {
  const track = stubPage('')
  trackAnalyticsPageView(page)
  expect(track).toHaveBeenCalledWith('page_view', { page: '#/run', page_path: '#/run' })
})

test('nothing is thrown without a bridge, or with a broken one', () => {
  vi.stubGlobal('window', { location: { hash: '' } })
  trackAnalyticsEvent('login_success')
  setAnalyticsUser(null)
  // This bridge exists but throws, so the call is recorded and the error swallowed.
  const broken = stubPage('').mockImplementation(() => {
    throw new Error('The window is closing')
  })
  trackAnalyticsEvent('login_success')
  expect(broken).toHaveBeenCalled()
})

// In the third case `error` wins over `detail`; its text holds no code, so the 7 stays unread.
test.each([
  [
    { code: 1039, errorName: 'system.backend.unavailable' },
    { error_code: 1039, error_name: 'system.backend.unavailable' },
  ],
  [{ detail: { code: '7', name: 'run.busy' } }, { error_code: '7', error_name: 'run.busy' }],
  [{ error: 'text', detail: { code: 7 } }, {}],
  ['text', {}],
])('the parameters of the failure %o', (error, params) => {
  expect(analyticsErrorParams(error)).toEqual(params)
})
