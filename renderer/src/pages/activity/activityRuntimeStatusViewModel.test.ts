/*
 * Checks what the status bar says about the arm and when it offers a stop. A helper builds a
 * resting, connected and confirmed arm, and the table rows change single inputs to show which of
 * them wins. The playback tests cover the progress text alone and then its place among the
 * details.
 */
import { beforeAll, expect, test } from 'vitest'
import { readActionJob } from '../../shared/arms/actionJob'
import { readActionRuntime } from '../../shared/arms/actionRuntime'
import { setLanguage, t } from '../../shared/i18n'
import { buildActivityRuntimeStatusViewModel, playbackProgress } from './activityRuntimeStatusViewModel'

// The expected titles and labels are English texts, so the language must be set before the tests
// run.
beforeAll(() => setLanguage('en'))

type Input = Parameters<typeof buildActivityRuntimeStatusViewModel>[0]

/**
 * A null state stands for a runtime that was never read. States other than `idle` are made busy,
 * and `input` is spread last so that a case can override the defaults, `runtime` included.
 */
const status = (machine_state: string | null, input: Partial<Input> = {}) =>
  buildActivityRuntimeStatusViewModel({
    runtime: machine_state ? readActionRuntime({ machine_state, busy: machine_state !== 'idle' }) : null,
    confirmed: true,
    loading: false,
    wasAtWork: false,
    readiness: 'connected',
    setupDone: true,
    startKind: null,
    recording: false,
    job: null,
    actionName: 'Wave',
    t,
    ...input,
  })

// Null in the last column means no stop button, which here takes a confirmed idle arm with nothing
// being started. Work known from before keeps the stop during loading, and `recording` keeps its
// own label while the arm is stopping.
test.each<[string | null, Partial<Input>, string, string | null]>([
  ['idle', {}, 'Arm ready', null],
  ['idle', { readiness: 'disconnected' }, 'Arm disconnected', null],
  ['idle', { readiness: 'unavailable' }, 'Action runtime unavailable', null],
  ['idle', { loading: true }, 'Loading…', null],
  [null, { loading: true, wasAtWork: true }, 'Loading…', 'Stop current action'],
  ['idle', { startKind: 'playback' }, 'Preparing action playback', 'Stop current action'],
  ['preparing', {}, 'Preparing', 'Stop current action'],
  ['recording', {}, 'Recording', 'Stop recording'],
  ['playing_back', {}, 'Playing back', 'Stop'],
  ['homing', {}, 'Homing…', 'Stop current action'],
  ['busy', {}, 'Running', 'Stop current action'],
  ['stopping', {}, 'Stopping', 'Stop current action'],
  ['stopping', { recording: true }, 'Stopping', 'Stop recording'],
  // Nothing that was not confirmed just now takes the stop away, or calls the arm ready.
  ['idle', { confirmed: false }, 'Action runtime unavailable', 'Stop'],
  [null, { confirmed: false }, 'Action runtime unavailable', 'Stop'],
  ['stopping', { confirmed: false }, 'Stopping', 'Stop current action'],
])('%s with %j says "%s" and offers "%s"', (state, input, title, stopLabel) => {
  const shown = status(state, input)
  expect(shown).toMatchObject({ title, stopLabel })
  // Ties the good tone to readiness in both directions: another title with that tone fails as
  // well.
  expect(shown.tone === 'good').toBe(title === 'Arm ready')
})

// The remaining time is rounded up, so 11.2 shows as 12. A missing limit or round count shows as
// 0, but a timed playback without remaining time, or a job without a mode, gives no text. The mode
// is matched whatever its case, and rounds are read from either field name.
test.each([
  [
    { mode: 'timed', remaining_s: 11.2, duration_limit_s: 30, rounds: 2 },
    'Remaining 12s / Time limit 30s · Rounds completed 2',
  ],
  [{ mode: 'timed', remaining_s: 0 }, 'Remaining 0s / Time limit 0s · Rounds completed 0'],
  [{ mode: 'timed' }, ''],
  [{ mode: 'Continuous', rounds_completed: 3 }, 'Rounds completed 3'],
  [{ remaining_s: 4, rounds: 1 }, ''],
])('the playback %j has come so far: "%s"', (job, progress) => {
  expect(playbackProgress(readActionJob(job), t)).toBe(progress)
})

test('a playback tells what it plays and how it will end', () => {
  const shown = status('playing_back', { job: readActionJob({ mode: 'continuous', rounds: 1 }) })
  // The order matters: the name of the action comes first, then the progress.
  expect(shown.details).toEqual(['Playing「Wave」', 'Rounds completed 1'])
  expect(shown.body).toBe('The action loops; Stop halts it and homes automatically.')
})
