/*
 * Checks the view models of the episode list, its rows and the playback with real English texts
 * and no rendering. One set of three episodes serves most tests: the first is plain, the second
 * has an issue and a repair, and the third has a review flag but no task. Helpers fill in the
 * usual inputs, so each test names just what it changes. Expected strings are spelled out in full,
 * so a changed wording, separator or rounding shows up here as well.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { setLanguage, t } from '../../shared/i18n'
import {
  buildEpisodeList,
  buildEpisodeRow,
  buildPlayback,
  datasetEpisodes,
  type EpisodeFilter,
} from './datasetEpisodeViewModel'
import { presentReplay } from './datasetReplay'
import { episodesOf } from './dataViewModel'

// The expected strings are English, so the language is set before each test and does not depend on
// what ran earlier.
beforeEach(() => setLanguage('en'))

/**
 * Keyed by episode index, not by position in the list: this is the repair of 'pick'.
 */
const repairs = new Map([[1, { action: 'trim' as const, label: 'Trim', reason: 'Too long' }]])

const EPISODES = episodesOf({
  episodes: [
    { episode_index: 0, task_text: 'place', duration_s: 30.04 },
    { episode_index: 1, task_text: 'pick', duration_s: 31, issues: ['gap'] },
    { episode_index: 2, task_text: '', duration_s: 0, flags: ['review'] },
  ],
})

/**
 * The changes are spread last and win over the usual values, so `{ fps: null }` really passes null
 * on.
 */
function listOf(changes: Partial<Parameters<typeof buildEpisodeList>[0]> = {}) {
  const usual = {
    t,
    episodes: EPISODES,
    known: true,
    total: 3,
    repairs,
    filter: 'all' as const,
    taskFilter: '',
    fps: 30,
  }
  return buildEpisodeList({ ...usual, ...changes })
}

describe('the list of episodes', () => {
  // The task and the filter both have to match: 'place' has no repair, so the last case lists
  // nothing.
  test.each<{ filter: EpisodeFilter; taskFilter: string; shows: number[] }>([
    { filter: 'all', taskFilter: '', shows: [0, 1, 2] },
    { filter: 'review', taskFilter: '', shows: [1, 2] },
    { filter: 'repairable', taskFilter: 'pick', shows: [1] },
    { filter: 'repairable', taskFilter: 'place', shows: [] },
  ])('with $filter of "$taskFilter" has $shows', ({ shows, ...filters }) => {
    expect(listOf(filters).listed.map(({ episode_index }) => episode_index)).toEqual(shows)
  })

  test('counts within the chosen task, but sums up all', () => {
    const { summary, filters, tasks } = listOf({ taskFilter: 'pick' })
    // The durations 30.04, 31 and 0 add up to 61.04, rounded to 61 and split into 1m 01s. The two
    // reviews are one episode with an issue and one with a flag, although the task filter shows
    // just one of them.
    expect(summary).toBe('3 episodes · 1m 01s total · 30 FPS · 2 reviews')
    expect(filters.map(({ label }) => label)).toEqual(['All 1', 'Auto-repair 1', 'Review 1'])
    // The third episode's empty task gets no tab, since other episodes have named ones.
    expect(tasks).toEqual([
      { task: 'pick', count: 1 },
      { task: 'place', count: 1 },
    ])
  })

  test('says nothing of episodes that nobody has read', () => {
    // A dataset that merely gives a count still has a total, but its episodes stay unknown.
    const { known, episodes, total } = datasetEpisodes({ episode_count: 7 }, null, null)
    expect([known, total]).toEqual([false, 7])
    // Not known means placeholders instead of zeros, and neither filters nor tabs.
    const { summary, filters, tasks } = listOf({ known, episodes, total, fps: null })
    expect([summary, filters, tasks]).toEqual(['7 episodes · —m —s total · — FPS · — reviews', [], []])
  })

  test('offers one tab to name the task of episodes that have none', () => {
    // These two lack a duration as well, so the sum is unknown although the list itself is known.
    const episodes = episodesOf({ episodes: [{}, {}] })
    expect(listOf({ episodes }).tasks).toEqual([{ task: '', count: 2 }])
    expect(listOf({ episodes }).summary).toContain('—m —s')
  })
})

