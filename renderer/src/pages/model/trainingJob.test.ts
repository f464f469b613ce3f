/*
 * Pins down how the raw status, stage and pull state of a job become the status, phase and figures
 * that the operator sees. Most cases are tables of small records with the expected outcome, run
 * first against the functions of trainingJob and at the end against the finished card. The tables
 * matter most where fields contradict each other, because they record which one wins.
 */
import { describe, expect, test } from 'vitest'
import { cloudTrainLocalPullState } from '../../shared/cloudTrainPullState'
import { setLanguage, t } from '../../shared/i18n'
import { buildTrainingCurrentJobViewModel } from './trainingCurrentJobViewModel'
import {
  isObservedTrainingJob,
  jobCurrentStep,
  jobLossSeries,
  percent,
  trainingJobProgressPhase,
  trainingJobUiStatus,
  trainingLossMetricsFromEvidence,
  trainingStepPair,
} from './trainingJob'

/**
 * Builds the part of a record that tells of fetching a cloud result, to be spread into a job; more
 * adds fields such as give_up.
 */
const pull = (status: string, more = {}) => ({ metadata: { local_model_pull: { status, ...more } } })

// The columns are job, mode, shown status, phase and whether the job is still observed. Status and
// observation can differ: a running job that the user cancelled shows as cancelled but stays
// observed, since its raw status is active. The pull status 'finished' is the reverse: without a
// sign that the result is here the job shows as downloading, yet is not observed.
test.each([
  [{ status: ' Running ' }, 'local', 'training', 'train', true],
  [{ status: 'running', metadata: { user_cancelled: true } }, 'local', 'cancelled', 'prepare', true],
  [{ status: 'stopping', stage: 'training' }, 'local', 'training', 'train', true],
  [{ status: 'preparing', stage: 'instance_wait' }, 'cloud', 'preparing', 'provision', true],
  [{ status: 'failed', stage: 'training' }, 'local', 'failed', 'prepare', false],
  [{ status: 'completed', stage: 'model_register' }, 'local', 'succeeded', 'artifact', false],
  [{ status: 'error' }, 'local', 'failed', 'prepare', false],
  [{ status: 'failed', model_registered: true }, 'cloud', 'succeeded', 'prepare', false],
  [{ status: 'succeeded' }, 'local', 'succeeded', 'prepare', false],
  [{ status: 'succeeded' }, 'cloud', 'awaiting_download', 'download', false],
  [{ status: 'succeeded', metadata: { pulled_from_cloud: true } }, 'cloud', 'succeeded', 'prepare', false],
  [{ status: 'succeeded', ...pull('downloading') }, 'cloud', 'downloading', 'download', true],
  [{ status: 'succeeded', ...pull('failed', { give_up: true }) }, 'cloud', 'expired', 'download', false],
  [{ status: 'succeeded', ...pull('error') }, 'cloud', 'download_failed', 'download', false],
  [{ status: 'succeeded', ...pull('finished') }, 'cloud', 'downloading', 'download', false],
  [{ status: 'archived' }, 'local', 'unavailable', 'prepare', false],
] as const)('%j (%s) is %s, in the phase %s, observed: %s', (job, mode, status, phase, observed) => {
  expect(trainingJobUiStatus(job, mode)).toBe(status)
  expect(trainingJobProgressPhase(job, mode)).toBe(phase)
  expect(isObservedTrainingJob(job, mode)).toBe(observed)
})

test('a job that says that its model is not here outweighs older word that it is', () => {
  // The two marks contradict each other: one says the model was fetched, the other that the fetch
  // is queued. Only an explicit model_registered: false lets the queued one count.
  const metadata = { pulled_from_cloud: true, local_model_pull: { status: 'queued' } }
  expect(cloudTrainLocalPullState({ status: 'done', metadata }, 'cloud')).toBe('inactive')
  expect(cloudTrainLocalPullState({ status: 'done', model_registered: false, metadata }, 'cloud')).toBe('active')
})

