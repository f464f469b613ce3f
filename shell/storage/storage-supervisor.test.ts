/*
 * Drives the supervisor over real JSON records in a temporary folder, while the worker and the
 * backend are plain functions that note what was called. They share one list of steps, so a test
 * can check the order in which backend, worker and manifest were touched. The fake worker writes
 * the records that the supervisor reads next, and a test spoils one field of them or one backend
 * start. Afterwards the manifest and the leases are read back from disk, since a failed proposal
 * must leave neither a new generation nor a claim.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import type { JsonRecord } from '../../contract/webui'
import { temporaryFolder } from '../started-shell.fixture'
import { createStorageSupervisor } from './storage-supervisor'

/**
 * Requested in lower case but stored in the plan in upper case, so a run gets through only while
 * the comparison of digests ignores case.
 */
const DIGEST = 'd'.repeat(64)

/** A supervisor on real records, whose worker proposes another manifest and whose backend is in the test's hand. */
function open({
  candidate = {},
  transaction = {},
  starts = [true, true],
}: {
  candidate?: JsonRecord
  transaction?: JsonRecord
  /** Whether each start of the backend succeeds; the first one is beside the worker. */
  starts?: boolean[]
}) {
  const folder = temporaryFolder()
  const place = (...path: string[]) => join(folder, ...path)
  const write = (path: string, content: unknown) => {
    mkdirSync(dirname(place(path)), { recursive: true })
    writeFileSync(place(path), JSON.stringify(content))
  }
  const read = (path: string) => JSON.parse(readFileSync(place(path), 'utf8'))
  write('manifest.json', { schema: 2, generation: 4, roots: { cache: '/old' } })
  write('storage-plans/plan.json', { plan_id: 'plan', digest: DIGEST.toUpperCase(), manifest_generation: 4 })

  const steps: string[] = []
  const supervisor = createStorageSupervisor({
    manifestPath: place('manifest.json'),
    stateRoot: folder,
    runtimePython: 'python',
    backendRoot: folder,
    env: {},
    processBirth: async () => 'birth',
    stopBackend: async () => void steps.push('stop'),
    async startBackend() {
      // Uses the list up from the front, and a start beyond its end succeeds. With `[true, false,
      // true]` the start beside the worker works, the one on the new root fails and the recovery
      // works.
      const ready = starts.shift() ?? true
      steps.push(ready ? 'start' : 'start fails')
      return { ready, error: ready ? null : 'unhealthy' }
    },
    async runWorker(_command, args) {
      // The third argument is the command, so the list shows `execute` or `rollback`.
      steps.push(args[2]!)
      const files = 'storage-transactions/plan'
      // The test's fields come last and therefore win: `{ generation: 6 }` replaces the valid 5,
      // which follows the manifest's 4.
      const next = { schema: 2, generation: 5, active_transaction_id: 'plan', roots: { cache: '/new' }, ...candidate }
      write(`${files}/candidate.json`, next)
      write(`${files}/receipt.json`, { transaction_id: 'plan', plan_digest: DIGEST })
      write(`${files}/transaction.json`, {
        transaction_id: 'plan',
        plan_digest: DIGEST,
        phase: args[2] === 'rollback' ? 'rolled_back' : 'switching',
        manifest_candidate_path: place(files, 'candidate.json'),
        switch_receipt_path: place(files, 'receipt.json'),
        ...transaction,
      })
      return { stdout: '', stderr: '' }
    },
    signal: new AbortController().signal,
    applyManifest({ roots }) {
      const { cache } = roots as { cache: string }
      // Thrown before the step is noted, so a refused root leaves no `use` entry in the list.
      if (cache === '/unusable') throw new Error('storage manifest root is invalid: cacheRoot')
      steps.push(`use ${cache}`)
    },
    log: () => {},
  })
  return {
    steps,
    run: () => supervisor.execute({ planId: 'plan', digest: DIGEST }, () => {}),
    generation: () => read('manifest.json').generation,
    phase: () => read('storage-transactions/plan/transaction.json').phase,
    backup: () => read('storage-transactions/plan/manifest-before-switch.json').generation,
    leases: () => readdirSync(place('storage-leases')),
  }
}

test('what the worker has moved comes into use once the backend works with it', async () => {
  const storage = open({})
  expect(await storage.run()).toMatchObject({ phase: 'completed' })
  // The first start is the one beside the worker. The second stop lets the backend come back on
  // the new root.
  expect(storage.steps).toEqual(['stop', 'execute', 'start', 'stop', 'use /new', 'start'])
  expect([storage.generation(), storage.backup(), storage.phase(), storage.leases()]).toEqual([5, 4, 'completed', []])
})

/**
 * The old root is in use again before the worker rolls back, and the backend starts only after
 * that.
 */
const TAKEN_BACK = ['stop', 'use /old', 'rollback', 'start']

test.each([
  {
    what: 'makes the backend fail',
    given: { starts: [true, false, true] },
    error: 'unhealthy',
    steps: ['use /new', 'start fails', ...TAKEN_BACK],
  },
  {
    what: 'names an unusable root',
    given: { candidate: { roots: { cache: '/unusable' } } },
    error: 'storage manifest root is invalid',
    steps: TAKEN_BACK,
  },
  {
    what: 'skips a generation',
    given: { candidate: { generation: 6 } },
    error: 'manifest candidate generation is invalid',
    steps: ['start'],
  },
  {
    what: 'lies elsewhere',
    given: { transaction: { manifest_candidate_path: '/etc/manifest.json' } },
    error: 'storage transaction candidate escaped its transaction directory',
    steps: ['start'],
  },
  {
    what: 'comes in an odd phase',
    given: { transaction: { phase: 'odd' } },
    error: 'storage worker stopped in phase odd',
    steps: ['start'],
  },
])('a proposal that $what leaves the storage as it was, with a backend', async ({ given, error, steps }) => {
  const storage = open(given)
  await expect(storage.run()).rejects.toThrow(error)
  // The first four steps are common to all cases. Where only `start` follows, the proposal was
  // refused before the manifest was written, so there is nothing to roll back.
  expect(storage.steps).toEqual(['stop', 'execute', 'start', 'stop', ...steps])
  expect([storage.generation(), storage.leases()]).toEqual([4, []])
})
