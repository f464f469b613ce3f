/*
 * Runs whole shells with their backends in a temporary folder and follows storage cleanups from
 * the page's request to the files on disk. openStorage starts a shell, fills its cache and writes
 * the plan for the run; the tests then send requests through ask and judge by the transaction's
 * phase, the cached files, the leases and the number of backends alive. A request can be answered
 * while its run still goes on, so isOver has to come before a look at the final outcome.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { JsonRecord } from '../../contract/webui'
import { isProcessAlive } from '../backend/port-ownership'
import { isReady, type StartedShell, startShell, temporaryFolder } from '../started-shell.fixture'

// The backend starts several times in each of these.
vi.setConfig({ testTimeout: 60_000 })

const DIGEST = 'd'.repeat(64)
/**
 * Already in sorted order, so it can be compared as it stands with what cached() returns.
 */
const NAMES = ['old', 'older', 'oldest']
/** So many are not done before a busy machine has started a backend. */
const MANY = Array.from({ length: 50 }, (_, number) => `old-${number}`)

/** A running application with some files in its cache, and a plan to clean them up. */
async function openStorage({ stepMs = 0, names = NAMES } = {}) {
  const folder = temporaryFolder()
  // Each call uses the same folder, so a later shell finds the state that the earlier one left,
  // but gets a step time of its own.
  const start = async (stepMs: number) => {
    const shell = await startShell({ folder, knobs: { SIMULATED_STORAGE_STEP_MS: String(stepMs) } })
    await shell.shown
    await isReady(shell)
    return shell
  }
  const shell = await start(stepMs)
  const place = (...path: string[]) => join(shell.localRoot, ...path)
  const read = (path: string) => JSON.parse(readFileSync(place(path), 'utf8'))
  function write(path: string, content: unknown) {
    mkdirSync(dirname(place(path)), { recursive: true })
    writeFileSync(place(path), JSON.stringify(content))
  }
  for (const name of names) write(`cache/${name}`, name)
  // Has to follow the start, because the expected generation is copied from the manifest in the
  // shell's folder.
  write('state/storage-plans/plan.json', {
    plan_id: 'plan',
    digest: DIGEST,
    expected_generation: read('storage-manifest.json').generation,
    candidates: names.map((name) => ({ zone: 'cache', path: place('cache', name), size: 10 })),
  })
  return {
    shell,
    start,
    read,
    write,
    cached: () => readdirSync(place('cache')).sort(),
    phase: () => read('state/storage-transactions/plan/transaction.json').phase,
    leases: () => readdirSync(place('state/storage-leases')),
    /** What the backend does before a page turns to the shell. */
    command(shell: StartedShell, action: string) {
      // The file must name the same action as the request, or loadValidatedCommand refuses it.
      write('state/storage-commands/plan.json', { transaction_id: 'plan', action })
      return ask(shell, 'executeStorageCommand', { transactionId: 'plan', action })
    },
  }
}

const ask = (shell: StartedShell, member: 'executeStoragePlan' | 'executeStorageCommand', request: JsonRecord) =>
  shell.window().options.onRequest(member, request) as Promise<JsonRecord>
/**
 * The blanks around the identifier are trimmed by safeId, so the answer carries 'plan'.
 */
const execute = (shell: StartedShell) => ask(shell, 'executeStoragePlan', { planId: ' plan ', digest: DIGEST })
/**
 * Wait for the run's first answer before calling this: isWorking turns true only after
 * assertAllowed has passed, and an earlier look would take a run that has not begun for a finished
 * one.
 */
const isOver = ({ application }: StartedShell) =>
  vi.waitFor(() => expect(application.storageLifecycle.isWorking()).toBe(false), 20_000)
const running = (shell: StartedShell) => shell.backends().filter(isProcessAlive).length

test('a cleanup runs while no backend uses the files, can be taken back, and the backend returns', async () => {
  const storage = await openStorage()
  const { shell, cached, leases } = storage
  expect(await execute(shell)).toEqual({ ok: true, ready: true, planId: 'plan', digest: DIGEST, phase: 'running' })
  await isOver(shell)
  expect([storage.phase(), cached(), leases(), running(shell)]).toEqual(['completed', [], [], 1])
  expect(shell.application.status.rendererBackendStatus()).toMatchObject({ ready: true })

  expect(await storage.command(shell, 'rollback')).toMatchObject({ ok: true, phase: 'running' })
  await isOver(shell)
  expect([storage.phase(), cached(), leases(), running(shell)]).toEqual(['rolled_back', NAMES, [], 1])

  expect(await ask(shell, 'executeStoragePlan', { planId: '../plan', digest: DIGEST })).toEqual({
    ok: false,
    error: 'planId is invalid',
  })
  shell.runtime.quit()
  await shell.hasEnded()
})

