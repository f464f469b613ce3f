/*
 * Exercises the supervisor of product downloads with fake timers and a service whose outcome the
 * test decides. A test announces an update, starts the download, changes the progress record, lets
 * time pass and then settles the download, comparing snapshots on the way. The order matters: a
 * download needs a checked update, and applying needs a staged one.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { JsonRecord } from '../../contract/webui'
import { createProductUpdateSupervisor } from './product-update-supervisor'

const UPDATE = { update_available: true, release_digest: 'new', product_version: '2.0.0' }

/** A supervisor whose downloads and progress records are in the test's hand. */
function open() {
  // Gets one entry per started download, so stages[1] settles the second one.
  const stages: { end: (record: JsonRecord) => void; fail: (error: Error) => void }[] = []
  const changes: JsonRecord[] = []
  // Stopping is only counted and does not settle the download. A test that expects a stop must
  // then call fail itself, as an ended process would.
  const hand = { progress: null as JsonRecord | null, killed: 0 }
  const supervisor = createProductUpdateSupervisor({
    service: {
      stageAsync() {
        const completion = new Promise<JsonRecord>((end, fail) => stages.push({ end, fail }))
        return { stop: () => (hand.killed += 1), completion }
      },
    },
    progressFile: '/progress',
    readProgress: () => hand.progress,
    onChange: (snapshot) => changes.push(snapshot),
    pollIntervalMs: 500,
  })
  return { supervisor, stages, changes, hand }
}

// The fake timers also replace Date, which lets a test move the clock without running any timers.
beforeAll(() => void vi.useFakeTimers())
afterAll(() => void vi.useRealTimers())
/**
 * Two seconds cover four polls of 500 ms, and the async variant lets settled promises run their
 * callbacks too.
 */
const later = () => vi.advanceTimersByTimeAsync(2000)

test('a download is followed from phase to phase and can then be applied', async () => {
  const { supervisor, stages, changes, hand } = open()
  expect(() => supervisor.startDownload()).toThrow('No checked Product update is available')
  supervisor.setChecked(UPDATE)
  expect(supervisor.startDownload()).toMatchObject({ update_phase: 'downloading', downloading: true })
  // A second start during a download is ignored, so the service is asked once.
  supervisor.startDownload()
  expect(stages).toHaveLength(1)

  const seen = changes.length
  // Progress about another release must not reach the page, hence no new change.
  hand.progress = { release_digest: 'other', phase: 'expanding' }
  await later()
  expect(changes).toHaveLength(seen)
  hand.progress = { release_digest: 'new', phase: 'verifying', percent: 70 }
  await later()
  expect(changes.at(-1)).toMatchObject({ update_phase: 'verifying', progress: hand.progress })
  expect(() => supervisor.markApplying()).toThrow('No staged Product Release is ready to apply')

  stages[0]!.end({ release_digest: 'new' })
  await later()
  expect(changes.at(-1)).toMatchObject({
    update_phase: 'ready',
    staged_release_digest: 'new',
    progress: { phase: 'ready', state: 'ready', percent: 100 },
    actions: { can_check: true, can_download: false, can_apply: true },
  })
  // Checking the same release again keeps what is staged. A different digest discards it, and the
  // first release then has to be downloaded anew.
  supervisor.setChecked(UPDATE)
  expect(supervisor.snapshot()).toMatchObject({ update_phase: 'ready' })
  supervisor.setChecked({ ...UPDATE, release_digest: 'newer' })
  expect(supervisor.snapshot()).toMatchObject({ update_phase: 'available', staged: false })

  supervisor.setChecked(UPDATE)
  supervisor.startDownload()
  stages[1]!.end({ release_digest: 'new' })
  await later()
  expect(supervisor.markApplying()).toBe('new')
  expect(supervisor.snapshot()).toMatchObject({ update_phase: 'applying', actions: { can_check: false } })
  supervisor.setChecked({ update_available: false })
  expect(supervisor.snapshot()).toMatchObject({ update_phase: 'current', staged: false, progress: null })
})

test('a download in which nothing moves any more is ended, and says so', async () => {
  const { supervisor, stages, hand } = open()
  supervisor.setChecked(UPDATE)
  supervisor.startDownload()
  // Four steps of two minutes make eight minutes without a stop, because each new percentage
  // restarts the wait. After the last one, two minutes of silence are still tolerated and four are
  // not.
  for (let percent = 1; percent < 5; percent += 1) {
    hand.progress = { release_digest: 'new', phase: 'downloading', percent }
    await vi.advanceTimersByTimeAsync(2 * 60_000)
  }
  expect(hand.killed).toBe(0)
  await vi.advanceTimersByTimeAsync(2 * 60_000)
  expect(hand.killed).toBe(1)
  // The snapshot must name the timeout as the cause, not the message of the ended process.
  stages[0]!.fail(new Error('killed'))
  await later()
  expect(supervisor.snapshot()).toMatchObject({
    update_phase: 'failed',
    error_name: 'system.update.request_timeout',
    actions: { can_download: true },
  })
})

test.each([
  { phase: null, minutes: 3, errorName: 'system.update.request_timeout' },
  // A record about another release is a sign of life, but none of progress.
  { phase: 'elsewhere', minutes: 3, errorName: 'system.update.request_timeout' },
  { phase: 'expanding', minutes: 30, errorName: 'system.request.timeout' },
])('an updater that falls silent at $phase has $minutes minutes, in which no sleep counts', async (given) => {
  const { phase, minutes, errorName } = given
  const { supervisor, stages, hand } = open()
  supervisor.setChecked(UPDATE)
  supervisor.startDownload()
  if (phase) hand.progress = { release_digest: phase === 'elsewhere' ? 'other' : 'new', phase }
  // With 3 minutes: two pass, the clock jumps eight hours as after a sleep, and 30 seconds follow.
  // That counts as 2.5 minutes, so nothing is stopped; another 60 seconds make 3.5 and exceed the
  // limit.
  await vi.advanceTimersByTimeAsync((minutes - 1) * 60_000)
  vi.setSystemTime(Date.now() + 8 * 60 * 60_000)
  await vi.advanceTimersByTimeAsync(30_000)
  expect(hand.killed).toBe(0)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(hand.killed).toBe(1)
  stages[0]!.fail(new Error('killed'))
  await later()
  expect(supervisor.snapshot()).toMatchObject({ update_phase: 'failed', error_name: errorName })
})

test.each([
  {
    what: 'fails',
    error: 'No space',
    settle: (stage: ReturnType<typeof open>['stages'][0]) => stage.fail(new Error('No space')),
  },
  {
    what: 'brings another release',
    error: 'Product update staging returned an unexpected release digest',
    settle: (stage: ReturnType<typeof open>['stages'][0]) => stage.end({ release_digest: 'other' }),
  },
])('a download that $what leaves nothing to apply, and shows how far it came', async ({ error, settle }) => {
  const { supervisor, stages, hand } = open()
  supervisor.setChecked(UPDATE)
  supervisor.startDownload()
  // No time passes between this record and the end of the download, so the 40 percent must be
  // picked up without waiting for a regular poll.
  hand.progress = { release_digest: 'new', phase: 'downloading', percent: 40 }
  settle(stages[0]!)
  await later()
  expect(supervisor.snapshot()).toMatchObject({
    update_phase: 'failed',
    error,
    downloading: false,
    staged: false,
    progress: { percent: 40 },
    actions: { can_download: true, can_apply: false },
  })
})
