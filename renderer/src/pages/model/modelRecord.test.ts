/*
 * Pins down the pure helpers behind the model pages: reading lists, names, times and steps out of
 * loosely shaped records, names and addresses for the hub, the choice of a training policy, and
 * the geometry of the loss chart. The tests share no changing state and call no backend, so they
 * can run in any order. Most are tables of inputs with the exact result expected.
 */
import { expect, test } from 'vitest'
import { positiveIntegerDraft } from '../../shared/kit/numberDraft'
import {
  isDuplicateModelName,
  modelArchiveFileSize,
  modelDatasetLabel,
  modelDisplayName,
  modelListItems,
  modelsNewestFirst,
  modelTrainSteps,
} from './modelRecord'
import { hfRepoUrl, huggingFaceRepoName } from './shareJob'
import { formatTrainingStep, nearestTrainingLossPointIndex, trainingLossChartLayout } from './trainingLossChartLayout'
import { composeTrainingPolicy, filterCloudModelsForRobotType } from './trainingPolicy'

/**
 * A list entry that must come through unchanged, in contrast to the entries that aren't objects.
 */
const ROW = { id: 1 }
// A list may be bare, under items, nested twice, or under another name than the key asked for, as
// hardware is for computeHardware. Entries that aren't objects become empty records and keep their
// place, and an object without a list gives an empty one.
test.each([
  [{ models: [ROW] }, 'models', [ROW]],
  [{ models: { items: [ROW] } }, 'models', [ROW]],
  [{ models: { models: { items: [ROW] } } }, 'models', [ROW]],
  [{ hardware: [ROW] }, 'computeHardware', [ROW]],
  [{ localJobs: { jobs: [ROW] } }, 'localJobs', [ROW]],
  [{ items: [ROW] }, 'datasets', [ROW]],
  [{ models: [1, 'x', ROW] }, 'models', [{}, {}, ROW]],
  [{ models: {} }, 'models', []],
] as const)('the list in %j under "%s"', (payload, key, rows) => expect(modelListItems(payload, key)).toEqual(rows))

// A blank display name counts as missing, so the next name is tried, down to the id. A dataset
// that isn't in the list is called by its id. Steps accept digits with spaces around them, while
// zero, negative, empty and null values all give null.
test('a model is called by the first name that says something', () => {
  expect(modelDisplayName({ display_name: ' ', model_name: 'Arm picker' })).toBe('Arm picker')
  expect(modelDisplayName({ model_id: 'm1' })).toBe('m1')
  expect(modelDatasetLabel({ dataset_id: 'd' }, [{ dataset_id: 'd', name: 'Blocks' }])).toBe('Blocks')
  expect(modelDatasetLabel({ dataset_id: 'gone' }, [])).toBe('gone')
  expect([' 12', '0', -5, '', null].map((train_steps) => modelTrainSteps({ train_steps }))).toEqual([
    12,
    ...Array(4).fill(null),
  ])
})

// Times come as seconds in a number, as an ISO text or as milliseconds in a text, and updated_at
// stands in for a missing created_at. Models with no readable time go last and keep their order
// among themselves.
test('the newest comes first, whichever way its time is written', () => {
  const day = (text: string) => Date.parse(text)
  const models = [
    { id: 'none' },
    { id: 'old', created_at: day('2026-01-01') / 1000 },
    { id: 'new', created_at: '2026-03-01T00:00:00Z' },
    { id: 'middle', updated_at: String(day('2026-02-01')) },
    { id: 'also none', created_at: 'soon' },
  ]
  expect(modelsNewestFirst(models).map(({ id }) => id)).toEqual(['new', 'middle', 'old', 'none', 'also none'])
})

// Names are compared trimmed and without regard to case. The third argument leaves out the model
// being renamed, and a blank name is never a duplicate, not even of a record without a name.
test('a name is taken whatever its case, but not by the model itself', () => {
  const models = [{ model_id: 'a', display_name: 'arm' }]
  expect(isDuplicateModelName(models, ' Arm ')).toBe(true)
  expect(isDuplicateModelName(models, 'Arm', 'a')).toBe(false)
  expect(isDuplicateModelName([{}], ' ')).toBe(false)
})

// Units step by 1024, so 1536 bytes are 1.5 KB. From 10 on the decimal is dropped, and as TB is
// the largest unit, 2000 of them stay 2000 TB.
test.each([
  [0, '0 B'],
  [512, '512 B'],
  [1536, '1.5 KB'],
  [10_240, '10 KB'],
  [1_048_576, '1.0 MB'],
  [2000 * 1024 ** 4, '2000 TB'],
])('%s bytes are %s', (bytes, text) => expect(modelArchiveFileSize(bytes)).toBe(text))

