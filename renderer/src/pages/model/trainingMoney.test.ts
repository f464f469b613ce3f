/*
 * Pins down which hardware is offered and how it is labelled, how a quote is matched and judged,
 * and what is sent to start a training. Labels and messages are compared as finished English text,
 * so a change of wording or of number format shows up here as well. The fixtures LOCAL and A100
 * are shared by several tests.
 */
import { describe, expect, test } from 'vitest'
import { computeHardwareTargetId } from '../../shared/computeHardware'
import { setLanguage, t } from '../../shared/i18n'
import {
  trainingHardwareIdForJobGpu,
  trainingHardwareLabel,
  trainingHardwareOptions,
  trainingJobHardwareOption,
  trainingStartPayload,
} from './trainingHardware'
import {
  trainingBillingPrecheckBudgetStatus,
  trainingBillingPrecheckMatchesRequest,
  trainingBudgetNotice,
} from './trainingQuote'

// Must run before the tests, since t gives the texts of the language set here.
setLanguage('en')

const LOCAL = { gpu: 'LOCAL' }
/**
 * The price is in ledger credits: 68493 is expected to read as 100 credits in the labels below.
 */
const A100 = { name: 'a100-80', gpu_type: 'A100', pretty_name: 'A100 80GB', idle_gpu_num: 3, credits_per_hour: 68493 }

test('offered is this computer where it can train the policy, and what the cloud has at a price', () => {
  // Neither 'b', which is marked unavailable, nor 'c', which has no price, may show up in the
  // labels.
  const flavors = [A100, { name: 'b', available: false, credits_per_hour: 1 }, { name: 'c' }]
  const labels = (policy: string) =>
    trainingHardwareOptions([LOCAL, { hardware_id: 'x' }], flavors, policy).map((row) => trainingHardwareLabel(row, t))
  expect(labels('act')).toEqual(['local · free', 'A100 80GB · 3 idle · 100 credits / hour'])
  // For pi05 the local row is gone while the cloud row stays the same.
  expect(labels('pi05')).toEqual(['A100 80GB · 3 idle · 100 credits / hour'])
  // Without an idle count that part of the label is left out; 500 thousandths read as 0.500.
  expect(trainingHardwareLabel({ hardware_name: 'D', price_milli_per_hour: 500 }, t)).toBe('D · CNY 0.500 / hour')
})

test("a running job's GPU is found among the offers, or stands for itself", () => {
  const options = trainingHardwareOptions([LOCAL], [A100])
  expect(options.map(computeHardwareTargetId)).toEqual(['local', 'cloud:a100-80'])
  // The type, the name and the pretty name all lead to the same offer, the last one even with
  // spaces around it.
  for (const gpu of ['A100', 'a100-80', ' A100 80GB ']) {
    expect(trainingHardwareIdForJobGpu(options, gpu)).toBe('cloud:a100-80')
  }
  // An unknown GPU gives an empty id and not some other offer.
  expect(trainingHardwareIdForJobGpu(options, 'H100')).toBe('')
  expect(trainingHardwareLabel(trainingJobHardwareOption(' H100 '), t)).toBe('H100')
})

describe('a quote', () => {
  // The policy is in capitals on purpose: it matches 'act' regardless of case, while the GPU
  // 'a100' below does not match 'A100'.
  const quote = { model: 'A100', train_steps: 1000, policy: 'ACT' }
  // Names no step count, so it fits a request for 5 steps; once it names 7, it no longer does.
  const tooLarge = { model: 'A100', reason: 'train_steps_too_large' }
  test.each([
    [quote, 'A100', 1000, 'act', true],
    [quote, 'A100', 1000, '', true],
    [quote, 'A100', 1000, 'pi05', false],
    [quote, 'A100', 2000, 'act', false],
    [quote, 'a100', 1000, 'act', false],
    [quote, '', 1000, 'act', false],
    [{ ...quote, train_steps: null }, 'A100', 1000, 'act', false],
    [tooLarge, 'A100', 5, '', true],
    [{ ...tooLarge, train_steps: 7 }, 'A100', 5, '', false],
  ])('%j for %s, %s steps, "%s": %s', (answer, gpu, steps, policy, fits) => {
    expect(trainingBillingPrecheckMatchesRequest(answer, gpu, steps, policy)).toBe(fits)
  })

  // A given can_start outranks the reason and the amounts. Without it the amounts decide, and a
  // balance equal to the estimate is enough.
  test.each([
    [{ can_start: true, reason: 'insufficient_credits' }, 'sufficient'],
    [{ can_start: false, reason: 'INSUFFICIENT_CREDITS' }, 'insufficient'],
    [{ can_start: false, reason: 'maintenance' }, 'unknown'],
    [{ estimated_credits: 500, available_credits: -20 }, 'insufficient'],
    [{ estimated_credits: 500, available_credits: 500 }, 'sufficient'],
    [{ available_credits: 500 }, 'unknown'],
    [null, 'unknown'],
  ])('%j finds the balance %s', (answer, status) => expect(trainingBillingPrecheckBudgetStatus(answer)).toBe(status))

  test('tells the charge also when it cannot be paid', () => {
    const answer = { can_start: false, reason: 'insufficient_credits', estimated_credits: 68493 }
    const { tone, message } = trainingBudgetNotice({ loading: false, quote: answer, ready: true }, t)
    // Only a part is compared, because the message opens with the sentence on the missing credits.
    expect([tone, message]).toEqual(['bad', expect.stringContaining('100 credits')])
  })
})

test('what is sent to start a training', () => {
  const start = {
    datasetId: 'ds1',
    policy: 'act',
    trainSteps: 10_000,
    hardwareId: 'local',
    hardware: LOCAL,
    batchSize: null,
  }
  const job = { dataset_id: 'ds1', policy_type: 'act', train_steps: 10_000 }
  // The local start names its hardware and sends an empty gpu_type.
  expect(trainingStartPayload({ ...start, mode: 'local' })).toEqual({ ...job, hardware_id: 'local', gpu_type: '' })
  const cloud = { ...start, mode: 'cloud' as const, hardware: { gpu_type: 'A100' } }
  // The cloud start carries no hardware_id, although the input still holds 'local', and no
  // batch_size while that is null.
  expect(trainingStartPayload(cloud)).toEqual({ ...job, gpu_type: 'A100' })
  expect(trainingStartPayload({ ...cloud, batchSize: 64 })).toEqual({ ...job, gpu_type: 'A100', batch_size: 64 })
})
