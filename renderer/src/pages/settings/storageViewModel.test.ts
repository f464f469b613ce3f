/*
 * Checks how the storage section turns backend records into views, and how the policy form is read
 * and written back. The helper view wraps plain objects as loaded parts, so each test states just
 * the fields it is about. Expected texts are English, with the language set once for the file.
 */
import { expect, test } from 'vitest'
import { setLanguage, t } from '../../shared/i18n'
import {
  buildSettingsStorageViewModel,
  GIB,
  storageActivityActive,
  storageBytesText,
  storagePlanSummary,
  storagePolicyPayload,
  storagePolicyTexts,
} from './storageViewModel'

setLanguage('en')

const part = (value: object) => ({
  value: { ...value },
  known: true,
  missing: false,
  warning: '',
  loading: false,
  // Rejects because building the view reads values and has no need to reload.
  reload: () => Promise.reject(),
})
/**
 * A null transaction becomes an empty record, which has no id and therefore gives no transaction
 * view.
 */
const view = (overview: object, transaction: object | null = null, policy: object = {}, error = '') =>
  buildSettingsStorageViewModel({
    parts: {
      overview: { ...part(overview), warning: error },
      policy: part(policy),
      transaction: part(transaction ?? {}),
    },
    plan: null,
    exports: [],
    translate: t,
  })

test('sizes', () => {
  // 1,048,575 bytes is just under 1024 KiB, so the unit stays KiB and rounding then yields 1024.
  // The largest value stays in TiB because there is no further unit.
  const sizes = [0, 1023, 1024, 10_240, 1_048_575, 'x', 3000 * 1024 ** 4]
  expect(sizes.map(storageBytesText)).toEqual(['0 B', '1023 B', '1.0 KiB', '10 KiB', '1024 KiB', '0 B', '3000 TiB'])
})

// Blocking a cleanup and looking again are separate matters: a paused or failed transaction blocks
// but has nothing to wait for. A completed one can be rolled back only with a cleanup receipt, and
// a rolled back one not even then. An empty phase counts as unfinished.
test.each([
  { phase: 'copying', commands: ['pause'], blocks: true, polls: true },
  { phase: 'switching', commands: ['rollback'], blocks: true, polls: true },
  { phase: 'paused', commands: ['resume', 'rollback'], blocks: true, polls: false },
  { phase: 'failed', commands: ['resume', 'rollback'], blocks: true, polls: false },
  { phase: 'completed', commands: [], blocks: false, polls: false },
  {
    phase: 'completed',
    receipt: '/state/cleanup-receipts/a.json',
    commands: ['rollback'],
    blocks: false,
    polls: false,
  },
  { phase: 'rolled_back', receipt: '/state/cleanup-receipts/a.json', commands: [], blocks: false, polls: false },
  { phase: 'rolling_back', commands: [], blocks: true, polls: true },
  { phase: '', commands: [], blocks: true, polls: false },
])('a transaction that is "$phase" allows $commands', ({ phase, receipt, commands, blocks, polls }) => {
  const record = { transaction_id: 'a', phase, switch_receipt_path: receipt }
  const { transaction, cleanupDisabledReason } = view({}, record)
  const can = { pause: transaction?.canPause, resume: transaction?.canResume, rollback: transaction?.canRollback }
  expect(Object.entries(can).flatMap(([name, possible]) => (possible ? [name] : []))).toEqual(commands)
  expect(cleanupDisabledReason !== '').toBe(blocks)
  expect(storageActivityActive({}, record, {})).toBe(polls)
})

test('a disk warns below its reserve, and a workflow that has the storage to itself blocks a cleanup', () => {
  // 5 percent of 100 GiB is a reserve of 5 GiB, and 4 GiB free is below it. The second zone has a
  // name without a translation and no sizes, so it shows its own id and zero files.
  const overview = {
    volumes: { '/': { capacity_bytes: 100 * GIB, free_bytes: 4 * GIB } },
    zones: { cache: { root: '/c', logical_bytes: GIB, file_count: 2 }, product_store: { root: '/p' } },
    leases: [{ mode: 'exclusive', zones: ['cache'] }],
  }
  const { volumes, zones, cleanupDisabledReason } = view(overview, null, { reserve_ratio: 0.05 })
  expect(volumes[0]).toMatchObject({ percentUsed: 96, managed: '1.0 GiB', reserve: '5.0 GiB' })
  expect(volumes[0]?.warning).not.toBe('')
  expect(zones.map(({ label, state, files }) => [label, state, files])).toEqual([
    ['Cache', 'In use', '2 files'],
    ['product_store', 'Available', '0 files'],
  ])
  expect(cleanupDisabledReason).toMatch(/exclusive workflow/)
})

test('a plan lists ten items and counts the rest', () => {
  // Index 0 goes to logs and the other eleven to cache, which also fixes the order of the
  // breakdown.
  const candidates = Array.from({ length: 12 }, (_, index) => ({
    zone: index ? 'cache' : 'logs',
    path: `/${index}`,
    size: 1024,
  }))
  const summary = storagePlanSummary({ candidates }, t)
  expect(summary).toMatchObject({ totalBytes: '12 KiB', itemCount: 12, remainingItemCount: 2 })
  expect(summary.items).toHaveLength(10)
  expect(summary.breakdown.map(({ label, count }) => [label, count])).toEqual([
    ['Logs', 1],
    ['Cache', 11],
  ])
  // Without candidates the count is taken from the plan's own file_count.
  expect(storagePlanSummary({ file_count: 7 }, t)).toMatchObject({ itemCount: 7, breakdown: [] })
})

test('what is typed into the policy stays, and an emptied field means its normal value', () => {
  const stored = { reserve_ratio: 0.1, minimum_reserve_bytes: 2 * GIB, zone_warning_bytes: { cache: 3 * GIB } }
  // An emptied text must survive here, since falling back to the normal value while typing would
  // refill the field.
  const texts = storagePolicyTexts(stored, { logsGiB: '', tempGiB: '-4' })
  expect(texts).toMatchObject({
    reservePercent: '10',
    minimumReserveGiB: '2',
    cacheGiB: '3',
    logsGiB: '',
    tempGiB: '-4',
  })
  // Empty logs become the normal half GiB, negative temp becomes 0, and diagnostics, neither
  // stored nor typed, has its normal 1 GiB.
  expect(storagePolicyPayload(texts)).toEqual({
    reserve_ratio: 0.1,
    minimum_reserve_bytes: 2 * GIB,
    zone_warning_bytes: { cache: 3 * GIB, logs: GIB / 2, diagnostics: GIB, temp: 0 },
  })
})
