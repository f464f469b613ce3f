/*
 * Checks when a setup's sampling rate must change and to what, for arms of each family and for the
 * follower that is locked to one rate. The main table goes from stored preferences to migration
 * state to intent, as a caller would; the rest check family detection, the lock and the reading of
 * a rate.
 */
import { expect, test } from 'vitest'
import {
  collectionCurrentDatasetFps,
  collectionRsSamplingLocked,
  collectionSamplingMigrationIntent,
  collectionSamplingMigrationStateFromPreferences,
  collectionSamplingRobotFamily,
} from './collectionSampling'

const CURRENT = 'sampling-defaults-v0.7.5'
const SO = 'so101_follower'
const DM = 'halvek_k330_dm_follower'
const RS = 'halvek_k330_rs_follower'
const OTHER = 'six_axis_arm'

// Without a stored family the rate hints at one: 60 on SO arms implies polvo, a change of family,
// so it becomes 30. The 120 implies none, but is an earlier default until the migration is
// recorded. A changed family yields an intent even when the rate already fits, as with DM at 60.
test.each([
  [SO, 30, null, null],
  [SO, 60, null, 30],
  [SO, 120, null, 30],
  [SO, 120, 'soarm', null],
  [DM, 30, null, 60],
  [DM, 120, null, 60],
  [DM, 60, 'soarm', 60],
  [OTHER, 120, null, null],
  [OTHER, 120, 'soarm', 120],
  [OTHER, 30, null, 120],
  [RS, 60, 'polvo', 30],
  [RS, 30, 'polvo', null],
  [SO, undefined, 'soarm', 30],
  [SO, '29.5', 'soarm', 30],
])('%s at %s frames a second, last brought to the defaults of %s: becomes %s', (robot_type, fps, family, target) => {
  const state = collectionSamplingMigrationStateFromPreferences(
    family ? { collection_sampling_defaults_version: `${CURRENT} `, collection_sampling_robot_family: family } : {},
  )
  expect(collectionSamplingMigrationIntent({ robot_type, fps }, state)?.targetFps ?? null).toBe(target)
})

test('the follower decides before the leader which family the arms are', () => {
  expect(collectionSamplingRobotFamily({ robot_type: SO, leader_type: 'polvo_arm_q57_leader' })).toBe('soarm')
  expect(collectionSamplingRobotFamily({ leader_type: 'polvo_arm_q57_leader' })).toBe('polvo')
})

// The "rs" must end the text or be followed by a separator, which is why "rsx" does not lock.
test.each([
  ['K330 RS', true],
  ['k330rs', true],
  [RS, true],
  ['k330 rsx', false],
  [DM, false],
])('%s records at one rate only: %s', (robot_model, locked) => {
  expect(collectionRsSamplingLocked({ robot_model })).toBe(locked)
})

test('a rate is a whole number above 0, also when it is written as text', () => {
  expect([0, -30, 29.5, 'fast', '60'].map((fps) => collectionCurrentDatasetFps({ fps }))).toEqual([
    null,
    null,
    null,
    null,
    60,
  ])
})
