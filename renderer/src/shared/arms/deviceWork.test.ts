/*
 * Checks which record currentDeviceTasks picks for each kind of work when the last load and the
 * screen's own knowledge differ, and which work deviceNavigationReason names as holding the arms.
 * The cases start from empty fixtures and fill in only the work they are about. The two functions
 * are tested apart: the second gets records written by hand, not the result of the first.
 */
import { expect, test } from 'vitest'
import { currentDeviceTasks, deviceNavigationReason, type ListedDeviceTasks } from './deviceWork'

const NOTHING = { calibration: null, motion: null, gravity: null, sessionZero: null }
const NOTHING_LISTED: ListedDeviceTasks = {
  calibration: { active: {}, latest: {} },
  motion: { active: {}, latest: {} },
  gravityActive: null,
  sessionZero: null,
}
const job = (job_id: string, status: string) => ({ job_id, status })

// With own job a stopped and b listed as running, own is over and the ids differ, so b wins. With
// own b running and a listed as stopped, own wins because it is not over.
test.each([
  { case: 'nothing at all', shown: undefined },
  { case: 'the active one before the latest', active: job('b', 'running'), latest: job('a', 'completed'), shown: 'b' },
  { case: 'the latest without an active one', latest: job('a', 'completed'), shown: 'a' },
  {
    case: 'one just started, before any load lists it',
    own: job('b', 'running'),
    latest: job('a', 'stopped'),
    shown: 'b',
  },
  { case: 'another one, once one’s own has ended', own: job('a', 'stopped'), active: job('b', 'running'), shown: 'b' },
])('calibration shown: $case', ({ active, latest, own, shown }) => {
  const listed = { ...NOTHING_LISTED, calibration: { active: { job: active }, latest: { job: latest } } }
  expect(currentDeviceTasks(listed, { ...NOTHING, calibration: own ?? null }).calibration.job_id).toBe(shown)
})

test('what this screen learned last of a task counts more than an older load', () => {
  const listed = { ...NOTHING_LISTED, sessionZero: { session_zero_id: 'z', status: 'waiting_confirmation' } }
  const own = { session_zero_id: 'z', status: 'completed' }
  // Both records have the id z, so the ended own one replaces the listed one; toBe asks for the
  // very same object.
  expect(currentDeviceTasks(listed, { ...NOTHING, sessionZero: own }).sessionZero).toBe(own)
})

const stopped = { verification_id: 'v', status: 'stopped' }
// The calibration error counts without proof of the binding. An acknowledged failure is ruled out
// before that proof is looked at, even when the flag stands beside the session and not in it.
test.each([
  {
    case: 'fits the arms as they are bound',
    latest: { session: stopped, proof_matches_current_binding: true },
    counts: true,
  },
  { case: 'is about other arms', latest: { session: stopped }, counts: false },
  {
    case: 'failed because the calibration is invalid',
    latest: { session: { ...stopped, error: { name: 'setup.teleop.calibration_invalid' } } },
    counts: true,
  },
  {
    case: 'was judged abnormal',
    latest: { session: stopped, proof_matches_current_binding: true, failure_acknowledged: true },
    counts: false,
  },
])('a test that has ended counts when it $case: $counts', ({ latest, counts }) => {
  const { motion } = currentDeviceTasks({ ...NOTHING_LISTED, motion: { active: {}, latest } }, NOTHING)
  expect(motion.verification_id).toBe(counts ? 'v' : undefined)
})

// Rows with two kinds of work pin the order of the checks: session zero before gravity, gravity
// before calibration. A stopped test still holds the arms while its phase is damped_hold, and
// released: true ends that hold.
test.each([
  {
    holder: 'device-session-zero',
    sessionZero: { id: 'z', status: 'preparing' },
    gravity: { id: 'g', phase: 'active' },
  },
  { holder: 'device-gravity', gravity: { id: 'g', phase: 'active' }, calibration: job('a', 'running') },
  { holder: 'device-calibration', calibration: { ...job('a', 'awaiting_next'), phase: 'leader_zero' } },
  { holder: 'device-teleop', motion: { id: 'v', status: 'stopped', phase: 'damped_hold' } },
  {
    holder: null,
    motion: { id: 'v', status: 'damped_hold', released: true },
    sessionZero: { id: 'z', status: 'skipped' },
  },
])('the arms are held by $holder', ({ holder, ...tasks }) => {
  expect(deviceNavigationReason({ calibration: {}, motion: {}, gravity: {}, sessionZero: {}, ...tasks })).toBe(holder)
})