describe('the progress', () => {
  // After a failure the 100 of the lifecycle is passed over for the 37.6 of the training, rounded
  // to 38. A blank text counts as missing, so the metrics supply 12; 140 is cut to 100 and a
  // negative figure is no figure.
  test.each([
    [{ status: 'failed', progress_percent: 100, training_metrics: { progress_percent: 37.6 } }, 38],
    [{ status: 'error', progress_percent: 100, training_metrics: { progress_percent: 37.6 } }, 38],
    [{ status: 'running', progress_percent: '', training_metrics: { progress_percent: 12 } }, 12],
    [{ progress_percent: 140 }, 100],
    [{ progress_percent: -5 }, null],
    [{}, null],
  ])('of %j is %s', (job, expected) => expect(percent(job)).toBe(expected))

  test('counts the furthest step that any field names', () => {
    // The fields disagree on purpose, and one is a text: the larger, 40, wins while the job runs.
    // Once it is completed the total of 100 counts, whatever the fields say.
    const job = { train_steps: 100, current_step: 20, training_metrics: { current_step: '40' } }
    expect(jobCurrentStep({ ...job, status: 'running' })).toBe(40)
    expect(jobCurrentStep({ ...job, status: 'completed' })).toBe(100)
    expect(trainingStepPair({ train_steps: 100 })).toBe('— / 100')
    expect(trainingStepPair({})).toBe('—')
  })
})

test('the losses are those of the answer that is furthest, one without a loss never', () => {
  const answer = (current_step: number, ...loss_series: unknown[]) => ({
    training_metrics: { current_step, loss_series },
  })
  // Number texts are converted; [200] lacks its loss and 'x' is no pair, so both drop out.
  expect(jobLossSeries(answer(0, [0, 1.2], ['100', '0.9'], [200], 'x'))).toEqual([
    [0, 1.2],
    [100, 0.9],
  ])
  const early = answer(400, [1, 1])
  // Step 500 without a loss ranks behind step 400 with one. toBe also checks that the metrics
  // object itself comes back, not a copy.
  expect(trainingLossMetricsFromEvidence(answer(500), null, early)).toBe(early.training_metrics)
  // At the same step the longer series wins. The last answer equals it in rank and must not
  // replace it, which only the identity check can show.
  const longer = answer(400, [1, 1], [2, 1])
  expect(trainingLossMetricsFromEvidence(early, longer, answer(400, [1, 1], [2, 1]))).toBe(longer.training_metrics)
  expect(trainingLossMetricsFromEvidence(undefined)).toEqual({})
})

// At 150 of 1000 steps the training phase is at 15%, not at the 36 of the whole job. A 100 next to
// a pull that is not active belongs to the training, so the card shows no percentage for the
// download.
test.each([
  [{ status: 'running', train_steps: 1000, current_step: 150, progress_percent: 36 }, 'Training · 15%', 15],
  [{ status: 'failed', stage: 'training', train_steps: 1000, current_step: 120 }, 'Error', null],
  [{ status: 'succeeded', progress_percent: 100 }, 'Waiting for download', null],
  [{ status: 'succeeded', progress_percent: 100, ...pull('cancelled') }, 'Succeeded', null],
  [{ status: 'succeeded', progress_percent: 40, ...pull('downloading') }, 'Download · 40%', 40],
  [{ status: 'succeeded', progress_percent: 100, ...pull('finished') }, 'Download · In progress…', null],
])('the card tells of %j: %s', (job, progressLabel, progressPercent) => {
  // The expected labels are English, so the language has to be set before the card is built.
  setLanguage('en')
  const card = buildTrainingCurrentJobViewModel({ training_metrics: { eta_display: '1:08' }, ...job }, 'cloud', {}, t)
  expect(card).toMatchObject({ progressLabel, progressPercent })
  // Every job here has an eta, so the timing depends on the phase alone; the '·' in the label
  // shows that there is one.
  expect(card.timingLabel !== '').toBe(progressLabel.includes('·'))
})
