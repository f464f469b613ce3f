/*
 * Checks buildCalibrationStep on small job records: what is shown while a job runs, what blocks
 * the next step afterwards, how a failure is told and how joint travel is counted. Expected texts
 * go through the same translator as the code, so the tests hold to keys and not to wording.
 */
import { expect, test } from 'vitest'
import { t } from '../../../shared/i18n'
import { buildCalibrationStep } from './calibrationStepViewModel'

const AUTO = { job_id: 'c', mode: 'auto_feetech', status: 'running', phase: 'leader_auto_calibrating' }
const ZERO = { job_id: 'c', mode: 'mechanical_zero', status: 'awaiting_next', phase: 'follower_zero' }

/**
 * robot_type and calibration go into the setup; the other fields of the second argument are spread
 * last and override the quiet defaults in rest.
 */
function build(job: object, { robot_type = 'so101_follower', calibration = false, ...input } = {}) {
  const setup = { robot_type, readiness: { calibration } }
  const rest = { purpose: 'ai_training', starting: false, stopping: false, unobserved: false, again: false } as const
  return buildCalibrationStep({ job: { ...job }, setup, ...rest, ...input }, t)
}

test.each([
  { case: 'a job at work', job: AUTO, tone: 'warn', awaitsOperator: false },
  { case: 'a job that waits for the operator', job: ZERO, tone: 'rest', awaitsOperator: true },
  { case: 'a stop on its way', job: ZERO, input: { stopping: true }, tone: 'warn', awaitsOperator: false },
  { case: 'a start on its way', job: {}, input: { starting: true }, tone: 'warn', awaitsOperator: false },
])('$case is shown as running', ({ job, input, tone, awaitsOperator }) => {
  // The setup counts as calibrated in each row, so the null below shows that work under way goes
  // before an earlier calibration.
  const { running, calibrated, nextBlockedReason } = build(job, { calibration: true, ...input })
  expect(running).toMatchObject({ awaitsOperator, state: { tone } })
  expect(calibrated).toBeNull()
  expect(nextBlockedReason).toBe(t('device.calibration.nextBlocked.running'))
})

test.each([
  { job: { ...AUTO, status: 'completed' }, calibration: true, blocked: undefined },
  { job: { ...AUTO, status: 'completed' }, calibration: true, unobserved: true, blocked: 'backendNotReady' },
  { job: { ...AUTO, status: 'completed' }, calibration: false, blocked: 'backendNotReady' },
  { job: { ...AUTO, status: 'stopped' }, calibration: false, blocked: 'notCompleted' },
  { job: {}, calibration: true, blocked: undefined },
])('after $job.status, counted as calibrated: $calibration, the next step is blocked by $blocked', (row) => {
  // What remains in input is calibration and, in one row, unobserved. That row still shows the
  // arms as calibrated but blocks the next step, since unobserved touches only the blocking.
  const { job, blocked, ...input } = row
  const step = build(job, input)
  expect(step.calibrated !== null).toBe(input.calibration)
  expect(step.nextBlockedReason).toBe(blocked && t(`device.calibration.nextBlocked.${blocked}`))
})

test('a failed calibration says why, and how it can begin again', () => {
  const error = { code: 4004, name: 'setup.serial.connect_failed' }
  const { running, lastEnding } = build({ ...AUTO, status: 'failed', phase: 'failed', error })
  expect(running).toBeNull()
  expect(lastEnding).toMatchObject({ text: t('device.calibration.autoPrompt.failed'), error: { code: 4004 } })
})

// The job has no status, yet it counts as running: it has an id and nothing says that it ended.
test('the hand is told how far each joint still has to go', () => {
  const { running } = build({
    job_id: 'c',
    mode: 'manual',
    phase: 'leader_range',
    range_joints_incomplete: ['elbow_flex'],
    range_joint_travel: { shoulder_pan: 1500, elbow_flex: 250 },
    range_joint_recommended_ticks: { shoulder_pan: 1000, elbow_flex: 1000 },
  })
  // The first joint went 1500 of 1000 ticks and is capped at 100 percent. The second has no travel
  // in the record, so no percent, and is complete because it is not listed as incomplete. The
  // elbow went 250 of 1000, which is 25.
  expect(running?.rows.map(({ state, travel }) => [state, travel?.percent]).slice(0, 3)).toEqual([
    ['complete', 100],
    ['complete', undefined],
    ['active', 25],
  ])
})
