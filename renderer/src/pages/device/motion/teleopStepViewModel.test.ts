/*
 * Each row gives the least input that leads `teleopReadinessState` to one state, and the row's
 * name is that state. Rows with several hints at once fix the precedence: a start under way gives
 * 'preparing' even though teleop readiness is already true.
 */
import { expect, test } from 'vitest'
import { teleopReadinessState } from './teleopStepViewModel'

const ready = { calibration: true }
/**
 * `more` is spread last, so a row can add `released`, `confirmed` or `error`, or override the
 * status.
 */
const record = (status: string, more = {}) => ({ verification_id: 'v', status, phase: status, ...more })

test.each([
  { state: 'blocked' },
  { state: 'ready', readiness: ready },
  { state: 'ready', setup: { robot_type: 'vantorel_virtual_so101_follower' } },
  { state: 'preparing', readiness: { calibration: true, teleop: true }, starting: true },
  { state: 'preparing', readiness: ready, sessionZero: { id: 'z', status: 'waiting_confirmation' } },
  { state: 'preparing', motion: record('preparing') },
  { state: 'active', motion: record('running'), readiness: { calibration: true, teleop: true } },
  { state: 'stopping', motion: record('running'), stopping: true },
  { state: 'stopping', motion: record('damped_hold') },
  { state: 'result', motion: record('damped_hold', { released: true }), readiness: ready },
  { state: 'failed', motion: record('stopped', { error: { code: 4021 } }), readiness: ready },
  { state: 'failed', motion: record('failed'), readiness: ready },
  {
    state: 'verified',
    motion: record('confirmed', { confirmed: true }),
    readiness: { calibration: true, teleop: true },
  },
  // The operator's word counts once the backend has taken it.
  { state: 'ready', motion: record('confirmed', { confirmed: true }), readiness: ready },
])('$state', ({ state, setup, readiness, motion = {}, sessionZero = {}, starting = false, stopping = false }) => {
  // A row without `motion` gets an empty record, which has no verification id, so the outcome then
  // rests on session zero, `starting` and the setup.
  const tasks = { calibration: {}, gravity: {}, motion, sessionZero }
  expect(teleopReadinessState({ tasks, setup: { ...setup, readiness }, starting, stopping })).toBe(state)
})
