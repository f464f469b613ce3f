/*
 * Drives the device-setup endpoints of a real backend over HTTP: profile, ports, cameras,
 * calibration, servo checks, CAN channels, device access and follower motion. A test starts its
 * own backend, by scenario name where the default one does not fit, so no state passes between
 * tests. `result` serves where the payload of a reply matters, `ask` where its status, code or
 * headers do. Beside the API, /simulator/world gives the tests a way to snapshot the whole state
 * and to patch in conditions such as a pulled plug or a missing driver.
 */
import { expect, test } from 'vitest'
import { startBackend } from './backend-under-test.fixture'

/**
 * Derived from the fixture, so the helpers below follow when it returns something else.
 */
type Backend = Awaited<ReturnType<typeof startBackend>>

const soArms = { robot_type: 'so101_follower', robot_model: 'SO101', leader_type: 'so101_leader' }
/**
 * The two paths have to differ: the same one for both arms is refused below with 422.
 */
const ports = { robot_port: '/dev/ttyACM0', leader_port: '/dev/ttyACM1' }
/**
 * Sent as a request and expected back in the setup reply, so the field names serve both. A test
 * spreads it and overrides one field to get a body that is wrong in a single point.
 */
const cameras = {
  camera_setup_mode: 'front_side',
  camera_setup_skipped: false,
  camera_front_index: '/dev/video0',
  camera_front_stable_id: 'simulated-top',
  camera_wrist_index: '/dev/video2',
  camera_wrist_stable_id: 'simulated-side',
  camera_wrist_role: 'side',
  camera_front_width: 640,
  camera_front_height: 480,
  camera_front_fps: 15,
  camera_wrist_width: 640,
  camera_wrist_height: 480,
  camera_wrist_fps: 30,
}

/**
 * On "first-run" the setup has nothing to belong to until this has run: the profile is refused
 * with 409 before it.
 */
async function openNewProject({ result }: Backend, project_type: string) {
  const { project_id } = await result('POST /api/projects', { name: 'New', project_type })
  await result(`POST /api/projects/${project_id}/open`, {})
}

test('a new project is set up step by step, and a lost step opens again', async () => {
  const backend = await startBackend('first-run')
  const { ask, result } = backend
  // Sums up progress as one text: the ready steps in the order of the reply's keys, then "all"
  // once completed. With model and camera true, ports false and `completed` false it gives "model
  // camera". A reply without `readiness` gives an empty text.
  const done = async () => {
    const { readiness = {}, completed } = await result('GET /api/setup')
    return [...Object.keys(readiness).filter((step) => readiness[step]), ...(completed ? ['all'] : [])].join(' ')
  }
  expect((await ask('PUT /api/setup/profile', soArms)).status).toBe(409)
  await openNewProject(backend, 'ai_training')
  // Order matters: ports are refused until a profile says which arms they are for.
  expect((await ask('PUT /api/setup/ports', ports)).status).toBe(409)
  await result('PUT /api/setup/profile', soArms)
  expect(await done()).toBe('model')
  await result('PUT /api/setup/ports', ports)
  await result('PUT /api/setup/camera', cameras)
  expect(await done()).toBe('model ports camera')
  expect(await result('GET /api/setup')).toMatchObject({ ...soArms, ...ports, ...cameras })

  // The camera was set before this, yet it comes last in the next line, because the order is that
  // of the reply's keys and not of the work.
  await finishOnTheArms(backend)
  expect(await done()).toBe('model ports calibration teleop camera all')
  // Without the leader's port, the steps that rest on both arms fall with it: ports, calibration
  // and teleop. Model and camera stay ready.
  await result('PUT /api/setup/ports', { ...ports, leader_port: '' })
  expect(await done()).toBe('model camera')
  // Another robot type goes further than a lost port and empties the ports and camera choices made
  // for the former arms.
  await result('PUT /api/setup/profile', { ...soArms, robot_type: 'halvek_k330_rs_follower' })
  expect(await result('GET /api/setup')).toMatchObject({ robot_port: '', camera_front_index: null })
  await result('DELETE /api/setup')
  expect(await done()).toBe('')
})

/** What calibration and the trial of the arms would leave behind. */
async function finishOnTheArms({ result }: Backend) {
  // The patch carries the complete list of setups: the first with its new marks, the others as
  // they were read. It takes the first setup to be the one under test, which holds while a test
  // opens a single project.
  const { setups } = await result('GET /simulator/world')
  // Both paths count as calibrated, also in the remote test, where the leader's port is empty.
  const done = { calibrated_ports: Object.values(ports), motion_confirmed: true }
  await result('PATCH /simulator/world', { setups: [{ ...setups[0], ...done }, ...setups.slice(1)] })
}