test('a cleanup can be paused and goes on later, also when a quit has paused it', async () => {
  const storage = await openStorage({ stepMs: 1000, names: MANY })
  const { shell, cached, leases } = storage
  await execute(shell)
  expect(await storage.command(shell, 'resume')).toMatchObject({ error: 'storage_resume_requires_paused_transaction' })
  // While a run is in flight, a pause starts no second one; the answer only says that the command
  // is on record for the worker.
  expect(await storage.command(shell, 'pause')).toMatchObject({ ok: true, phase: 'command-persisted' })
  await isOver(shell)
  // A paused transaction keeps its lease, although a backend is running again.
  expect([storage.phase(), leases().length, running(shell)]).toEqual(['paused', 1, 1])
  // The same request gets another answer now: no run is in flight and the transaction's record
  // already says paused.
  expect(await storage.command(shell, 'pause')).toMatchObject({ ok: true, phase: 'paused' })

  expect(await storage.command(shell, 'resume')).toMatchObject({ ok: true, phase: 'running' })
  shell.runtime.quit()
  await shell.hasEnded()
  expect([storage.phase(), running(shell)]).toEqual(['paused', 0])
  // Files that are left prove that the quit cut the cleanup short, since a completed one empties
  // the cache.
  expect(cached()).not.toEqual([])

  // Here both shells are one process, which the earlier one's stamp must not show.
  const lease = `state/storage-leases/${leases()[0]}`
  storage.write(lease, { ...storage.read(lease), process_birth: 'earlier' })
  const next = await storage.start(0)
  // The process is alive, but its birth no longer matches the one in the lease, so the lease
  // counts as that of an ended shell.
  expect(leases()).toEqual([])
  expect(await storage.command(next, 'resume')).toMatchObject({ ok: true, phase: 'running' })
  await isOver(next)
  expect([storage.phase(), cached()]).toEqual(['completed', []])
  next.runtime.quit()
  await next.hasEnded()
})

test('the end of a cleanup waits for an arm that has begun to move meanwhile', async () => {
  const { shell, cached, phase } = await openStorage({ stepMs: 100, names: MANY })
  await execute(shell)
  const guard = (active: boolean) => shell.window().options.onRequest('setQuitGuard', { active, reason: 'recording' })
  await guard(true)
  await vi.waitFor(() => expect(phase()).toBe('completed'), 20_000)
  // Gives a shell that ignores the guard time to go on; the count of backends below would then no
  // longer be 2.
  await new Promise((resolve) => setTimeout(resolve, 600))
  // The files are gone, yet the second backend, started during the cleanup, is still the one that
  // runs.
  expect([cached(), running(shell), shell.backends().length]).toEqual([[], 1, 2])
  await guard(false)
  await isOver(shell)
  // With the guard off the run can end, which takes one more backend: 3 started in all, 1 of them
  // alive.
  expect([running(shell), shell.backends().length]).toEqual([1, 3])
  shell.runtime.quit()
  await shell.hasEnded()
})

test('a worker that fails leaves a reason, a backend and the files that it may not touch', async () => {
  const storage = await openStorage()
  const { shell } = storage
  const data = join(shell.localRoot, 'precious')
  writeFileSync(data, '')
  const plan = { plan_id: 'plan', digest: DIGEST, expected_generation: 1, candidates: [{ zone: 'data', path: data }] }
  storage.write('state/storage-plans/plan.json', plan)
  await execute(shell)
  await isOver(shell)
  expect([storage.phase(), existsSync(data), running(shell)]).toEqual(['failed', true, 1])
  // The s flag lets the pattern run across line breaks between the message and the worker's
  // reason.
  expect(shell.log()).toMatch(/storage execution failed: .*This may not be cleaned up/s)

  await shell.window().options.onRequest('setQuitGuard', { active: true, reason: 'recording' })
  // The refusal arrives as an answer with ok: false and not as a rejected promise, because the
  // lifecycle catches what stops a run before it begins.
  expect(await execute(shell)).toMatchObject({ ok: false, error: expect.stringContaining('End the running work') })
  await shell.window().options.onRequest('setQuitGuard', { active: false })
  shell.runtime.quit()
  await shell.hasEnded()
})
