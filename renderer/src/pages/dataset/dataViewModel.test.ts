/*
 * Checks the functions that turn the backend's loosely shaped dataset, episode and job records
 * into what the screen shows. The cases feed in partial or malformed records and compare texts,
 * orders, keys and fallbacks. Cards and merge items are built with the real translator, so the
 * language is fixed before each test.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { setLanguage, t } from '../../shared/i18n'
import { datasetListItems } from '../../shared/readDatasets'
import {
  buildDatasetCards,
  datasetMergeModalItems,
  datasetMergePreviewTotals,
  datasetTaskBreakdownOf,
  diagnosticTexts,
  episodesOf,
  hfJobPercent,
  hfUploadJobRepoUrl,
  huggingFaceRepoName,
  recoverableHfUploadJob,
  uniqueDatasetName,
} from './dataViewModel'

beforeEach(() => setLanguage('en'))

const cardOf = (dataset: object) => buildDatasetCards([{ ...dataset }], t)[0]!

// A list entry that is no record becomes an empty one, and the list may be nested two levels down.
// In the last case items is present but null, and the datasets beside it are not used instead.
test.each([
  { payload: { datasets: [{ id: 'a' }, 7] }, items: [{ id: 'a' }, {}] },
  { payload: { datasets: { items: [{ id: 'a' }] } }, items: [{ id: 'a' }] },
  { payload: { datasets: { datasets: { items: [{ id: 'a' }] } } as object }, items: [{ id: 'a' }] },
  { payload: { items: null, datasets: [{ id: 'a' }] }, items: undefined },
])('the list of $payload is $items', ({ payload, items }) => {
  expect(datasetListItems(payload)).toEqual(items)
})

describe('a card', () => {
  test('stands newest first, and keeps the order of equals', () => {
    // Nine o'clock stands once as text and once as milliseconds, which must count as equal. The
    // two datasets without a usable time come last in their given order, and the one without an id
    // is keyed by its sorted place, 4.
    const datasets = [
      { id: 'none' },
      { id: 'nine', created_at: '2026-11-26T09:00:00Z' },
      { id: 'ten', createdAt: '2026-11-26T10:00:00Z' },
      { id: 'also nine', created_at: Date.parse('2026-11-26T09:00:00Z') },
      { name: 'unreadable', created_at: 'yesterday' },
    ]
    const keys = ['ten', 'nine', 'also nine', 'none', 'dataset-row-4']
    expect(buildDatasetCards(datasets, t).map(({ key }) => key)).toEqual(keys)
  })

  test('shows what is unknown as unknown, not as none', () => {
    // Absent counts give a dash, whereas a known count of 0 episodes is shown as 0.
    expect(cardOf({})).toMatchObject({ id: '', name: '—', stats: '— tasks · — episodes', updated: '', owner: '' })
    expect(cardOf({ episode_count: 0, task_count: 2 }).stats).toBe('2 tasks · 0 episodes')
    expect(cardOf({ updated_at: 'soon' }).updated).toBe('soon')
  })

  test('tells a failed build, damage and the state of an upload', () => {
    expect(cardOf({ status: 'ERROR' }).errorText).toContain('Build incomplete')
    expect(cardOf({ summary: { repair_diagnosis: { repairable: true } } }).corrupted).toBe(true)
    const shareOf = (status: string) => cardOf({ hf_upload: { status, progress_percent: 40 } }).share
    expect(shareOf('Uploading')).toEqual({ active: true, succeeded: false, percent: 40 })
    expect(shareOf('ready')).toMatchObject({ active: false, succeeded: true })
    expect(shareOf('failed')).toMatchObject({ active: false, succeeded: false })
  })

  // In the first case 12.5 seconds round to 13. In the second, 1500 frames / 5 episodes / 30 fps
  // make 10 seconds; in the third, about 0.1 second is lifted to 1. With 0 episodes no mean can be
  // formed, and the query stays empty.
  test.each([
    {
      dataset: { task_text: 'pick it', summary: { collection_config: { num_episodes: 10, episode_duration_s: 12.5 } } },
      query: 'task=pick+it&episodes=10&duration=13',
    },
    { dataset: { episode_count: 5, frame_count: 1500, fps: 30 }, query: 'episodes=5&duration=10' },
    { dataset: { episode_count: 3, frame_count: 10, fps: 30 }, query: 'episodes=3&duration=1' },
    { dataset: { episode_count: 0, frame_count: 10, fps: 30 }, query: '' },
  ])('records again with "$query"', ({ dataset, query }) => {
    expect(cardOf(dataset).reRecordQuery).toBe(query)
  })
})

test.each([
  { wished: 'Demo', free: 'Demo_3' },
  { wished: ' ', free: 'dataset_repaired' },
  { wished: 'only-id', free: 'only-id_2' },
  { wished: 'New', free: 'New' },
])('a dataset that wants to be called "$wished" becomes "$free"', ({ wished, free }) => {
  // 'Demo' collides with 'demo' and 'Demo_2' with 'DEMO_2', which leaves 'Demo_3'. A dataset
  // without a name is known by its id, so 'only-id' is taken as well.
  const datasets = [{ dataset_name: 'demo' }, { dataset_name: 'DEMO_2' }, { dataset_id: 'only-id' }]
  expect(uniqueDatasetName(wished, datasets)).toBe(free)
})

// An issue outweighs a good quality. A flag without a readable text counts for nothing, so the
// last case stays clear.
test.each([
  { episode: { quality: 'good', issues: ['gap'] }, quality: 'anomaly' },
  { episode: { quality: 'WARN' }, quality: 'review' },
  { episode: { flags: ['review'] }, quality: 'review' },
  { episode: { quality: 'normal' }, quality: 'normal' },
  { episode: { flags: [{}] }, quality: 'clear' },
])('the quality of $episode is "$quality"', ({ episode, quality }) => {
  expect(episodesOf({ episodes: [episode] })[0]!.qualityKey).toBe(`data.quality.${quality}`)
})

test('an episode without a whole number from the backend is known by its place only', () => {
  // The text '3' is found first and is no whole number, so the number under the other spelling is
  // not tried and the place 0 stands in.
  const [first, second] = episodesOf({ episodes: [{ episode_index: '3', episodeIndex: 3 }, { episodeIndex: 8 }] })
  expect(first).toMatchObject({ episode_index: 0, has_backend_index: false, row_key: 'episode-row-0' })
  expect(second).toMatchObject({ episode_index: 8, has_backend_index: true, row_key: 'episode-8' })
})

test('a flag or an issue is read from whichever part of it says something', () => {
  // The detail's user_message beats the outer message. Texts keep their spaces, the number 3
  // becomes text, and empty, null or blank entries drop out.
  const values = ['as is ', { detail: { user_message: 'inner' }, message: 'outer' }, {}, null, 3, { name: ' ' }]
  expect(diagnosticTexts(values)).toEqual(['as is ', 'inner', '3'])
})

describe('a merge', () => {
  test('offers what has an id and is complete', () => {
    const datasets = [{ id: 'a' }, { id: 'b', status: 'error' }, {}]
    const reasons = datasetMergeModalItems(datasets, t).map(({ disabledReason }) => disabledReason)
    expect(reasons).toEqual(['', expect.stringContaining('Incomplete data'), 'Unavailable'])
  })

  test('counts a shared task once, and no tasks before all are known', () => {
    // ' A ' is trimmed into 'A', which makes two, and the empty text is no task.
    const episodes = ['B', 'A', ' A ', ''].map((task_text) => ({ task_text }))
    const a = datasetTaskBreakdownOf({ episodes })
    expect(a).toEqual([
      { task: 'A', episodes: 2 },
      { task: 'B', episodes: 1 },
    ])
    const b = datasetTaskBreakdownOf({ summary: { tasks: ['B', ' B ', null] } })
    expect(b).toEqual([{ task: 'B', episodes: 0 }])
    const selected = [
      { id: 'a', episodeCount: 3 },
      { id: 'b', episodeCount: 2 },
    ]
    expect(datasetMergePreviewTotals(selected, { a, b })).toEqual({ tasks: 2, episodes: 5 })
    expect(datasetMergePreviewTotals(selected, { a, b: null })).toEqual({ tasks: null, episodes: 5 })
    expect(datasetMergePreviewTotals([], {})).toEqual({ tasks: 0, episodes: 0 })
  })
})

describe('the hub', () => {
  // Number(null) would be 0, so the last case holds only because null counts as absent.
  test.each([
    [140, 100],
    [-5, 0],
    ['37', 37],
    ['abc', null],
    [null, null],
  ])('progress %j is %j percent', (progress_percent, percent) => {
    expect(hfJobPercent({ progress_percent })).toBe(percent)
  })

  test.each([
    { repo_url: 'https://huggingface.co/datasets/a/b', opens: true },
    { repo_url: 'http://huggingface.co/a', opens: false },
    { repo_url: 'https://login.huggingface.co/a', opens: false },
    { repo_url: 'a/b', opens: false },
  ])('$repo_url is a link to it: $opens', ({ repo_url, opens }) => {
    expect(hfUploadJobRepoUrl({ repo_url })).toBe(opens ? repo_url : '')
  })

  // 'demo_红色_2' first becomes 'demo_-_2', and the run of separators then shrinks to its first, the
  // underscore. '红色方块' becomes a single hyphen, which is cut off, so the fallback is used.
  test.each([
    ['Red Block', 'red-block'],
    ['demo_红色_2', 'demo_2'],
    ['红色方块', 'dataset'],
    ['-.a..b.', 'a.b'],
    ['  ', 'dataset'],
  ])('"%s" becomes the repository "%s"', (name, repository) => {
    expect(huggingFaceRepoName(name, 'dataset')).toBe(repository)
  })

  test('a dataset’s own record of its upload wins over the one at hand', () => {
    // An empty record does not count as an upload, and the job at hand is offered only for the
    // dataset it belongs to.
    const current = { job_id: 'now', dataset_id: 'a' }
    const recorded = { job_id: 'then' }
    expect(recoverableHfUploadJob({ hf_upload: recorded }, current, 'a')).toBe(recorded)
    expect(recoverableHfUploadJob({ hf_upload: {} }, current, 'a')).toBe(current)
    expect(recoverableHfUploadJob({}, current, 'b')).toBeNull()
  })
})