test('a remote project needs its follower only, and the word that it is finished', async () => {
  const backend = await startBackend('first-run')
  const { ask, result } = backend
  await openNewProject(backend, 'remote_teleop')
  await result('PUT /api/setup/profile', soArms)
  await result('PUT /api/setup/ports', { ...ports, leader_port: '' })
  // Too early: camera and calibration are still to come, so the word that it is finished is
  // refused.
  expect((await ask('POST /api/setup/complete', { follower_only: true })).status).toBe(409)
  await result('PUT /api/setup/camera', cameras)
  await finishOnTheArms(backend)
  // An `ai_training` project completes by itself once its steps are ready; this kind stays open
  // until the caller says so.
  expect(await result('GET /api/setup')).toMatchObject({ completed: false })
  await result('POST /api/setup/complete', { follower_only: true })
  expect(await result('GET /api/setup')).toMatchObject({ completed: true })
})

// A row is a valid body with one thing wrong, so its code can be put down to that one thing. The
// code is the one in the JSON reply, not the HTTP status. 422 stands for values that cannot be
// right whatever is plugged in, while 2001 and 2101 answer well-formed paths of a port and a
// camera that cannot be used.
test.each([
  { change: 'PUT /api/setup/profile', body: { ...soArms, robot_type: 'toaster' }, code: 422 },
  { change: 'PUT /api/setup/ports', body: { ...ports, leader_port: '/dev/ttyUSB7' }, code: 2001 },
  { change: 'PUT /api/setup/ports', body: { ...ports, leader_port: ports.robot_port }, code: 422 },
  { change: 'PUT /api/setup/ports', body: { ...ports, robot_port: 'can0' }, code: 422 },
  { change: 'PUT /api/setup/ports', body: { robot_port: '' }, code: 422 },
  { change: 'PUT /api/setup/camera', body: { ...cameras, camera_front_index: '/dev/video9' }, code: 2101 },
  { change: 'PUT /api/setup/camera', body: { ...cameras, camera_front_fps: 0 }, code: 422 },
  { change: 'PUT /api/setup/run-settings', body: { fps: 15, speed: 3 }, code: 422 },
  { change: 'PUT /api/setup/rs-follower-motion', body: { gripper_mit_kp: 501 }, code: 422 },
  { change: 'PUT /api/setup/rs-follower-motion', body: { mit_kp: { gripper: 5 } }, code: 422 },
  { change: 'POST /api/setup/servo-check', body: { role: 'leader', servos: [null] }, code: 422 },
])('$change refuses $body with $code and changes nothing', async ({ change, body, code }) => {
  const { ask, result } = await startBackend()
  // The snapshot takes in the whole world and not just the setup, so a refusal that has already
  // written something elsewhere shows as well.
  const before = await result('GET /simulator/world')
  expect((await ask(change, body)).json.code).toBe(code)
  expect(await result('GET /simulator/world')).toEqual(before)
})

test('nothing about the arms changes while a task has them', async () => {
  const { ask, result } = await startBackend()
  // The run takes hold of the arms and is left going for the rest of the test.
  await result('POST /api/runs', { run_backend: 'local_inference', model_id: 'model_blocks_act' })
  const before = await result('GET /api/setup')
  // The requests go out one after another, as an array literal awaits its elements in order. If
  // one of them got through, the comparison with `before` would show it.
  const codes = [
    (await ask('PUT /api/setup/profile', soArms)).json.code,
    (await ask('PUT /api/setup/ports', { robot_port: '', leader_port: '' })).json.code,
    (await ask('DELETE /api/setup')).json.code,
    (await ask('POST /api/setup/servo-check', { role: 'follower', motor_id: 1 })).json.code,
  ]
  expect(codes).toEqual([4007, 4007, 4007, 4007])
  expect(await result('GET /api/setup')).toEqual(before)
  // The hold covers the arms alone: a setting that does not touch them can still be changed during
  // the run.
  expect(await result('PUT /api/setup/run-settings', { previews_enabled: false })).toMatchObject({
    previews_enabled: false,
  })
})

test('a servo check finds silent servos and a pulled plug, and its verdict ends with the binding', async () => {
  const { ask, result } = await startBackend()
  const ping = (motor_id: number) => ask('POST /api/setup/servo-check', { role: 'follower', motor_id })
  // Asks servos 1, 3 and 7, where 7 is one that this arm does not answer for. The `?.` lets a
  // refused ping, which brings no result, count as undefined instead of ending the test.
  const answers = async () => Promise.all([1, 3, 7].map(async (id) => (await ping(id)).json.result?.responded))
  const plug = (port: object) => result('PATCH /simulator/world', { ports: [{ path: '/dev/ttyACM0', ...port }] })
  expect(await answers()).toEqual([true, true, false])
  await plug({ connected: true, silent_servos: [3] })
  expect(await answers()).toEqual([true, false, false])
  // A pulled plug is an error with a code of its own, unlike a silent servo, which is a good reply
  // with `responded: false`.
  await plug({ connected: false })
  expect((await ping(1)).json.code).toBe(4004)

  // The second form of the request: a list of servos instead of one `motor_id` hands in a finished
  // verdict, which the setup then keeps.
  const servos = [{ id: 1, name: 'shoulder_pan', responded: true }]
  await result('POST /api/setup/servo-check', { role: 'follower', servos })
  expect(await result('GET /api/setup')).toMatchObject({ follower_servo_check: { servos } })
  // The verdict was about the arm at that port, so it goes when the follower's port is emptied.
  // The leader's port is left alone.
  await result('PUT /api/setup/ports', { ...ports, robot_port: '' })
  expect(await result('GET /api/setup')).toMatchObject({ follower_servo_check: null, leader_port: ports.leader_port })
})

