/*
 * Tests the storage endpoints against real files in a temporary folder, and the change of an
 * account's password. The storage tests write files and records straight to disk, as the shell or
 * a worker would, and then ask the backend what it makes of them.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { startBackend, temporaryFolder } from '../backend-under-test.fixture'

// Otherwise the manifest path of one test would still be set in the next.
afterEach(() => vi.unstubAllEnvs())

/** A backend, and the folders that a shell would have laid out for it. */
async function startWithStorage() {
  const folder = temporaryFolder()
  const zones = ['data', 'cache', 'logs', 'diagnostics', 'temp', 'updates', 'trash', 'state']
  // `config` and `data` name the same folder on purpose, which the overview has to count only
  // once.
  const roots = Object.fromEntries([
    ['config', join(folder, 'data')],
    ...zones.map((zone) => [zone, join(folder, zone)]),
  ])
  const place = (...path: string[]) => join(folder, ...path)
  function write(path: string, content: string) {
    mkdirSync(dirname(place(path)), { recursive: true })
    writeFileSync(place(path), content)
  }
  for (const zone of zones) mkdirSync(place(zone))
  write('manifest.json', JSON.stringify({ generation: 3, roots }))
  // Set before the backend starts, because the storage folders are found through this variable.
  vi.stubEnv('WEBUI_STORAGE_MANIFEST_PATH', place('manifest.json'))
  return { ...(await startBackend()), write, place }
}

test('a plan names only what can be made again, and is confirmed just as it was shown', async () => {
  const { ask, result, write, place } = await startWithStorage()
  write('data/precious', 'precious')
  write('cache/model/weights', '12345')
  write('diagnostics/report', '123')
  // Just written, so it is younger than an hour and must stay out of the plan, although a
  // recommended cleanup covers logs.
  write('logs/open.log', 'still being written')

  const { zones } = await result('GET /api/storage/overview')
  // The 8 bytes of 'precious' count for `data`, and `config` in the same folder gets 0.
  expect([zones.config.logical_bytes, zones.data.logical_bytes, zones.cache.file_count]).toEqual([0, 8, 1])
  const plan = await result('POST /api/storage/cleanup-plans', { level: 'recommended', direct_delete_confirmed: false })
  // A folder is one candidate with the size of all its content, and nothing from `data` appears.
  expect(plan.candidates.map(({ path, size }: { path: string; size: number }) => [path, size])).toEqual([
    [place('cache/model'), 5],
    [place('diagnostics/report'), 3],
  ])
  // The plan is on disk with the generation from the manifest, so a confirmation can be compared
  // with it.
  expect(JSON.parse(readFileSync(place('state/storage-plans', `${plan.plan_id}.json`), 'utf8'))).toMatchObject({
    digest: plan.digest,
    expected_generation: 3,
  })

  const confirm = (planId: string, digest: string) =>
    ask(`POST /api/storage/plans/${encodeURIComponent(planId)}/execute`, { confirmed: true, digest })
  // A digest other than that of the plan is a conflict, even with the right identifier.
  expect((await confirm(plan.plan_id, 'other')).status).toBe(409)
  // Taken as a path this would lead to the existing plan. It must still be unknown, since names
  // are compared with the folder's entries.
  expect((await confirm(`../storage-plans/${plan.plan_id}`, plan.digest)).status).toBe(404)
  expect((await confirm(plan.plan_id, plan.digest)).json.result).toMatchObject({ digest: plan.digest })
})

test('a transaction whose worker is gone has failed, and can be commanded', async () => {
  const { ask, result, write, place } = await startWithStorage()
  expect(await result('GET /api/storage/transactions/current')).toBeNull()
  const record = (changes: object) =>
    write('state/storage-transactions/a/transaction.json', JSON.stringify({ transaction_id: 'a', ...changes }))
  const phase = async () => (await result('GET /api/storage/transactions/current')).phase
  // The test's own process serves as a worker that is surely alive.
  record({ phase: 'copying', worker_pid: process.pid })
  expect(await phase()).toBe('copying')
  // A process number far beyond those in use, so the worker counts as lost.
  record({ phase: 'copying', worker_pid: 2 ** 30 })
  expect(await phase()).toBe('failed')
  expect(await result('POST /api/storage/transactions/a/resume')).toEqual({ transaction_id: 'a', action: 'resume' })
  // The command is left as a file for a worker to pick up.
  expect(existsSync(place('state/storage-commands/a.json'))).toBe(true)
  expect((await ask('POST /api/storage/transactions/b/pause')).status).toBe(404)
})

test('the password of an account changes only for who knows the last one', async () => {
  const { ask, folder } = await startBackend('signed-in')
  const change = async (old_password: string, new_password: string) =>
    (await ask('POST /api/account/password', { old_password, new_password })).status
  // No password has been set yet, so any old one will do; from the next line on it has to match.
  expect(await change('anything', 'first-secret')).toBe(200)
  expect(await change('anything', 'second-secret')).toBe(400)
  expect(await change('first-secret', 'second-secret')).toBe(200)
  // Both passwords contain 'secret', so one search covers them.
  expect(readFileSync(join(folder, 'world.json'), 'utf8')).not.toContain('secret')
  expect((await ask('GET /api/account')).bytes.toString()).not.toContain('password_hash')
})