// Letters become lower case, and a run of other characters becomes one hyphen, as " & " does, but
// none is left at the end. Underscores stay, and a name with nothing usable becomes "model".
test.each([
  ['My Model (B)', 'my-model-b'],
  ['Pick & Place', 'pick-place'],
  ['__x__', '__x__'],
  ['机械臂', 'model'],
])('%s goes to the hub as %s', (name, repository) => expect(huggingFaceRepoName(name)).toBe(repository))

// Both the scheme and the whole host have to match: the second address merely begins with the
// hub's name. Whatever is refused gives an empty string.
test('only an address of the hub is offered for opening', () => {
  const open = (hf_repo_url: string) => hfRepoUrl({ hf_repo_url })
  expect(open('https://huggingface.co/a/b')).toBe('https://huggingface.co/a/b')
  for (const other of [
    'http://huggingface.co/a',
    'https://huggingface.co.evil.example/a',
    'javascript:alert(1)',
    'x',
  ]) {
    expect(open(other)).toBe('')
  }
})

// An empty or missing list of robot types fits any arm. The three rows also cover policy names
// with spaces or capitals and a number of steps written as text.
test('the cloud offers what fits the arm, in the product only what is meant for it', () => {
  const rows = [
    { policy_type: ' Groot ', supported_robot_types: [] },
    { policy_type: 'pi05', supported_robot_types: ['so100_follower'], default_train_steps: '12' },
    { policy_type: 'ACT' },
  ]
  // Counts the rows left for a robot type, with debug off unless it is given.
  const fitting = (type: string, debug = false) => filterCloudModelsForRobotType(rows, type, debug).length
  expect(['so101_follower', 'so_follower', '', 'Vantorel_Virtual_so100_follower'].map((type) => fitting(type))).toEqual(
    [3, 3, 3, 3],
  )
  // The pi05 row names only so100_follower, so this arm gets the other two. With debug on, the
  // robot type no longer filters and all three are back.
  expect([fitting('halvek_k330_rs_follower'), fitting('halvek_k330_rs_follower', true)]).toEqual([2, 3])
  expect(composeTrainingPolicy('pi05', 'cloud', rows, false)).toMatchObject({
    options: ['act', 'pi05'],
    defaultTrainSteps: 12,
  })
  // Without debug groot isn't on offer, so the choice falls back to act; with debug it stays.
  expect(composeTrainingPolicy('groot', 'cloud', rows, false).policy).toBe('act')
  expect(composeTrainingPolicy('groot', 'cloud', rows, true).policy).toBe('groot')
  // The cloud's rows don't count for local training: pi05 becomes act, and there is no cloud model
  // to go with it.
  expect(composeTrainingPolicy('pi05', 'local', rows, true)).toMatchObject({ policy: 'act', cloudModel: undefined })
  // When act isn't among the rows either, the first policy on offer is taken.
  expect(composeTrainingPolicy('act', 'cloud', [rows[1]!], false).policy).toBe('pi05')
})

// Leading zeros and outer spaces are accepted, but signs, exponents and decimals are not. The last
// draft is all digits and still refused, being too large for a number to hold exactly.
test('steps are whole numbers in plain digits', () => {
  const drafts = ['007', ' 12 ', '0', '1e4', '+5', '12.0', '', '99999999999999999999']
  expect(drafts.map(positiveIntegerDraft)).toEqual([7, 12, null, null, null, null, null, null])
})

// A single point still needs an axis of some length, so the step maximum is 1 rather than 0. The
// area starts and ends on the baseline at 160.
test('the loss chart reaches to the end of the training', () => {
  const { line, area, stepMaximum, lossMaximum } = trainingLossChartLayout([[0, 0.05]], null)
  expect([line, area]).toEqual(['M46.0,127.1', 'M46.0,160.0L46.0,127.1L46.0,160.0Z'])
  expect([stepMaximum, lossMaximum]).toEqual([1, expect.closeTo(0.216)])
  // Step 2000 of 10,000 lies a fifth of the way along the plot, which is 538 wide and begins at
  // 46. Without the total, the one point would be the end of the axis.
  expect(trainingLossChartLayout([[2000, 1]], 10_000).x(2000)).toBeCloseTo(46 + 538 / 5)
  expect(
    nearestTrainingLossPointIndex(
      [
        [0, 1],
        [10, 1],
      ],
      5,
    ),
  ).toBe(0)
  // Rounding comes before the choice of unit, so 999.6 is 1k and not 1000. A decimal of zero is
  // left out.
  expect([250, 999.6, 1000, 1500, 12_345].map(formatTrainingStep)).toEqual(['250', '1k', '1k', '1.5k', '12.3k'])
})
