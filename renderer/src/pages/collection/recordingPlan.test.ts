/*
 * Pins down the rules for starting a recording: how typed text becomes a request, which error is
 * named first, how a start hint is chosen and when the setup counts as ready. The cases often
 * carry two faults at once, so that they prove the order of the checks and not just their
 * presence.
 */
import { expect, test } from 'vitest'
import {
  buildCollectionRecordingStartPolicy,
  collectionRecordingStartGate,
  collectionSetupReadiness,
  type RecordingDraft,
} from './recordingPlan'

/**
 * Valid as a whole, but with spaces and leading zeros, so each test changes just the field it is
 * about.
 */
const DRAFT: RecordingDraft = {
  datasetName: ' red-block ',
  taskText: ' Move the red block ',
  numEpisodes: ' 12 ',
  episodeDuration: '007',
  restDuration: '5',
}
/**
 * The second entry has an empty `dataset_name` beside a filled `name`; the empty one is taken, so
 * `hidden` remains free as a name.
 */
const DATASETS = [{ dataset_name: 'Pick-Cube' }, { dataset_name: '', name: 'hidden' }]
const policyOf = (change: Partial<RecordingDraft>) =>
  buildCollectionRecordingStartPolicy({ ...DRAFT, ...change }, DATASETS)

test('what is sent are trimmed texts and numbers', () => {
  expect(policyOf({}).request).toEqual({
    task_text: 'Move the red block',
    dataset_name: 'red-block',
    num_episodes: 12,
    episode_duration_s: 7,
    rest_duration_s: 5,
    resume_dataset_id: null,
  })
  expect(policyOf({ datasetName: 'hidden' }).request).not.toBeNull()
})

// The first three rows have a second fault that must stay unnamed. `1e3` is a number to JavaScript
// but not digits alone, and 9007199254740992 is one more than the largest safe integer.
test.each([
  [{ datasetName: ' pick-cube', taskText: '' }, 'datasetDuplicate', 'error.datasetDuplicate'],
  [{ datasetName: ' ', numEpisodes: '0' }, 'datasetNameRequired', 'error.datasetNameRequired'],
  [{ taskText: ' ', numEpisodes: '0' }, 'taskRequired', 'error.taskRequired'],
  [{ numEpisodes: '1e3' }, 'episodesPositive', 'startDisabled.form'],
  [{ numEpisodes: '10001' }, 'tooManyEpisodes', 'error.tooManyEpisodes'],
  [{ episodeDuration: '1.5' }, 'durationPositive', 'startDisabled.form'],
  [{ restDuration: '9007199254740992' }, 'restPositive', 'startDisabled.form'],
])('%o is refused for %s', (change, error, hint) => {
  const policy = policyOf(change)
  expect([policy.firstErrorKey, policy.request]).toEqual([`collection.error.${error}`, null])
  const ready = { busy: false, readiness: 'ready' as const, samplingReady: true, policy }
  expect(collectionRecordingStartGate(ready)).toBe(`collection.${hint}`)
})

test('the start says first that it is busy, then what the setup lacks, then the rate', () => {
  // The missing task is the last reason in rank, so it must not show through in the first four
  // cases; only the fifth has a valid policy and gives null.
  const open = { busy: false, readiness: 'ready' as const, samplingReady: true, policy: policyOf({ taskText: '' }) }
  const hints = [
    { ...open, busy: true, readiness: 'setup_missing' as const },
    { ...open, readiness: 'setup_unavailable' as const },
    { ...open, readiness: 'setup_missing' as const, samplingReady: false },
    { ...open, samplingReady: false },
    { ...open, policy: policyOf({}) },
  ].map(collectionRecordingStartGate)
  expect(hints).toEqual([
    'collection.startDisabled.busy',
    'collection.readiness.checkUnavailable',
    'collection.startDisabled.setup',
    'collection.startDisabled.sampling',
    null,
  ])
})

// A warning outweighs a complete setup, an empty record counts as unread, and the text `'true'`
// does not pass for the boolean.
test.each([
  [{ configured: true, completed: true }, false, 'ready'],
  [{ configured: true, completed: true }, true, 'setup_unavailable'],
  [{}, false, 'setup_unavailable'],
  [{ configured: 'true', completed: true }, false, 'setup_missing'],
  [{ configured: true }, false, 'setup_missing'],
])('the setup %o, read with a warning: %s, is %s', (setup, missing, readiness) => {
  expect(collectionSetupReadiness({ value: setup, loading: false, missing })).toBe(readiness)
})
