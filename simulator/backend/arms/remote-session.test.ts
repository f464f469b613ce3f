/*
 * Drives an arm from afar through the HTTP interface of a backend and checks what other callers
 * see meanwhile. The first test follows one session from its opening report to its end by the
 * operator; the second ends sessions by losing something they need. The clock moves only through
 * pass, so the waits are exact.
 */
import { expect, test } from 'vitest'
import { startBackend } from '../backend-under-test.fixture'

const REPORT = {
  session_id: 'room-1',
  device_id: 'edge-1',
  operator_name: 'Maya',
  control_mode: 'leader',
  driving: true,
}

/**
 * Opening the project comes first, since a session takes its setup from it. Reports repeat the
 * same session_id, so later ones reach the session that the first one opened.
 */
async function driveFromAfar() {
  const backend = await startBackend()
  await backend.result('POST /api/projects/project_sorting/open', {})
  const report = (more = {}) => backend.result('PUT /api/remote-teleop/session', { ...REPORT, ...more })
  const latest = async () => (await backend.result('GET /api/remote-teleop/sessions')).sessions[0]
  await report()
  return { ...backend, report, latest }
}

test('whoever drives from afar has the arm to himself, and moves it', async () => {
  const backend = await driveFromAfar()
  expect(await backend.result('GET /api/remote-teleop/current-control')).toMatchObject({ operatorName: 'Maya' })
  const before = await backend.result('GET /api/control/arm/status')
  expect(before).toMatchObject({ connected: true, mode: 'following' })
  // The joints follow from the time driven, so without this step the second status would equal the
  // first.
  await backend.pass(2000)
  expect((await backend.result('GET /api/control/arm/status')).joints).not.toEqual(before.joints)
  expect((await backend.ask('POST /api/actions/action_wave/playback/start', { mode: 'once' })).status).toBe(409)

  await backend.result('POST /api/control/video/rtp/stop-active', {})
  expect(await backend.result('GET /api/control/video/rtp/sessions')).toEqual({ sessions: [] })
  await backend.report({ end_reason: 'user' })
  expect(await backend.latest()).toMatchObject({
    edge_session_id: 'room-1',
    end_reason: 'user',
    control_mode: 'leader',
  })
  expect(await backend.result('GET /api/control/arm/status')).toMatchObject({ connected: false, mode: 'idle' })
  expect(await backend.result('GET /api/remote-teleop/current-control')).toEqual({})
  // The same start that was refused with 409 above must now succeed, as result throws otherwise:
  // the ended session has let go of the arm.
  await backend.result('POST /api/actions/action_wave/playback/start', { mode: 'once' })
})

test.each([
  { what: 'the arm', lose: { ports: [] }, reason: 'arm_lost' },
  { what: 'a camera', lose: 'cameras', reason: 'camera_lost' },
  { what: 'the agent', lose: null, reason: 'signaling_unreachable' },
])('a session ends with $what', async ({ lose, reason }) => {
  const backend = await driveFromAfar()
  // 6000 ms without a report exceeds the 5000 ms of silence that a session survives.
  if (lose === null) await backend.pass(6000)
  else if (lose !== 'cameras') await backend.ask('PATCH /simulator/world', lose)
  else {
    const { cameras } = await backend.result('GET /simulator/world')
    const unplugged = cameras.map((camera: object) => ({ ...camera, connected: false }))
    await backend.ask('PATCH /simulator/world', { cameras: unplugged })
  }
  expect(await backend.report()).toEqual({ open: false, end_reason: reason })
  const { ended_at, events } = await backend.latest()
  expect(ended_at).not.toBeNull()
  // Silence is no loss of hardware, so it leaves no event of its own between connected and
  // disconnected.
  const losses = reason === 'signaling_unreachable' ? [] : [reason]
  expect(events.map(({ event }: { event: string }) => event)).toEqual(['connected', ...losses, 'disconnected'])
})
