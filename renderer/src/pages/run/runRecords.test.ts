/*
 * Pins down how loosely shaped records and typed texts are read: lists inside wrappers, numbers in
 * input fields, status words, and the choice of a name or of the latest run. Labels are compared
 * in English, which is set once for all tests.
 */
import { expect, test } from 'vitest'
import { setLanguage, t } from '../../shared/i18n'
import { positiveIntegerDraft } from '../../shared/kit/numberDraft'
import {
  boundedIntegerDraft,
  boundedNumberDraft,
  latestRunByTime,
  modelTrainSteps,
  runListItems,
  runModelDisplayName,
  runStatusLabel,
} from './runRecords'

setLanguage('en')

test('a list is found however deep it is wrapped', () => {
  const rows = [{ model_id: 'a' }]
  const models = [{ models: rows }, { models: { items: rows } }, { models: { models: rows } }, { items: rows }]
  for (const payload of models) expect(runListItems(payload, 'models')).toEqual(rows)
  // The list is also found under hardware, and an entry that is no record becomes an empty one
  // instead of vanishing.
  expect(runListItems({ hardware: [5] }, 'computeHardware')).toEqual([{}])
  expect(runListItems(null, 'models')).toEqual([])
})

// Each row runs one text through three parsers: a positive integer, an integer from 10 to 120, and
// a number from 0 to 1. So 007 is the integer 7 but lies below 10, and 1e-1 is no integer but
// gives 0.1. The long number in the last row is one more than 2 to the power of 53, which a double
// cannot hold exactly, so it is refused rather than rounded.
test.each([
  { typed: ' 12 ', whole: 12, upTo120: 12, upTo1: null },
  { typed: '007', whole: 7, upTo120: null, upTo1: null },
  { typed: '121', whole: 121, upTo120: null, upTo1: null },
  { typed: '1', whole: 1, upTo120: null, upTo1: 1 },
  { typed: '.5', whole: null, upTo120: null, upTo1: 0.5 },
  { typed: '1e-1', whole: null, upTo120: null, upTo1: 0.1 },
  { typed: '0', whole: null, upTo120: null, upTo1: 0 },
  { typed: '+5', whole: null, upTo120: null, upTo1: null },
  { typed: '0x1', whole: null, upTo120: null, upTo1: null },
  { typed: '  ', whole: null, upTo120: null, upTo1: null },
  { typed: '9007199254740993', whole: null, upTo120: null, upTo1: null },
])('"$typed" as a number', ({ typed, whole, upTo120, upTo1 }) => {
  expect(positiveIntegerDraft(typed)).toBe(whole)
  expect(boundedIntegerDraft(typed, 10, 120)).toBe(upTo120)
  expect(boundedNumberDraft(typed, 0, 1)).toBe(upTo1)
})

test('a status that nobody knows shows as it is', () => {
  // Plain objects inherit a member called constructor, so this word shows that only the table's
  // own entries count.
  expect([' RUNNING ', 'done', 'cancelled', 'constructor', null].map((status) => runStatusLabel(status, t))).toEqual([
    'Running',
    'Completed',
    'cancelled',
    'constructor',
    '—',
  ])
})

test('a model has the first name that says something, and any number of steps', () => {
  expect(runModelDisplayName({ display_name: ' ', name: 'Blocks' })).toBe('Blocks')
  expect(runModelDisplayName({ id: 'a' }, 'a')).toBe('a')
  expect(['2000', 0, ''].map((train_steps) => modelTrainSteps({ train_steps }))).toEqual([2000, 0, null])
})

test('the latest run is the first of equal times', () => {
  const [one, two, timeless] = [{ updated_at: '2026-01-02' }, { updated_at: '2026-01-02' }, { run_id: 'r' }]
  // The run without a time stands last here and first in the next check, so both orders are
  // covered.
  expect(latestRunByTime([one, two, timeless])).toBe(one)
  expect(latestRunByTime([timeless, two])).toBe(two)
  expect(latestRunByTime([])).toBeNull()
})
