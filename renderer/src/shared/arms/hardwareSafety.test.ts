/*
 * Checks that being held in damping and being released are judged separately, so a record can be
 * both or neither.
 */
import { expect, test } from 'vitest'
import { isDampedHoldRuntime, isHardwareReleasedRuntime } from './hardwareSafety'

// A present machine_state hides machineState, so idle wins over damped_hold. Only the boolean true
// releases, not the text 'true'. A release on the outer record does not clear the hold of its
// active job.
test.each([
  { runtime: { status: 'damped_hold' }, held: true, released: false },
  { runtime: { machineState: 'Damped - Hold' }, held: true, released: false },
  { runtime: { machine_state: 'idle', machineState: 'damped_hold' }, held: false, released: false },
  { runtime: { status: 'damped_hold', release_confirmed: true }, held: false, released: false },
  { runtime: { status: 'damped_hold', released: true }, held: false, released: true },
  { runtime: { status: 'damped_hold', released: 'true' }, held: true, released: false },
  { runtime: { released: true, active_job: { phase: 'damped_hold' } }, held: true, released: true },
  { runtime: { activeJob: { status: 'stopped', released: true } }, held: false, released: true },
  { runtime: { active_job: [] }, held: false, released: false },
  { runtime: null, held: false, released: false },
])('$runtime is held: $held, released: $released', ({ runtime, held, released }) => {
  expect(isDampedHoldRuntime(runtime)).toBe(held)
  expect(isHardwareReleasedRuntime(runtime)).toBe(released)
})
