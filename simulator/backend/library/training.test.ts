/*
 * Follows training and sharing jobs through the backend's endpoints, from their start to the
 * models, costs and refusals they lead to. Each test starts its own backend and lets time go by
 * with `pass`, so the amounts passed decide which stage the next request sees.
 */
import { expect, test } from 'vitest'
import { startBackend } from '../backend-under-test.fixture'

/**
 * The 10,000 steps matter below: the broken training stops at half of them, and the quote is asked
 * for the same number.
 */
const JOB = { dataset_id: 'dataset_blocks_1', policy_type: 'act', train_steps: 10_000 }

test('a local training runs alone, learns, and leaves a model', async () => {
  const { ask, pass, result } = await startBackend()
  const job = await result('POST /api/local/train-jobs', { ...JOB, hardware_id: 'local', gpu_type: '' })
  // The first job is still running, so a second one is refused, and the running one cannot be
  // deleted either.
  expect((await ask('POST /api/local/train-jobs', JOB)).json.code).toBe(6218)
  expect((await ask(`DELETE /api/local/train-jobs/${job.job_id}`)).status).toBe(409)
  await pass(20_000)
  const halfway = await result(`GET /api/local/train-jobs/${job.job_id}`)
  expect(halfway.status).toBe('running')
  const losses = halfway.training_metrics.loss_series.map(([, loss]: number[]) => loss)
  // The loss must have fallen to less than half by now, not just be a little lower.
  expect(losses.at(-1)).toBeLessThan(losses[0] / 2)
  await pass(60_000)
  const done = await result(`GET /api/local/train-jobs/${job.job_id}`)
  expect(done).toMatchObject({ status: 'succeeded', model_registered: true, progress_percent: 100 })
  // The link holds both ways: the job names the model, and the model names its job.
  expect(await result(`GET /api/models/${done.model_id}`)).toMatchObject({ source_train_job_id: job.job_id })
})

test('a training can break off half-way, and leaves no model', async () => {
  const { pass, result } = await startBackend()
  // Set before the job starts; the text comes back as the error message of the failed job.
  await result('PATCH /simulator/world', { trainingFault: 'Out of memory' })
  const job = await result('POST /api/local/train-jobs', JOB)
  await pass(60_000)
  expect(await result(`GET /api/local/train-jobs/${job.job_id}`)).toMatchObject({
    status: 'failed',
    stage: 'training',
    error: { message: 'Out of memory' },
    training_metrics: { current_step: 5000 },
    model_registered: false,
  })
})

test('a cloud training costs what was quoted, and a stopped one only its share', async () => {
  const { ask, pass, result } = await startBackend('signed-in')
  const balance = async () => (await result('GET /api/account/billing/wallet')).credits_remaining
  const before = await balance()
  // Asks for the same model, steps and policy as the job below, otherwise the prices could not be
  // compared.
  const quote = await result('GET /api/cloud/training-billing-precheck?model=H100&train_steps=10000&policy_type=act')
  const start = () => result('POST /api/cloud/train-jobs', { ...JOB, gpu_type: 'H100' })
  const first = await start()
  await pass(60_000)
  const pulling = await result(`GET /api/cloud/train-jobs/${first.job_id}`)
  // A cloud job has succeeded before its model arrives; registration takes a little longer, which
  // the next wait allows for.
  expect(pulling).toMatchObject({ status: 'succeeded', model_registered: false })
  await pass(10_000)
  expect(await result(`GET /api/cloud/train-jobs/${first.job_id}`)).toMatchObject({ model_registered: true })
  // Exactly the quoted price is gone, neither more nor less.
  expect(await balance()).toBe(before - quote.estimated_credits)

  const second = await start()
  await pass(15_000)
  await result(`POST /api/cloud/train-jobs/${second.job_id}/stop`, {})
  await pass(5000)
  // Taking off the first job's price as well leaves only what the stopped one cost.
  const spent = before - quote.estimated_credits - (await balance())
  expect(spent).toBeGreaterThan(0)
  expect(spent).toBeLessThan(quote.estimated_credits)

  // With few credits left, the same request is refused at the start.
  await result('POST /simulator/scenario', { name: 'low-credits' })
  expect((await ask('POST /api/cloud/train-jobs', { ...JOB, gpu_type: 'H100' })).json.code).toBe(1202)
})

test('a shared model is not shared over without saying so, and not deleted meanwhile', async () => {
  const { ask, pass, result } = await startBackend()
  const share = 'POST /api/models/model_blocks_act/share'
  const request = { target: 'huggingface', repo_name: 'blocks', private: true, update_existing: false }
  // Without a Hugging Face session there is nowhere to share to, so the same request works only
  // after the next line.
  expect((await ask(share, request)).status).toBe(400)
  await result('PUT /api/huggingface/session', { token: 'hf_test' })
  const job = await result(share, request)
  // The share is still under way; once it is over, the same deletion succeeds below.
  expect((await ask('DELETE /api/models/model_blocks_act')).status).toBe(409)
  await pass(20_000)
  expect(await result(`GET /api/models/share-jobs/${job.share_job_id}`)).toMatchObject({ status: 'succeeded' })
  // The repository exists from the first share, so `update_existing` must be true to write to it
  // again.
  expect((await ask(share, request)).json.detail.name).toBe('model.share.repo_exists')
  await result(share, { ...request, update_existing: true })
  await pass(20_000)
  expect((await ask('DELETE /api/models/model_blocks_act')).status).toBe(204)
  // The shared model was the only one in this world, so the list is now empty.
  expect(await result('GET /api/models')).toEqual([])
})
