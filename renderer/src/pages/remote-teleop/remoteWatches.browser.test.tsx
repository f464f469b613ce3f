/*
 * Runs the two watching hooks in a browser against a fixture backend, and judges them by the
 * toasts they leave. The idle watch is tested by changing the backend's answers between scans, the
 * interruption notices by rerendering with new service states or session records. Timers are
 * faked, so waits go by through pass(), and each case cleans up the toasts and timers it used.
 * StrictMode wraps the hooks, so their effects must bear being set up twice.
 */
import { StrictMode } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { setLanguage } from '../../shared/i18n'
import { dismissToast, toastList } from '../../shared/kit/toast'
import { connectBackend } from '../backend.fixture'
import { useIdleHardwareWatch } from './useIdleHardwareWatch'
import { useInterruptedSessionNotices } from './useInterruptedSessionNotices'

const CAMERAS = 'GET /api/setup/cameras/stable-id-check'
const PORTS = 'GET /api/setup/serial-ports'
const told = () => toastList().map(({ message }) => message)

beforeEach(() => {
  setLanguage('en')
  // Only timeouts and intervals are faked; promises and Date stay real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] })
})

afterEach(() => {
  vi.useRealTimers()
  dismissToast()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

const here = { all_found: true, roles: [] }
const plugged = ['COM4', 'COM3']
// The ports match the setup below: COM4 is the follower, COM3 the leader. In the camera row both
// arms vanish too, and the camera notice wins.
test.each([
  { what: 'all is there', cameras: here, ports: plugged, notice: null },
  { what: 'the scans fail', cameras: null, ports: null, notice: null },
  { what: 'the follower was never there', before: ['COM3'], cameras: here, ports: ['COM3'], notice: null },
  { what: 'a camera is gone', cameras: { roles: [{ status: 'missing' }] }, ports: [], notice: /bound camera/ },
  { what: 'the follower is gone', cameras: here, ports: ['COM3'], notice: /^The arm was disconnected/ },
  { what: 'the leader is gone', cameras: here, ports: ['COM4'], notice: /^The leader arm was disconnected/ },
])('when $what, an idle service is closed with "$notice"', async ({ before = plugged, cameras, ports, notice }) => {
  const { answers } = connectBackend({ [CAMERAS]: here, [PORTS]: before })
  // The first closing fails and later ones succeed, which shows that the watch tries again and
  // stays quiet until it worked.
  const close = vi.fn().mockResolvedValueOnce(false).mockResolvedValue(true)
  const setup = { robot_type: 'so101_follower', robot_port: 'COM4', leader_port: 'COM3' }
  await renderHook(() => useIdleHardwareWatch({ active: true, setup, close }), { wrapper: StrictMode })
  // Lets the first scan finish, since only parts seen there can be lost later.
  await pass(1000)
  Object.assign(answers, { [CAMERAS]: cameras ?? undefined, [PORTS]: ports ?? undefined })
  // Ends 16 seconds in, after the scan at 15 seconds; the next wait takes in the one at 30.
  await pass(15_000)
  expect(close).toHaveBeenCalledTimes(notice ? 1 : 0)
  // Nothing is called closed that is not.
  expect(told()).toEqual([])
  await pass(15_000)
  expect(told()).toEqual(notice ? [expect.stringMatching(notice)] : [])
})

test.each([
  { what: 'by itself', closedHere: false, steps: [true, false], notices: 1 },
  { what: 'at the operator’s wish', closedHere: true, steps: [true, false], notices: 0 },
  { what: 'for a moment', closedHere: false, steps: [true, false, true], notices: 0 },
  { what: 'before anybody looked', closedHere: false, steps: [null, false], notices: 0 },
])('a service that goes off $what is told $notices times', async ({ closedHere, steps, notices }) => {
  const flag = { current: false }
  const { rerender } = await renderHook(
    (props?: { on: boolean | null }) => useInterruptedSessionNotices(null, props?.on ?? null, flag),
    { wrapper: StrictMode, initialProps: { on: null as boolean | null } },
  )
  for (const on of steps) {
    // Set before the rerender, because the hook reads the flag as soon as the service goes off.
    flag.current = closedHere && on === false
    await rerender({ on })
    await pass(1000)
  }
  // At most one second has gone by since the service went off, well within the grace of five.
  // Coming back on in that time cancels the notice.
  expect(told()).toEqual([])
  await pass(5000)
  expect(told()).toHaveLength(notices)
})

test.each([
  { closedHere: false, notices: 1 },
  { closedHere: true, notices: 0 },
])(
  'a session that broke off is told, unless the operator closed the service: $closedHere',
  async ({ closedHere, notices }) => {
    const records = (ended_at: string | null, end_reason: string) => ({
      sessions: [{ session_id: 's1', started_at: '2026-01-05T09:00:00Z', ended_at, end_reason }],
    })
    const flag = { current: closedHere }
    // The service is off from the start, so no grace timer runs and the notice can come only from
    // the records.
    const { rerender } = await renderHook(
      (props?: { records: unknown }) => useInterruptedSessionNotices(props?.records, false, flag),
      {
        wrapper: StrictMode,
        initialProps: { records: records(null, '') },
      },
    )
    await rerender({ records: records('2026-01-05T09:01:00Z', 'signaling_unreachable') })
    expect(told()).toHaveLength(notices)
  },
)

/** In steps, so that answers can arrive in between. */
async function pass(ms: number) {
  // Rounds up to whole steps of 500 ms, so callers pass multiples of it.
  for (let passed = 0; passed < ms; passed += 500) await vi.advanceTimersByTimeAsync(500)
}
