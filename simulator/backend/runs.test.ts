/*
 * Tests runs, their bills and the handheld terminal through requests to a simulated backend. Each
 * test starts its own, some from a named scenario, and moves its clock with pass instead of
 * waiting. In these tests ask gives the whole response, so that a refusal can be read, while
 * result gives the contents of a success.
 */
import { expect, test } from 'vitest'
import { startBackend } from './backend-under-test.fixture'

test('a run in the cloud needs an account with the price of an hour, and is paid by time', async () => {
  const poor = await startBackend('low-credits')
  const request = { run_backend: 'cloud_inference', model_id: 'model_blocks_act', hardware_id: 'cloud:rtx-4090' }
  expect((await poor.ask('POST /api/runs', request)).json.detail.name).toBe('account.credits.insufficient')
  // This world has no one signed in, so the same request fails on the account before the credits
  // matter.
  const stranger = await startBackend('established')
  expect((await stranger.ask('POST /api/runs', request)).json.detail.name).toBe('cloud.auth.required')

  const backend = await startBackend('signed-in')
  const credits = async () => (await backend.result('GET /api/account/billing/wallet')).credits_remaining
  const before = await credits()
  const { run_id, inference_deployment_id } = await backend.result('POST /api/runs', request)
  // One hour on the simulated clock, which makes the amount spent below the price of an hour.
  await backend.pass(3_600_000)
  expect((await backend.result(`GET /api/inference/${inference_deployment_id}`)).status).toBe('RUNNING')
  const { cloud_inference } = await backend.result('GET /api/projects/workflow-status')
  expect(cloud_inference).toMatchObject({ known: true, status: 'running', model_name: 'Blocks ACT', finished_at: null })
  await backend.result(`POST /api/runs/${run_id}/stop`)
  // Gives the stop time to take effect before the balance is read.
  await backend.pass(1000)
  const spent = before - (await credits())
  // With 0 digits the two may differ by less than 0.5, which leaves room for the moments around
  // the stop.
  expect(spent / 684.93).toBeCloseTo(240, 0)
  const [record] = (await backend.result('GET /api/account/billing/consumption-records')).items
  expect(record).toMatchObject({ service: 'inference', actual_credits: spent })
  // The dot does not match a line break, so the stop must stand in the line right after the one
  // that ends in running.
  expect((await backend.ask(`GET /api/runs/${run_id}/logs`)).bytes.toString()).toMatch(/running\n.*stop requested/)
})

test('a run waits for its policy while the cloud is not reached, and its machine outlives the backend', async () => {
  const backend = await startBackend('signed-in')
  const request = { run_backend: 'cloud_inference', model_id: 'model_blocks_act', hardware_id: 'cloud:rtx-4090' }
  const run = async () => (await backend.result('GET /api/runs'))[0]
  const { run_id } = await backend.result('POST /api/runs', request)
  await backend.pass(10_000)
  await backend.result('PATCH /simulator/world', { cloudNetwork: 'down' })
  // An outage alone must not fail the run: it waits as reconnecting and is running again once the
  // network is back.
  expect(await run()).toMatchObject({ status: 'reconnecting', connection_health: { status: 'stalled' } })
  await backend.result('PATCH /simulator/world', { cloudNetwork: 'up' })
  expect(await run()).toMatchObject({ status: 'running', connection_health: { status: 'ok' } })

  backend.interrupt()
  await backend.pass(1000)
  // The run fails with the backend, but its machine goes on and is still paid for.
  expect(await run()).toMatchObject({ status: 'failed', can_reconnect: true, inference_deployment_status: 'RUNNING' })
  const credits = async () => (await backend.result('GET /api/account/billing/wallet')).credits_remaining
  // Read after the interruption, so that the difference covers the hour in which only the machine
  // was at work. The eleven seconds before it would make 0.73 at 240 an hour, more than the 0.5
  // allowed.
  const before = await credits()
  await backend.pass(3_600_000)
  await backend.result(`POST /api/runs/${run_id}/stop`)
  expect((before - (await credits())) / 684.93).toBeCloseTo(240, 0)
  expect(await run()).toMatchObject({ can_reconnect: false, inference_deployment_status: 'STOPPED' })
})

test('a model of another arm is refused, and a run and a training do not share this computer', async () => {
  const { ask, pass, result } = await startBackend()
  const run = { run_backend: 'local_inference', model_id: 'model_blocks_act' }
  const training = { dataset_id: 'dataset_blocks_1', policy_type: 'act', train_steps: 1000 }
  const { models } = await result('GET /simulator/world')
  // The same model under another robot type, so that the arm is the only reason for the refusal.
  // The original list is put back before the second half.
  await result('PATCH /simulator/world', { models: [{ ...models[0], robot_type: 'halvek_k330_rs_follower' }] })
  expect((await ask('POST /api/runs', run)).json.detail.name).toBe('run.policy.dof_mismatch')
  await result('PATCH /simulator/world', { models })

  await result('POST /api/local/train-jobs', training)
  expect((await ask('POST /api/runs', run)).json.code).toBe(6032)
  // Long enough for the 1000 steps to end, after which the computer is free for the run. The last
  // request then checks the opposite order.
  await pass(60_000)
  await result('POST /api/runs', run)
  expect((await ask('POST /api/local/train-jobs', training)).json.code).toBe(6219)
})

test('attempts that are recorded leave a dataset with those that were finished', async () => {
  const backend = await startBackend()
  const plan = { run_purpose: 'evaluate_collect', run_count: 3, time_limit_seconds: 10 }
  const request = { run_backend: 'local_inference', model_id: 'model_blocks_act', ...plan }
  const { run_id } = await backend.result('POST /api/runs', request)
  // The 25 seconds hold two whole attempts of 10 seconds and half of the third. The stop breaks
  // that one off, so two episodes are expected.
  await backend.pass(2500 + 25_000)
  await backend.result(`POST /api/runs/${run_id}/stop`)
  await backend.pass(1000)
  const [dataset] = await backend.result('GET /api/datasets')
  expect(dataset).toMatchObject({ dataset_name: 'Blocks ACT evaluation', episode_count: 2 })
})

test('the handheld terminal is connected at its own port only', async () => {
  const backend = await startBackend()
  const { ports } = await backend.result('GET /api/fenn/ports')
  const free = ports.find(({ reserved }: { reserved: boolean }) => !reserved)
  // The first port listed belongs to an arm and is reserved. Connecting to it must fail, which
  // also leaves the terminal unconnected for the next check.
  expect((await backend.ask('POST /api/fenn/connect', { port: ports[0].path })).json.msg).not.toBe('success')
  expect((await backend.ask('POST /api/fenn/mode', { mode: 'jog' })).json.msg).not.toBe('success')
  await backend.result('POST /api/fenn/connect', { port: free.path })
  await backend.result('POST /api/fenn/mode', { mode: 'jog' })
  expect(await backend.result('GET /api/fenn/status')).toMatchObject({ connected: true, mode: 'jog' })
})
