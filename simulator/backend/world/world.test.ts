/*
 * Checks through HTTP requests what the simulated backend remembers and when it changes. Every
 * test starts a backend of its own; two of them stop it and start another on the same folder to
 * see what was stored. Others remove the folder while the backend runs, which makes each later
 * attempt to store fail. States that would take long or be awkward to reach are set by moving the
 * clock with `pass` or by patching `/simulator/world`.
 */
import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { startBackend } from '../backend-under-test.fixture'

test('a project lives from its creation to its end, over a restart', async () => {
  const first = await startBackend('first-run')
  const project = await first.result('POST /api/projects', { name: ' Bricks ', project_type: 'ai_training' })
  expect(project).toMatchObject({ name: 'Bricks', dataset_count: 0, completed: false })
  await first.result(`POST /api/projects/${project.project_id}/open`, {})
  const taken = await first.ask('POST /api/projects', { name: 'Bricks', project_type: 'ai_training' })
  expect(taken.json.code).toBe(1103)
  first.stop()

  // The starting state named here differs from the first one on purpose: a readable `world.json`
  // wins over it, so exactly the one project made above is listed.
  const second = await startBackend('established', first.folder)
  expect(await second.result('GET /api/projects')).toMatchObject([{ name: 'Bricks' }])
  expect(await second.result('GET /api/projects/active')).toMatchObject({ name: 'Bricks' })
  expect((await second.ask(`DELETE /api/projects/${project.project_id}`)).status).toBe(204)
  // Deleting the open project also closes it, and no active project is answered as an empty
  // record, not as an error.
  expect(await second.result('GET /api/projects/active')).toEqual({})
})

test('a world that an older or newer simulator saved still opens', async () => {
  const first = await startBackend()
  first.stop()
  const file = join(first.folder, 'world.json')
  // Takes `terminal` out for good, and `storagePolicy` only to put it back changed.
  const { terminal: _, storagePolicy, ...older } = JSON.parse(readFileSync(file, 'utf8'))
  // A gap inside a nested record shows that missing members are filled in at every depth, not just
  // at the top.
  delete storagePolicy.zone_warning_bytes.temp
  // No rule exists for this kind, so the task has to be dropped on loading; looking up its status
  // would fail.
  const foreign = { id: 'x', kind: 'juggling', startedAt: 0, phases: [], data: {} }
  writeFileSync(file, JSON.stringify({ ...older, storagePolicy, tasks: [foreign, ...older.tasks] }))
  const { result } = await startBackend('first-run', first.folder)
  expect(await result('GET /api/projects')).toHaveLength(3)
  expect((await result('GET /api/storage/policy')).zone_warning_bytes.temp).toBeGreaterThan(0)
  expect(await result('GET /api/fenn/status')).toMatchObject({ connected: false })
})

test('a change that cannot be stored is reported as failed and has not happened', async () => {
  const { ask, folder, result } = await startBackend()
  // Writing `world.json.new` now fails because its folder is gone. Reads still work, as they are
  // answered from memory and an unchanged world isn't written.
  rmSync(folder, { recursive: true })
  const before = await result('GET /api/projects')
  expect((await ask('DELETE /api/projects/project_blocks')).status).toBe(500)
  // The step had already changed the world in memory, so equality here means that it was taken
  // back from the last accepted text.
  expect(await result('GET /api/projects')).toEqual(before)
})

test('an arm can be stopped although nothing can be stored', async () => {
  const { ask, folder, result } = await startBackend()
  const plan = { num_episodes: 2, episode_duration_s: 60, rest_duration_s: 5 }
  const start = { dataset_name: 'Noon', task_text: 'Stack', ...plan }
  const { recording_id } = await result('POST /api/recordings/start', start)
  rmSync(folder, { recursive: true })
  // Succeeds although storing fails: a stop is irrevocable, so the world with the stop becomes the
  // accepted one without being on disk.
  await result(`POST /api/recordings/${recording_id}/stop`, {})
  expect((await ask('PATCH /api/preferences', { language: 'ja' })).status).toBe(500)
  // The failed change of language rolls back to the accepted world, not to the stored one. Going
  // back to the stored one would set the recording running again. It is still `stopping` because a
  // recording takes 800 ms to stop.
  expect((await result('GET /api/recordings'))[0]).toMatchObject({ status: 'stopping' })
})

test('the language counts as chosen from its first change until it is reset', async () => {
  const { ask, result } = await startBackend('first-run')
  expect(await result('GET /api/preferences')).toMatchObject({ language_configured: false })
  const saved = await result('PATCH /api/preferences', { language: 'ja' })
  expect(saved).toMatchObject({ language: 'ja', language_configured: true })
  expect((await ask('PATCH /api/preferences', { language: 'xx' })).status).toBe(422)
  // The flag follows from choosing or resetting a language and can't be set by the page itself.
  expect((await ask('PATCH /api/preferences', { language_configured: false })).status).toBe(422)
  expect(await result('DELETE /api/preferences/language')).toMatchObject({ language_configured: false })
})

