/*
 * Checks how motions are recorded and played back on a simulated arm, from the start of a job
 * until the arm is home or released. Each test starts a fresh backend, moves its clock with pass
 * and compares the machine state at chosen moments. A job has its own record, while the runtime
 * tells what the one arm is doing, so the tests read both. Setups, motions and ports are changed
 * by patching the simulated world, where a patch carries the complete new list.
 */
import { expect, test } from 'vitest'
import { startBackend } from './backend-under-test.fixture'

type Backend = Awaited<ReturnType<typeof startBackend>>

const runtime = ({ result }: Backend) => result('GET /api/actions/runtime')
const stateOf = async (backend: Backend) => (await runtime(backend)).machine_state
const play = ({ result }: Backend, mode: object, action = 'action_wave') =>
  result(`POST /api/actions/${action}/playback/start`, mode)

test('a recorded motion grows while the arm is guided and is kept once the arm is home', async () => {
  const backend = await startBackend()
  const { ask, pass, result } = backend
  // The spaces around the name are dropped, as the active job shows below.
  const job = await result('POST /api/actions/recordings/start', { name: ' Pour ' })
  const trajectory = (live: string) => result(`GET /api/actions/${job.action_id}/trajectory${live}`)
  expect(await runtime(backend)).toMatchObject({ machine_state: 'preparing', busy: true, active_job: { name: 'Pour' } })
  await pass(6500)
  expect(await stateOf(backend)).toBe('recording')
  const live = await trajectory('?live=true')
  expect(live.frame_count).toBeGreaterThanOrEqual(50)
  // Without live=true the motion stays empty until the recording is over.
  expect((await trajectory('')).frame_count).toBe(0)
  expect((await ask(`DELETE /api/actions/${job.action_id}`)).json.code).toBe(5006)

  await result(`POST /api/actions/recordings/${job.job_id}/stop`, {})
  expect(await stateOf(backend)).toBe('stopping')
  await pass(500)
  expect(await stateOf(backend)).toBe('homing')
  await pass(3000)
  expect(await runtime(backend)).toMatchObject({ machine_state: 'idle', busy: false, active_job: null })
  expect(await result(`GET /api/actions/recordings/${job.job_id}`)).toMatchObject({ status: 'stopped' })
  expect((await ask(`POST /api/actions/recordings/${job.job_id}/stop`, {})).json.code).toBe(5029)
  const saved = await trajectory('')
  // What was shown live must be the beginning of what is kept, value for value.
  expect(saved.series[0].values.slice(0, live.frame_count)).toEqual(live.series[0].values)
  // No joint ever jumps: a hand has guided it.
  const steps = saved.series.flatMap(({ values }: { values: number[] }) =>
    values.slice(1).map((value, index) => Math.abs(value - values[index]!)),
  )
  // Each step is the distance between neighbouring values: 3, 10, 8 give 7 and 2. This lower bound
  // proves that the arm moved at all, and the next one that it moved smoothly.
  expect(Math.max(...steps)).toBeGreaterThan(1)
  expect(Math.max(...steps)).toBeLessThan(15)
})

// The time limit counts from the first movement, not from the request: 8.5 s after the start about
// 1 s of the 8 s is left, so some 1.5 s went into preparing. At 10 s the limit is used up and the
// arm goes home.
test.each([
  { mode: { mode: 'once' }, afterMs: 9000, state: 'homing', job: { rounds_completed: 1, remaining_s: null } },
  { mode: { mode: 'continuous' }, afterMs: 14_000, state: 'playing_back', job: { rounds_completed: 2 } },
  { mode: { mode: 'timed', duration_limit_s: 8 }, afterMs: 8500, state: 'playing_back', job: { remaining_s: 1 } },
  { mode: { mode: 'timed', duration_limit_s: 8 }, afterMs: 10_000, state: 'homing', job: { remaining_s: 0 } },
])('after $afterMs ms of $mode the arm is $state', async ({ mode, afterMs, state, job }) => {
  const backend = await startBackend()
  const { job_id } = await play(backend, mode)
  await backend.pass(afterMs)
  expect(await stateOf(backend)).toBe(state)
  const record = await backend.result(`GET /api/actions/playbacks/${job_id}`)
  // The guard keeps null as null, which Math.round would turn into 0, and the first case expects
  // null.
  const remaining = record.remaining_s && Math.round(record.remaining_s)
  expect({ ...record, remaining_s: remaining }).toMatchObject(job)
})

test.each([
  { arm: 'so101_follower', stops: 2 },
  { arm: 'halvek_k330_rs_follower', stops: 1 },
])('a $arm holds itself after $stops stops, and nothing takes it before its release', async ({ arm, stops }) => {
  const backend = await startBackend()
  const { ask, pass, result } = backend
  const { setups, actions } = await result('GET /simulator/world')
  // The motions are changed along with the setups, so that the arm in use and the arm they were
  // recorded with agree.
  await result('PATCH /simulator/world', {
    setups: setups.map((setup: object) => ({ ...setup, robot_type: arm })),
    actions: actions.map((action: object) => ({ ...action, recorded_robot_type: arm })),
  })
  await play(backend, { mode: 'continuous' })
  await pass(4000)
  // There is nothing to release while the arm is still playing.
  expect((await ask('POST /api/actions/runtime/confirm-release', {})).status).toBe(409)
  for (let stop = 0; stop < stops; stop++) {
    // Checked before each stop, so for the arm that needs two this also proves that the first stop
    // did not yet lead to the hold.
    expect(await stateOf(backend)).not.toBe('damped_hold')
    await result('POST /api/actions/stop-active', {})
    await pass(500)
  }
  expect(await runtime(backend)).toMatchObject({ machine_state: 'damped_hold', busy: true })
  // A held arm still counts as taken, for a new recording as well as for a run.
  expect((await ask('POST /api/actions/recordings/start', { name: 'Next' })).json.code).toBe(5006)
  expect((await ask('POST /api/runs', { run_backend: 'local_inference', model_id: 'model_blocks_act' })).status).toBe(
    409,
  )
  expect(await result('POST /api/actions/runtime/confirm-release', {})).toMatchObject({
    machine_state: 'idle',
    released: true,
  })
  // With nothing active a stop is no error and gives null.
  expect(await result('POST /api/actions/stop-active', {})).toBeNull()
})

test('a start is refused while the arm cannot follow, and a name is taken once', async () => {
  const { ask, result } = await startBackend()
  const start = async (name: string) => (await ask('POST /api/actions/recordings/start', { name })).json.code
  // Names are compared without regard to case or surrounding spaces.
  expect(await start('WAVE')).toBe(5033)
  expect((await ask('PATCH /api/actions/action_bow', { name: 'wave ' })).json.code).toBe(5033)
  // A motion does not collide with its own name, so changing only the case is allowed.
  expect(await result('PATCH /api/actions/action_wave', { name: 'WAVE' })).toMatchObject({ name: 'WAVE' })
  const { ports } = await result('GET /simulator/world')
  await result('PATCH /simulator/world', { ports: ports.slice(1) })
  expect(await start('Pour')).toBe(5012)
  // The refused starts have left no motion behind.
  expect(await result('GET /api/actions')).toHaveLength(2)
})
