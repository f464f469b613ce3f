/*
 * Feeds raw records, shaped as the backend sends them, through datasetRepairDiagnosis into the
 * view model, so the parser and the view model are tested together. A table settles which status
 * wins; the other tests follow episodes and frame counts into the plan, the summary and the
 * evidence. The expected texts are the English translations, so the language is set before each
 * test.
 */
import { beforeEach, expect, test } from 'vitest'
import { datasetRepairDiagnosis } from '../../shared/dataset'
import { setLanguage, t } from '../../shared/i18n'
import { buildDatasetRepairViewModel } from './datasetRepairViewModel'

beforeEach(() => setLanguage('en'))

/**
 * The changes are spread last, so a case can override any default, the total of 12 episodes
 * included.
 */
function repairOf(diagnosis: object | null, changes = {}) {
  return buildDatasetRepairViewModel({
    t,
    diagnosis: datasetRepairDiagnosis({ summary: { repair_diagnosis: diagnosis } }),
    loading: false,
    error: '',
    episodeTotal: 12,
    ...changes,
  })
}

// Loading and an error each outrank a repairable diagnosis, repairable outranks the status, and
// the status is matched whatever its case.
test.each([
  { diagnosis: { repairable: true }, changes: { loading: true }, status: 'loading' },
  { diagnosis: { repairable: true }, changes: { error: 'Unreachable' }, status: 'error' },
  { diagnosis: { repairable: true, status: 'unsupported' }, changes: {}, status: 'repairable' },
  { diagnosis: { repairable: false, status: 'Unsupported' }, changes: {}, status: 'unsupported' },
  { diagnosis: { status: 'repaired' }, changes: {}, status: 'repaired' },
  { diagnosis: { repairable: false }, changes: {}, status: 'healthy' },
  // Nothing was checked, so nothing has passed.
  { diagnosis: {}, changes: {}, status: 'none' },
  { diagnosis: null, changes: {}, status: 'none' },
])('$diagnosis with $changes is "$status"', ({ diagnosis, changes, status }) => {
  expect(repairOf(diagnosis, changes).integrity.status).toBe(status)
})

test('an episode that goes is not trimmed as well', () => {
  const { plan, summary, integrity, evidence } = repairOf({
    repairable: true,
    bad_episodes: [{ episode_index: 2, frame_count: 40, expected_frame_count: 300 }, { episode_index: 10 }],
    frame_mismatches: [
      { episode_index: 2, length: 90, target_length: 10 },
      { episode_index: 0, length: 310, target_length: 300 },
      { episode_index: 4, target_length: 300 },
      { episode_index: 5, length: 290, target_length: 300 },
    ],
    signals: { slow_loop_warnings: 2, dropped_frames: 3, other: 9 },
  })
  expect(plan.map(({ key, episodeLabel, reason }) => [key, episodeLabel, reason])).toEqual([
    ['remove-2', 'Episode 3', 'Only 40 frames; comparable episodes have about 300'],
    ['remove-10', 'Episode 11', 'Episode data is incomplete'],
    ['trim-0', 'Episode 1', 'Recorded as 310 frames; align to 300'],
    ['trim-4', 'Episode 5', 'Align to 300 frames'],
    ['trim-5', 'Episode 6', 'Recorded as 290 frames; align to 300'],
  ])
  // Two of 12 go, which leaves 10. Episode 2 takes its 40 frames with it and episode 0 loses 310 -
  // 300 = 10, together 50. Episode 10 has no count, episode 4 no length and episode 5 is under its
  // target, so they add 0.
  const values = ['12 episodes → 10 episodes', 'Remove 2 · trim 3', 'About 50 fewer frames']
  expect(summary.map(({ value }) => value)).toEqual(values)
  expect(integrity.title).toBe('5 automatically repairable episodes found')
  // The order is that of SIGNALS, not of the record, and a signal without an entry there is left
  // out.
  expect(evidence).toBe('Recording logs report 3 dropped frames, Collection loop delay warnings occurred 2 times')
})

test('what a repair will leave is not guessed', () => {
  // No frame count is given either, so the summary has no row for frames.
  const { summary } = repairOf({ repairable: true, bad_episodes: [{ episode_index: 0 }] }, { episodeTotal: null })
  expect(summary.map(({ value }) => value)).toEqual(['The backend validates the final result', 'Remove 1 · trim 0'])
})