test('the CAN channel of a K330 follower tells its servos, its adapter and its driver', async () => {
  const { ask, result } = await startBackend('k330-on-can')
  // The first interface, or undefined when the list is empty, which is how the test sees that the
  // adapter is gone.
  const channel = async () => (await result('GET /api/setup/can-interfaces?force=true')).interfaces[0]
  const ensure = () => ask('POST /api/setup/can-interfaces/ensure', { channel: 'can0' })
  expect(await channel()).toMatchObject({ channel: 'can0', verified: true, motor_count: 7 })
  expect((await ensure()).json.result).toMatchObject({ channel: 'can0', operstate: 'up', can_state: 'ERROR-ACTIVE' })
  expect(await result('GET /api/setup')).toMatchObject({ robot_port: 'can0', completed: true })

  // Two of the seven servos fall silent, so five are counted and the channel is partial, though
  // still responsive.
  await result('PATCH /simulator/world', { ports: [{ path: 'can0', connected: true, silent_servos: [1, 2] }] })
  expect(await channel()).toMatchObject({ responsive: true, status: 'partial', motor_count: 5 })
  await result('PATCH /simulator/world', { ports: [] })
  expect(await channel()).toBeUndefined()
  expect((await ensure()).json.code).toBe(2203)
  // The adapter is still unplugged here. That the code is now 2201 and no longer 2203 shows that a
  // missing driver is reported ahead of a missing channel.
  await result('PATCH /simulator/world', { canDriver: 'missing' })
  expect((await result('GET /api/setup/can-interfaces')).diagnostics.reason).toBe('pcan_runtime_missing')
  expect((await ensure()).json.code).toBe(2201)
})

test('devices are closed until the operator opens them, and the password goes nowhere', async () => {
  const { ask, logged, result } = await startBackend()
  await result('PATCH /simulator/world', { deviceAccess: 'denied' })
  expect(await result('GET /api/setup')).toMatchObject({ authorization_status: 'authorization_required' })
  expect(await result('GET /api/setup/camera-access')).toMatchObject({ pending_paths: ['/dev/video0', '/dev/video2'] })
  // Closed cameras make for an empty list, not an error; the servo check two lines on is refused
  // outright.
  expect(await result('GET /api/setup/cameras?probe=true')).toMatchObject({ cameras: [] })
  expect((await ask('POST /api/setup/servo-check', { role: 'leader', motor_id: 1 })).json.code).toBe(4005)
  expect((await ask('POST /api/setup/authorize-serial', {})).status).toBe(422)

  await result('POST /api/setup/authorize-serial', { sudo_password: 'hunter2' })
  expect((await result('GET /api/setup/cameras?probe=true')).cameras).toHaveLength(2)
  const diagnostics = await ask('GET /api/setup/diagnostics/export')
  expect(diagnostics.headers['content-disposition']).toMatch('simulated-device-diagnostics')
  expect(JSON.parse(diagnostics.bytes.toString())).toMatchObject({ simulated: true, setup: ports })
  // Gathers the places where the password could have been left: the log, the diagnostics that a
  // user may pass on, and the stored world.
  const traces = [logged.join(), diagnostics.bytes.toString(), JSON.stringify(await result('GET /simulator/world'))]
  expect(traces.join()).not.toMatch('hunter2')
})

test('the motion settings of a K330 RS follower are kept, or are those of the product', async () => {
  const { result } = await startBackend('k330-on-can')
  const path = '/api/setup/rs-follower-motion'
  expect(await result(`GET ${path}`)).toMatchObject({ stored_configured: false, motion_cap_enabled: true })
  await result(`PUT ${path}`, { max_relative_target_deg: 12 })
  // This names one field only, so the 12 from the request before must survive it. The 0 is a value
  // to be kept and must not be taken for "not set".
  await result(`PUT ${path}`, { gripper_mit_kp: 0 })
  expect(await result(`GET ${path}`)).toMatchObject({ stored_max_relative_target_deg: 12, effective_gripper_mit_kp: 0 })
  // Zero and null mean different things: 0 is stored and switches the cap off, null takes the
  // stored value back, so that `stored_configured` is false as at the start.
  expect(await result(`PUT ${path}`, { max_relative_target_deg: 0 })).toMatchObject({ motion_cap_enabled: false })
  expect(await result(`PUT ${path}`, { max_relative_target_deg: null })).toMatchObject({ stored_configured: false })
})
