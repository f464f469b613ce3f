/*
 * Checks the view model of the overview as plain input and output, without rendering. Each test
 * overrides a few of the otherwise empty resources and compares the finished English texts,
 * covering the choice of the last project, the counts, the cloud states, run times and account
 * values.
 */
import { expect, test } from 'vitest'
import { setLanguage, t } from '../../shared/i18n'
import { buildOverviewDashboardViewModel } from './overviewDashboardViewModel'

setLanguage('en')

/**
 * Empty but already read answers: undefined would stand for a read under way and null for a failed
 * status.
 */
const NOTHING = { projects: [], activeProject: {}, setup: {}, account: {}, workflowStatus: {} }
/**
 * Months count from 0, so this is 20 May 2026 at 18:00 local time. The runs below lie in 2025 and
 * are therefore told with a date, not as today.
 */
const now = new Date(2026, 4, 20, 18, 0)
const overview = (resources: Partial<Record<keyof typeof NOTHING, unknown>>) =>
  buildOverviewDashboardViewModel({ ...NOTHING, ...resources }, { t, language: 'en', now })

// An empty id in the last case differs from null: the project is there to be shown, but cannot be
// opened.
test.each([
  { what: 'nothing', listed: [], active: {}, last: null },
  { what: 'an active project that the list lacks', listed: [{ id: 'a' }], active: { id: 'b' }, last: 'b' },
  { what: 'no active project', listed: [{ id: 'a' }, { id: 'b' }], active: {}, last: 'a' },
  { what: 'a project that cannot be opened', listed: [{ name: 'Old' }], active: {}, last: '' },
])('with $what, the last project is $last', ({ listed, active, last }) => {
  const { recentProject, stats } = overview({ projects: listed, activeProject: active })
  expect(recentProject?.id ?? null).toBe(last)
  expect(stats?.projects).toBe(listed.length)
})

// The same project is listed twice, so 2 datasets add up to 4, while a model count of -1 is taken
// as 0 in both the chip and the sum.
test.each([
  { purpose: 'ai_training', chips: ['Datasets 2', 'Models 0'] },
  { purpose: 'action_playback', chips: ['Actions 3'] },
  { purpose: 'remote_teleop', chips: [] },
])('a project for $purpose holds $chips', ({ purpose, chips }) => {
  const project = { id: 'a', project_type: purpose, dataset_count: 2, model_count: -1, action_count: 3 }
  const { recentProject, stats } = overview({ projects: [project, project] })
  expect(recentProject).toMatchObject({ purpose, chips, lastOpened: 'Last opened —' })
  expect(stats).toEqual({ projects: 2, datasets: 4, models: 0 })
})

/**
 * The services come in a fixed order: training first, inference second.
 */
const training = (workflowStatus: unknown) => overview({ workflowStatus }).cloudAccount.services[0]

// The odd spellings check that case, hyphens and outer spaces do not matter. An unlisted state
// keeps its own trimmed text, and 'constructor' must not be found through the prototype of the
// table.
test.each([
  { status: 'running', shown: 'Running', tone: 'warn' },
  { status: 'Damped-Hold', shown: 'Damped hold', tone: 'warn' },
  { status: 'queued', shown: 'Pending', tone: 'warn' },
  { status: 'Failed ', shown: 'Error', tone: 'bad' },
  { status: 'success', shown: 'Completed', tone: 'neutral' },
  { status: ' In Progress', shown: 'In Progress', tone: 'neutral' },
  { status: 'constructor', shown: 'constructor', tone: 'neutral' },
  { status: '', shown: 'Idle', tone: 'neutral' },
])('the cloud state "$status" reads $shown', ({ status, shown, tone }) => {
  const snapshot = { known: true, status, updated_at: '' }
  expect(training({ cloudTraining: snapshot })).toMatchObject({
    statusLabel: shown,
    statusTone: tone,
    detail: 'Latest status available',
  })
})

test('a cloud service that could not be asked is not called idle', () => {
  // This snapshot lacks known: true, so its 'running' is not believed. A null answer for the whole
  // status is the different case of a failed read.
  expect(training({ cloud_training: { status: 'running' } })).toMatchObject({
    statusLabel: 'Idle',
    detail: 'No active training task',
  })
  expect(training(null)).toMatchObject({ statusLabel: 'Unavailable', detail: '' })
})

/**
 * Without a zone the time is parsed as local, so the expected clock text does not hang on where
 * the tests run.
 */
const at = (time: string) => `2025-05-20T${time}`

// 59.4 seconds round to 0:59, 0.3 seconds are lifted to 0:01, and equal times give no duration at
// all. An error message counts only with a failed status, not with 'done'.
test.each([
  { run: { started_at: at('10:00:00'), finished_at: at('11:02:05') }, meta: / · Ran for 1:02:05$/ },
  { run: { started_at: at('10:00:00.000'), finished_at: at('10:00:59.400') }, meta: / · Ran for 0:59$/ },
  { run: { started_at: at('10:00:00.000'), finished_at: at('10:00:00.300') }, meta: / · Ran for 0:01$/ },
  { run: { started_at: at('10:00:00'), finished_at: at('10:00:00') }, meta: /^Last run May 20, 10:00\sAM$/ },
  { run: {}, meta: /^$/ },
  { run: { status: 'Failed ', error_message: 'No GPU', finished_at: at('10:00:00') }, meta: /^No GPU$/ },
  { run: { status: 'done', error_message: 'No GPU' }, meta: /^$/ },
])('a cloud run $run is told as $meta', ({ run, meta }) => {
  const snapshot = { known: true, model_id: 'm1', robot_type: 'so101_follower', ...run }
  const inference = overview({ workflowStatus: { cloud_inference: snapshot } }).cloudAccount.services[1]
  expect(inference).toMatchObject({ detail: 'm1 · SO101', meta: expect.stringMatching(meta) })
})

// Raw amounts are converted: 68493 shows as 100 credits. The remaining credits may be negative or
// a numeric string, while used credits and hours must be real numbers from 0 up.
test.each([
  { account: {}, shown: ['Unavailable', 'Unavailable', 'Unavailable'] },
  {
    account: { creditsRemaining: 6849300, credits_used: 68493, total_hours: 12 },
    shown: ['10,000 credits', '100 credits', '12.0 hours'],
  },
  {
    account: { credits_remaining: ' -68493 ', credits_used: '68493', total_hours: -1 },
    shown: ['-100 credits', 'Unavailable', 'Unavailable'],
  },
  { account: { credits_remaining: -1, credits_used: 0 }, shown: ['0 credits', '0 credits', 'Unavailable'] },
  { account: { credits_remaining: ' ' }, shown: ['Unavailable', 'Unavailable', 'Unavailable'] },
])('the account $account shows $shown', ({ account, shown }) => {
  expect(overview({ account }).cloudAccount.accountRows.map(({ value }) => value)).toEqual(shown)
})
