/*
 * Checks which setup task, if any, is reported as holding the arms for given calibration and
 * motion records. The rows often pair a stage with a status, because the two can disagree once a
 * task has ended.
 */
import { expect, test } from 'vitest'
import { deviceSetupGuardReason } from './setupGuard'

// For a calibration one ended field is enough, whatever the other says. A motion in damped_hold
// still has the arms even when its phase is 'stopped'; a release or a confirmation frees them.
// When both tasks are at work, calibration is named, since it is tested first.
test.each([
  { resources: {}, reason: null },
  { resources: { calibration: { phase: 'follower_range', status: 'running' } }, reason: 'device-calibration' },
  // The stage may stay the one in which the calibration ended.
  { resources: { calibration: { phase: 'follower_range', status: 'succeeded' } }, reason: null },
  { resources: { calibration: { status: 'done' } }, reason: null },
  { resources: { calibration: { status: 'interrupted' } }, reason: null },
  { resources: { calibration: { job: { status: 'running' } } }, reason: 'device-calibration' },
  { resources: { calibration: { job: null } }, reason: null },
  { resources: { calibration: { status: ' NOT_FOUND ' } }, reason: null },
  { resources: { calibration: { phase: 'completed', status: 'completed' } }, reason: null },
  // A cancelled calibration must not lock the operator in.
  { resources: { calibration: { phase: 'cancelled', status: 'cancelled' } }, reason: null },
  { resources: { motion: { phase: 'stopped', status: 'damped_hold' } }, reason: 'device-teleop' },
  { resources: { motion: { status: 'stopping' } }, reason: 'device-teleop' },
  { resources: { motion: { status: 'released', released: true } }, reason: null },
  { resources: { motion: { status: 'damped_hold', released: true } }, reason: null },
  { resources: { motion: { status: 'running', confirmed: true } }, reason: null },
  {
    resources: { calibration: { status: 'running' }, motion: { status: 'damped_hold' } },
    reason: 'device-calibration',
  },
])('$resources is held by $reason', ({ resources, reason }) => {
  expect(deviceSetupGuardReason(resources)).toBe(reason)
})