test('nobody is signed in to the cloud before the request was approved', async () => {
  const { ask, result } = await startBackend()
  expect((await ask('GET /api/account')).json.code).toBe(3101)
  const flow = await result('POST /api/cloud/auth/device/start', {})
  // A function, because the same flow is asked for again after the approval.
  const status = () => result(`GET /api/cloud/auth/device/${flow.flow_id}`)
  expect(await status()).toMatchObject({ status: 'pending' })
  expect(await result('GET /api/cloud/auth/me?')).toMatchObject({ authenticated: false })
  // Only the path is kept, since `ask` takes a path on the backend under test and not a whole
  // address.
  expect((await ask(`GET ${new URL(flow.verification_uri_complete).pathname}`)).bytes.toString()).toMatch('Approve')

  await result(`POST /simulated-user-center/device/${flow.user_code}/approve`)
  expect(await status()).toMatchObject({ status: 'succeeded' })
  expect(await result('GET /api/cloud/auth/me?validate_remote=true')).toMatchObject({ authenticated: true })
  await result('POST /api/cloud/auth/logout', {})
  expect((await ask('GET /api/account')).json.code).toBe(3101)
})

test.each([
  { happens: 'denied', code: 3108 },
  { happens: 'expired', code: 3109 },
])('a $happens request signs nobody in', async ({ happens, code }) => {
  const { ask, pass, result } = await startBackend()
  const flow = await result('POST /api/cloud/auth/device/start', {})
  if (happens === 'denied') await result(`POST /simulated-user-center/device/${flow.user_code}/deny`)
  else await pass(11 * 60_000)
  const ended = await result(`GET /api/cloud/auth/device/${flow.flow_id}`)
  expect(ended).toMatchObject({ status: happens, error: { code } })
  // A decision or an expiry is final: approving afterwards must not bring the request back to
  // life.
  expect((await ask(`POST /simulated-user-center/device/${flow.user_code}/approve`)).status).not.toBe(200)
  expect(await result('GET /api/cloud/auth/me?')).toMatchObject({ authenticated: false })
})

test('the welcome credits arrive once', async () => {
  const { ask, result } = await startBackend('signed-in')
  // Puts the account back to before the gift. With a balance of 0, what is there after the claim
  // is the gift alone.
  await result('PATCH /simulator/world', {
    account: { ...(await result('GET /simulator/world')).account, welcome_claimed_at: null, credits_remaining: 0 },
  })
  const claim = { currency: 'USD' }
  const benefit = await result('POST /api/account/welcome-benefit/claim', claim)
  expect(benefit).toMatchObject({ claimed: true, can_claim: false })
  // The ledger counts 68493 units to the yuan and the page 100 credits, so 684930 units show as
  // 1000 credits. Rounding absorbs what the ledger's unit can't express exactly.
  const shownCredits = ((await result('GET /api/account')).credits_remaining / 68493) * 100
  expect(Math.round(shownCredits)).toBe(benefit.credits)
  expect((await ask('POST /api/account/welcome-benefit/claim', claim)).json.code).toBe(1219)
})

test('a missing index stops the reads of resources until it is rebuilt', async () => {
  const { ask, result } = await startBackend('index-missing')
  expect((await ask('GET /api/projects')).json.code).toBe(1049)
  // Preferences don't depend on the index, so they stay readable while projects are refused.
  expect((await ask('GET /api/preferences')).status).toBe(200)
  await result('POST /api/storage/resource-index/rebuild', {})
  expect(await result('GET /api/projects')).toHaveLength(3)
  const log = await ask('GET /api/storage/resource-index/rebuild-log')
  expect(log.headers['content-type']).toMatch('text/plain')
  expect(log.bytes.toString()).toMatch('3 projects')
})

test('an update of the desktop application is downloaded over time and never installed', async () => {
  const { ask, pass, result } = await startBackend()
  expect(await result('POST /api/desktop/update/check', {})).toMatchObject({ available: false, checked: true })
  // Nothing is offered yet, so there is nothing to download.
  expect((await ask('POST /api/desktop/update/download', {})).status).toBe(409)
  await result('PATCH /simulator/world', { offeredShellVersion: '9.0.0' })
  await result('POST /api/desktop/update/download', {})
  // A download in progress doesn't count as a pending update; that changes only once it is
  // complete.
  expect(await result('GET /api/desktop/update/status')).toMatchObject({ downloading: true, update_pending: false })
  await pass(60_000)
  const done = { downloading: false, update_pending: true, pending_version: '9.0.0', download_percent: 100 }
  expect(await result('GET /api/desktop/update/status')).toMatchObject(done)
  // Even with the download complete, applying it is refused with a code of its own.
  expect((await ask('POST /api/desktop/update/apply')).json.code).toBe(1013)
})
