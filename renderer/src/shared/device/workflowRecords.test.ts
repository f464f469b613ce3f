/*
 * Pins how backend states are spelled, labelled and judged as ended or active, and how calibration
 * progress is counted. The rows favour edge cases: missing records, fields that contradict each
 * other, both spellings of cancelled, and the limits of the percentage.
 */
import { expect, test } from 'vitest'
import type { Translator } from '../i18n'
import {
  autoCalibrationPromptKey,
  calibrationIsCompleted,
  calibrationIsTerminal,
  calibrationJointTravelProgress,
  calibrationTotalSteps,
  deviceWorkflowStatusLabel,
  gravityCompensationIsActive,
  manualCalibrationPromptKey,
  motionVerificationIsTerminal,
  normalizedDeviceState,
  sessionZeroCompletedSuccessfully,
  sessionZeroIsTerminal,
} from './workflowRecords'

// A run of blanks and hyphens becomes a single underscore, while outer blanks vanish. A value
// without text, such as {}, reads as idle.
test.each([
  [' Waiting Confirmation ', 'waiting_confirmation'],
  ['damped - hold', 'damped_hold'],
  [{}, 'idle'],
  ['', 'idle'],
  [5, '5'],
])('the state %o reads "%s"', (value, state) => {
  expect(normalizedDeviceState(value)).toBe(state)
})

test.each([
  [undefined, 'status.idle'],
  ['queued', 'status.pending'],
  ['cancelled', 'status.stopped'],
  ['Damped-Hold', 'status.dampedHold'],
  ['awaiting_next', 'common.unknown'],
])('the state %o is shown by %s', (state, key) => {
  // The stub translator returns the key it is given, so the test sees which key was chosen.
  expect(deviceWorkflowStatusLabel(state, ((wanted: string) => wanted) as Translator)).toBe(key)
})

// The kinds weigh their fields differently. A calibration is over when either field says so, but a
// session zero goes by its status first, so a completed phase beside a running status is not over.
// For a motion, null is over and {} is not. An error object denies success even when it is empty.
test.each([
  { over: calibrationIsTerminal, record: null, expected: false },
  { over: calibrationIsTerminal, record: { status: 'running', phase: 'cancelled' }, expected: true },
  { over: calibrationIsCompleted, record: { status: 'done' }, expected: false },
  { over: motionVerificationIsTerminal, record: null, expected: true },
  { over: motionVerificationIsTerminal, record: {}, expected: false },
  { over: motionVerificationIsTerminal, record: { status: 'damped_hold' }, expected: false },
  { over: motionVerificationIsTerminal, record: { status: 'running', released: true }, expected: true },
  { over: motionVerificationIsTerminal, record: { machine_state: 'failed' }, expected: true },
  { over: sessionZeroIsTerminal, record: { status: 'running', phase: 'completed' }, expected: false },
  { over: sessionZeroCompletedSuccessfully, record: { status: 'completed', error: {} }, expected: false },
  { over: sessionZeroCompletedSuccessfully, record: { phase: 'skipped', error: null }, expected: true },
  { over: gravityCompensationIsActive, record: { session_id: 'g1' }, expected: false },
  { over: gravityCompensationIsActive, record: { session_id: 'g1', phase: 'running' }, expected: true },
  { over: gravityCompensationIsActive, record: { phase: 'running' }, expected: false },
])('$over.name of $record is $expected', ({ over, record, expected }) => {
  expect(over(record)).toBe(expected)
})

// A state that a table lacks ends differently: the automatic prompt falls back to the starting
// text, the manual one to null.
test.each([
  { phase: 'follower_auto_importing', auto: 'autoPrompt.follower.importing', manual: undefined },
  { phase: 'done', auto: 'autoPrompt.starting', manual: undefined },
  { phase: 'canceled', auto: 'autoPrompt.stopped', manual: 'manualStoppedPrompt' },
  { phase: 'leader_zero', auto: 'autoPrompt.starting', manual: 'manualLeaderCenterPrompt' },
])('in $phase the operator reads $auto or $manual', ({ phase, auto, manual }) => {
  expect(autoCalibrationPromptKey({ phase })).toBe(`device.calibration.${auto}`)
  expect(manualCalibrationPromptKey({ phase })).toBe(manual ? `device.calibration.${manual}` : null)
})

// 1 of 8 is 12.5 percent and rounds to 13. Overshoot caps the percentage but not the travel, and a
// requirement of 0 gives null, as there is nothing to divide by.
test.each([
  { travel: 1, required: 8, progress: { travel: 1, required: 8, percent: 13 } },
  { travel: 150, required: 100, progress: { travel: 150, required: 100, percent: 100 } },
  { travel: -5, required: 100, progress: { travel: 0, required: 100, percent: 0 } },
  { travel: 5, required: 0, progress: null },
])('$travel of $required ticks', ({ travel, required, progress }) => {
  expect(calibrationJointTravelProgress('gripper', { gripper: travel }, { gripper: required })).toEqual(progress)
})

// A missing count gives 6, zero is raised to 1, and numeric text is converted.
test.each([
  [{}, 6],
  [{ total_steps: 0 }, 1],
  [{ totalSteps: '4' }, 4],
])('%o has %d steps', (job, steps) => {
  expect(calibrationTotalSteps(job)).toBe(steps)
})
