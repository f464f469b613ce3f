/*
 * Checks which hardware is offered, how it is labelled and what a balance is worth on it. The
 * expected texts are English, so the language is set before any test runs.
 */
import { expect, test } from 'vitest'
import { computeHardwareTargetId } from '../../shared/computeHardware'
import { setLanguage, t } from '../../shared/i18n'
import {
  inferenceHardwareBudgetHint,
  inferenceHardwareBudgetStatus,
  inferenceHardwareOptions,
  preferredComputeHardwareId,
  runHardwareLabel,
} from './inferenceHardware'

setLanguage('en')

/**
 * In the same raw unit as the balances below; it is displayed as 424 credits.
 */
const HOURLY = 290_460
const gpu = { id: 'rtx-5090', pretty_name: 'RTX 5090', idle_gpu_num: 12, credits_per_hour: HOURLY }

test('only what is free and has a price is offered', () => {
  // Each entry is the good GPU with one field changed, so each is dropped for a single reason.
  const sold = [
    { ...gpu, price_source: 'unavailable' },
    { ...gpu, credits_per_hour: 0 },
    { ...gpu, available: false },
    { ...gpu, selectable: false },
    { ...gpu, idle_gpu_num: 0 },
    { ...gpu, id: 'cloud:auto' },
  ]
  const local = { hardware_id: 'local', gpu: 'local' }
  // The automatic entry in the first list is dropped too, since only local hardware is taken from
  // there.
  const listed = inferenceHardwareOptions([{ hardware_id: 'cloud:auto' }, local], [gpu, ...sold])
  expect(listed.map(computeHardwareTargetId)).toEqual(['local', 'cloud:rtx-5090'])
  expect(runHardwareLabel(listed[1]!, t)).toBe('RTX 5090 · 12 idle · 424 credits / hour')
  expect(preferredComputeHardwareId(listed, 'cloud:rtx-5090')).toBe('cloud:rtx-5090')
  // An id that is no longer listed gives way to the first one listed; an empty list gives an empty
  // id.
  expect(preferredComputeHardwareId(listed, 'cloud:gone')).toBe('local')
  expect(preferredComputeHardwareId([], 'local')).toBe('')
})

test('a name serves as identity, and a price in yuan as a price', () => {
  // 2500 thousandths make 2.500. With no price in credits, even a positive balance leaves the
  // budget unknown.
  const [listed] = inferenceHardwareOptions([], [{ gpu_type: 'RTX 3090', price_milli_per_hour: 2500 }])
  expect(computeHardwareTargetId(listed!)).toBe('cloud:RTX 3090')
  expect(runHardwareLabel(listed!, t)).toBe('RTX 3090 · CNY 2.500 / hour')
  expect(inferenceHardwareBudgetStatus(listed!, 1)).toBe('unknown')
})

// The third row lacks one unit for a full hour: the credits still round to 424, but the runtime is
// cut to 59 minutes. The first gives 280 whole minutes, thus 4 hours 40.
test.each([
  { balance: 1_356_161.4, status: 'sufficient', hint: 'Balance: 1,980 credits, estimated runtime 4 hours 40 minutes' },
  { balance: HOURLY, status: 'sufficient', hint: 'Balance: 424 credits, estimated runtime 1 hours' },
  { balance: HOURLY - 1, status: 'insufficient', hint: 'Balance: 424 credits, estimated runtime 59 minutes' },
  { balance: -685, status: 'insufficient', hint: 'Balance: -1 credits' },
  { balance: -100, status: 'insufficient', hint: 'Balance: 0 credits' },
  { balance: null, status: 'unknown', hint: 'Credit balance unavailable' },
])('a balance of $balance is $status for an hour', ({ balance, status, hint }) => {
  const situation = { balance, walletLoading: false }
  expect(inferenceHardwareBudgetStatus(gpu, balance)).toBe(status)
  expect(inferenceHardwareBudgetHint(gpu, situation, t)).toBe(hint)
  // Local hardware is ruled out before the balance is looked at, so even a negative one gives
  // unknown.
  expect(inferenceHardwareBudgetStatus({ hardware_id: 'local' }, balance)).toBe('unknown')
})