test('a row shows the picture of its camera, its repair, and no number without the backend’s', () => {
  // The two cameras come under differently spelled keys, and their relative addresses are joined
  // to the backend's base.
  const preview = { episodes: [{ episode_index: 1, thumbnail: { url: 'a' }, wristThumbnail: { url: 'b' } }] }
  const rowOf = (episode: (typeof EPISODES)[number]) =>
    buildEpisodeRow(episode, { t, preview, backendBaseUrl: 'https://host', repairs })
  expect(rowOf(EPISODES[1]!)).toMatchObject({
    id: 'Episode 2',
    pictures: { first: 'https://host/a', last: 'https://host/b' },
    quality: 'Anomaly',
    repair: { action: 'trim' },
  })
  // The preview has no entry for this episode, so both pictures are empty. The duration 30.04 is
  // rounded to a tenth, which prints as 30.
  expect(rowOf(EPISODES[0]!)).toMatchObject({ pictures: { first: '', last: '' }, duration: '30s', repair: null })
  const [unnumbered] = episodesOf({ episodes: [{ episode_id: 'x7' }] })
  expect(rowOf(unnumbered!)).toMatchObject({ id: 'x7', backendIndex: null, duration: '—s' })
})

describe('the playback', () => {
  // The replay's own fields are spread over the defaults, so a case can replace the running
  // status. Null stays null and stands for no replay.
  const playbackOf = (replay: object | null, series: object[] = []) =>
    buildPlayback({
      t,
      dataset: { fps: 30 },
      preview: { episodes: [{ episode_index: 0, state_series: series }] },
      backendBaseUrl: '',
      episode: EPISODES[0]!,
      frameMode: 'first',
      replay: presentReplay(replay && { replay_id: 'r', status: 'running', ...replay }, 30),
    })

  // Each case that is not followed breaks one condition: no replay, another episode, no completed
  // frame, a finished status, another dataset. An episode index given as text still matches.
  test.each([
    { replay: null, follows: false },
    { replay: { episode_index: 1, current_frame: 5, completed_frames: 6 }, follows: false },
    { replay: { episode_index: 0, current_frame: 0, completed_frames: 0 }, follows: false },
    { replay: { episode_index: '0', current_frame: 5, completed_frames: 6 }, follows: true },
    { replay: { episode_index: 0, current_frame: 5, completed_frames: 6, status: 'COMPLETED' }, follows: false },
    { replay: { dataset_id: 'other', episode_index: 0, current_frame: 5, completed_frames: 6 }, follows: false },
  ])('follows the arm of $replay: $follows', ({ replay, follows }) => {
    expect(playbackOf(replay).follow !== null).toBe(follows)
  })

  test('draws six curves, each over the whole height', () => {
    // Seven series go in to show that the last is left out. The first three cover a rising curve,
    // a flat one and a single value.
    const series = [[0, 5, 10], [3, 3], [1], [0], [0], [0], [0]].map((values, index) => ({ name: `j${index}`, values }))
    const { curves, frameCount } = playbackOf(null, series)
    expect([curves.length, frameCount]).toEqual([6, 3])
    // In the first curve, 5 is halfway between 0 and 10, so it lies at 324 across and 124 down,
    // the middle of the plot. The flat curve runs along the bottom, and one value draws no line.
    expect(curves.slice(0, 3).map(({ path }) => path)).toEqual([
      'M 46.0 226.0 L 324.0 124.0 L 602.0 22.0',
      'M 46.0 226.0 L 602.0 226.0',
      '',
    ])
  })
})
