/*
 * Drives the simulated backend through its API and checks how work with the arms begins, is
 * refused, fails and ends. Each test starts its own backend from a scenario, lets time go by with
 * pass, in milliseconds, and pulls cables or cuts power by patching /simulator/world. It calls
 * result where a request should succeed, and ask where the code of a refusal or the raw answer
 * matters. Requests build on the state that earlier ones left, so their order counts.
 */
import { expect, test } from 'vitest'
import { startBackend } from '../backend-under-test.fixture'
import type { ScenarioName } from '../scenarios/scenarios'

const AUTOMATIC = { reuse_existing: false, mode: 'auto_feetech', target: 'both', trigger: 'manual' }

/** Follows a calibration to its end and confirms whatever waits for the operator. */
async function calibrate(scenario: ScenarioName, body: object) {
  const backend = await startBackend(scenario)
  // Without this, a calibration that the scenario brings along could satisfy the readiness check
  // at the end.
  await backend.result('POST /api/setup/calibration/invalidate', {})
  const { job_id } = await backend.result('POST /api/calibration/start', body)
  const seen: string[] = []
  // Sixty rounds of 500 ms allow 30 s, while the automatic run takes 2 × (900 + 6 × 1400 + 700) ms
  // = 20 s. The step is also shorter than the shortest stage, 700 ms, so no phase slips by between
  // two looks.
  for (let second = 0; second < 60; second++) {
    const job = await backend.result(`GET /api/calibration/${job_id}`)
    if (seen.at(-1) !== job.phase) seen.push(job.phase)
    if (job.status === 'completed') break
    if (job.status === 'awaiting_next') await backend.result(`POST /api/calibration/${job_id}/next`, {})
    await backend.pass(500)
  }
  return { ...backend, seen }
}

test.each([
  {
    arms: 'SO arms alone',
    scenario: 'established',
    body: AUTOMATIC,
    phases: [
      ...['leader_auto_starting', 'leader_auto_calibrating', 'leader_auto_importing'],
      ...['follower_auto_starting', 'follower_auto_calibrating', 'follower_auto_importing'],
    ],
  },
  {
    arms: 'SO arms by hand',
    scenario: 'established',
    body: { reuse_existing: false },
    phases: [
      ...['leader_center', 'leader_range', 'leader_finalizing'],
      ...['follower_center', 'follower_range', 'follower_finalizing'],
    ],
  },
  {
    arms: 'K330 arms',
    scenario: 'k330-on-can',
    body: { reuse_existing: false },
    phases: ['leader_zero', 'leader_finalizing', 'follower_zero', 'follower_finalizing'],
  },
] as const)('$arms are calibrated, and have to be tried anew', async ({ scenario, body, phases }) => {
  const { seen, result } = await calibrate(scenario, body)
  // The closing 'completed' is not a stage: a job that is over reports its status as its phase.
  expect(seen).toEqual([...phases, 'completed'])
  const { readiness } = await result('GET /api/setup')
  // saveCalibration marks the ports as calibrated but clears motion_confirmed, so the arms count
  // as calibrated and yet not as ready for teleoperation.
  expect(readiness).toMatchObject({ calibration: true, teleop: false })
})

test('a range that the hand has not been through cannot be confirmed', async () => {
  const { result, ask, pass } = await startBackend()
  const { job_id } = await result('POST /api/calibration/start', {})
  await result(`POST /api/calibration/${job_id}/next`, {})
  // The hand needs 1600 ms for a joint, so after 2000 ms the first of six is through and the
  // second a quarter of the way: five are incomplete.
  await pass(2000)
  const job = await result(`GET /api/calibration/${job_id}`)
  expect(job).toMatchObject({ phase: 'leader_range', range_joints_ready: false })
  expect(job.range_joints_incomplete).toHaveLength(5)
  // Only center and zero stages can be confirmed; during a range stage confirmStage returns false
  // and changes nothing.
  expect((await ask(`POST /api/calibration/${job_id}/next`, {})).json.code).toBe(4403)
})

test('arms that work refuse the next task, and a pulled cable ends the work with its reason', async () => {
  const { result, ask, pass } = await startBackend()
  const { job_id } = await result('POST /api/calibration/start', AUTOMATIC)
  // This falls within the leader's scan, which runs from 900 to 9300 ms, so the job still occupies
  // the arms.
  await pass(5000)
  for (const start of [
    'POST /api/calibration/start',
    'POST /api/setup/verify-motion/start',
    'POST /api/setup/calibration/invalidate',
  ]) {
    expect((await ask(start, {})).json.code, start).toBe(4007)
  }
  const { ports } = await result('GET /simulator/world')
  const plug = (connected: boolean) =>
    result('PATCH /simulator/world', {
      ports: ports.map((port: { path: string }) => (port.path === '/dev/ttyACM0' ? { ...port, connected } : port)),
    })
  // This is the follower's cable, pulled while the leader is being calibrated. The job needs both
  // ports throughout, so losing either one fails it.
  await plug(false)
  const failed = { status: 'failed', phase: 'failed', error: { code: 4004 } }
  expect(await result(`GET /api/calibration/${job_id}`)).toMatchObject(failed)
  expect((await ask('POST /api/calibration/start', {})).json.code).not.toBe(200)
  // The failure is stored in the task, so a cable plugged in again does not revive the job.
  // Failing also released the task, which is why a new one can start below.
  await plug(true)
  await pass(1000)
  expect(await result(`GET /api/calibration/${job_id}`)).toMatchObject(failed)
  expect(await result('POST /api/calibration/start', AUTOMATIC)).toMatchObject({ phase: 'leader_auto_starting' })
})

