/*
 * Checks the joint rows of automatic and manual SO arm calibration and the labels, stages and
 * percentages of the K330 mechanical zero. Each table row describes a backend job in a few fields,
 * and the states it should lead to are written as a short string.
 */
import { expect, test } from 'vitest'
import { autoCalibrationJointRows, k330CalibrationPresentation, soArmManualCalibrationGuidance } from './calibration'

/**
 * Keeps the first letter of each state, in row order: 'pccapp' is one pending joint, two complete,
 * one active and two pending.
 */
const states = (rows: { state: string }[]) => rows.map(({ state }) => state[0]).join('')

// Twelve letters are the leader's six joints followed by the follower's. In follower_auto_starting
// no target is given, so both arms show, and the leader counts as done because the follower is
// already at work.
test.each([
  {
    job: {
      target: 'follower',
      phase: 'follower_auto_calibrating',
      auto_scan_completed_motors: ['shoulder_lift', 'elbow_flex'],
      auto_scan_current_motor: 'wrist_flex',
    },
    rows: 'pccapp',
  },
  { job: { phase: 'follower_auto_starting' }, rows: 'ccccccpppppp' },
  { job: { target: 'both', phase: 'completed' }, rows: 'cccccccccccc' },
  { job: { phase: 'leader_auto_importing', auto_scan_current_motor: 'gripper' }, rows: 'pppppppppppp' },
])('joints of an automatic calibration in $job.phase', ({ job, rows }) => {
  expect(states(autoCalibrationJointRows({ mode: 'auto_feetech', ...job }))).toBe(rows)
  // The automatic rows need the mode in lower case, while the manual guidance below also
  // recognises it in capitals and then stays empty.
  expect(autoCalibrationJointRows({ mode: 'AUTO_FEETECH', ...job })).toEqual([])
})

// Without any word on the joints, the first is active and the others wait. Once only the gripper
// is named as incomplete, the other five are complete and the gripper is the active one.
test.each([
  { job: { phase: 'follower_center' }, centerPoseOf: 'follower', rows: '' },
  { job: { phase: 'leader_range' }, centerPoseOf: null, rows: 'appppp' },
  { job: { phase: 'leader_range', range_joints_incomplete: ['gripper'] }, centerPoseOf: null, rows: 'ccccca' },
  { job: { phase: 'leader_range', range_joints_ready: true }, centerPoseOf: null, rows: 'cccccc' },
  { job: { phase: 'leader_finalizing' }, centerPoseOf: null, rows: 'cccccc' },
  { job: { phase: 'completed' }, centerPoseOf: null, rows: '' },
  { job: { phase: 'leader_range', mode: 'AUTO_FEETECH' }, centerPoseOf: null, rows: '' },
])('what the hand does in $job.phase', ({ job, centerPoseOf, rows }) => {
  const guidance = soArmManualCalibrationGuidance(job)
  expect([guidance.centerPoseOf, states(guidance.jointRows)]).toEqual([centerPoseOf, rows])
})

// The letters stand for leader, follower and complete; a run for the follower alone lacks the
// first. A canceled job keeps the progress it had reached, here 50 percent with the leader
// complete.
test.each([
  { job: {}, stages: 'app', phase: 'leader', status: 'awaitingConfirm', prompt: 'leaderZero', percent: 0 },
  {
    job: {},
    alone: true,
    stages: 'ap',
    phase: 'follower',
    status: 'awaitingConfirm',
    prompt: 'followerZero',
    percent: 0,
  },
  {
    job: { phase: 'leader_finalizing' },
    stages: 'app',
    phase: 'leader',
    status: 'saving',
    prompt: 'leaderSaving',
    percent: 0,
  },
  {
    job: { phase: 'follower_zero' },
    stages: 'cap',
    phase: 'follower',
    status: 'awaitingConfirm',
    prompt: 'followerZero',
    percent: 50,
  },
  {
    job: { phase: 'follower_zero', status: 'canceled' },
    stages: 'cap',
    phase: 'stopped',
    status: 'stopped',
    prompt: 'stopped',
    percent: 50,
  },
  { job: { phase: 'failed' }, stages: 'app', phase: 'failed', status: 'failed', prompt: 'failed', percent: 0 },
  {
    job: { status: 'completed' },
    stages: 'ccc',
    phase: 'complete',
    status: 'complete',
    prompt: 'complete',
    percent: 100,
  },
  {
    job: { status: 'completed' },
    alone: true,
    stages: 'cc',
    phase: 'complete',
    status: 'complete',
    prompt: 'completeFollower',
    percent: 100,
  },
])('mechanical zero: $phase, $status, $prompt', ({ job, alone, stages, phase, status, prompt, percent }) => {
  // Rows without 'alone' pass undefined, for which the default of false steps in.
  const shown = k330CalibrationPresentation(job, { followerOnly: alone })
  expect(states([...shown.stages])).toBe(stages)
  expect([shown.phaseLabelKey, shown.statusLabelKey, shown.promptKey, shown.progressPercent]).toEqual([
    `device.calibration.k330.phase.${phase}`,
    `device.calibration.k330.status.${status}`,
    `device.calibration.k330.prompt.${prompt}`,
    percent,
  ])
})