test('the trial of the arms ends held, then released, and only the operator’s word proves it', async () => {
  const { result, ask, pass } = await startBackend('k330-on-can')
  const session = await result('POST /api/setup/session-zero/start', { scope: 'verify_motion' })
  const zero = `/api/setup/session-zero/${session.session_zero_id}`
  expect((await ask(`POST ${zero}/confirm`, {})).json.code).toBe(4102)
  await pass(1000)
  expect(await result('GET /api/setup/session-zero/active')).toMatchObject({ status: 'waiting_confirmation' })
  await result(`POST ${zero}/confirm`, {})
  await pass(1000)
  expect(await result(`GET ${zero}`)).toMatchObject({ status: 'completed' })

  const { verification_id } = await result('POST /api/setup/verify-motion/start', { fps: 30 })
  const trial = `/api/setup/verify-motion/${verification_id}`
  await pass(2000)
  expect(await result(`GET ${trial}`)).toMatchObject({ status: 'running', released: false })
  expect((await ask(`POST ${trial}/confirm`, {})).json.code).toBe(4203)
  expect(await result('POST /api/setup/verify-motion/stop-active', {})).toMatchObject({
    performed: true,
    session: { status: 'stopping' },
  })
  // A stopping arm is not held yet: the release is refused here and accepted once the status is
  // damped_hold.
  expect((await ask(`POST ${trial}/confirm-release`, {})).json.code).toBe(4203)
  await pass(1000)
  expect(await result('GET /api/setup/verify-motion/active')).toMatchObject({ status: 'damped_hold' })
  // An arm that is held but not released still blocks other work.
  expect((await ask('POST /api/calibration/start', {})).json.code).toBe(4007)
  expect(await result(`POST ${trial}/confirm-release`, {})).toMatchObject({ released: true, status: 'released' })

  const { cameras } = await result('GET /simulator/world')
  // The second camera is unplugged before the confirmation, which then unbinds its role and still
  // proves the arms. So teleop ends up ready while camera does not.
  await result('PATCH /simulator/world', { cameras: [cameras[0], { ...cameras[1], connected: false }] })
  expect(await result(`POST ${trial}/confirm`, {})).toMatchObject({
    confirmed: true,
    auto_unbound_camera_roles: ['side'],
  })
  const latest = { proof_matches_current_binding: true, session: { confirmed: true } }
  expect(await result('GET /api/setup/verify-motion/latest')).toMatchObject(latest)
  expect(await result('GET /api/setup')).toMatchObject({ readiness: { teleop: true, camera: false } })
})

test('an arm without power is not worked with, and what was learned of it counts as a check', async () => {
  const { ask, result, pass } = await startBackend('k330-on-can')
  const { ports } = await result('GET /simulator/world')
  // All seven servos of can0 fall silent while the port stays connected, which is reported as a
  // different error from a pulled cable.
  const power = (isOn: boolean) =>
    result('PATCH /simulator/world', {
      ports: ports.map((port: { path: string }) =>
        port.path === 'can0' && !isOn ? { ...port, silent_servos: [1, 2, 3, 4, 5, 6, 7] } : port,
      ),
    })
  const status = async () => (await result('GET /api/setup/arm-connection')).status
  expect(await status()).toBe('unknown')
  await power(false)
  expect((await ask('POST /api/calibration/start', {})).json.code).toBe(2402)
  await power(true)
  // This calibration waits at leader_zero until the operator confirms, so it is still running when
  // the power goes.
  const { job_id } = await result('POST /api/calibration/start', {})
  expect(await status()).toBe('connected')
  await power(false)
  await pass(1000)
  expect(await result(`GET /api/calibration/${job_id}`)).toMatchObject({ status: 'failed', error: { code: 2402 } })
  expect(await status()).toBe('disconnected')
})

test('an arm whose motors are silent is diagnosed, and does not begin to carry itself', async () => {
  const { result, ask, pass } = await startBackend('k330-on-can')
  const start = 'POST /api/setup/gravity-compensation/start'
  expect((await ask(start, {})).json.code).toBe(4301)
  const { setups, ports } = await result('GET /simulator/world')
  const dm = { robot_type: 'halvek_k330_dm_follower', robot_port: '/dev/ttyUSB1' }
  const port = { path: '/dev/ttyUSB1', connected: true }
  // One silent motor out of seven leaves the arm answering, so the general check for absent arms
  // lets it pass and the probe has to find it.
  await result('PATCH /simulator/world', {
    setups: [{ ...setups[0], ...dm }],
    ports: [...ports.filter(({ path }: { path: string }) => path !== port.path), { ...port, silent_servos: [3] }],
  })
  expect((await ask('GET /api/setup/gravity-compensation/diagnostics/logs')).json.code).toBe(4304)
  expect(await result('GET /api/setup/gravity-compensation/probe')).toMatchObject({ ok: false, error: { code: 2302 } })
  const log = await ask('GET /api/setup/gravity-compensation/diagnostics/logs')
  expect(log.bytes.toString()).toContain('No answer from motor 3')
  // The start is not refused here: it returns a session that has already failed, with the code the
  // probe gave.
  expect(await result(start, {})).toMatchObject({ status: 'failed', error: { code: 2302 } })

  await result('PATCH /simulator/world', {
    ports: [...ports.filter(({ path }: { path: string }) => path !== port.path), port],
  })
  await pass(1000)
  const { session_id } = await result(start, {})
  await pass(1000)
  expect(await result('GET /api/setup/gravity-compensation/active')).toMatchObject({ session_id, status: 'active' })
  await result('POST /api/setup/gravity-compensation/stop-active', {})
  await pass(1000)
  expect(await result(`GET /api/setup/gravity-compensation/${session_id}`)).toMatchObject({ status: 'stopped' })
})
