/*
 * Checks how a policy's declared robots and cameras are held against a setup. The table feeds
 * differently shaped models to the verdict function, and a second test reads the finished English
 * warnings. The language is set once for both, since the expected sentences are written out.
 */
import { expect, test } from 'vitest'
import { setLanguage, t } from './i18n'
import { modelCompatibilityWarnings, modelRobotCompatibility } from './runModelCompatibility'

setLanguage('en')

test.each([
  { model: { device_requirements: { robot_type: 'so_follower' } }, verdict: 'supported' },
  {
    model: { supported_robot_types: [], device_requirements: { robot_type: 'SO101_follower ' } },
    verdict: 'supported',
  },
  { model: { supported_robot_types: 'gripper,, so100_follower' }, verdict: 'supported' },
  { model: { supported_robot_types: ['gripper'] }, verdict: 'unsupported' },
  { model: { supported_robot_types: ['vantorel_virtual_so101_follower'] }, verdict: 'unsupported' },
  { model: {}, verdict: 'unknown' },
  { model: null, verdict: 'unknown' },
])('$model on an SO101: $verdict', ({ model, verdict }) => {
  // The three supported rows differ in spelling, yet all reach the same key as this padded
  // upper-case type.
  expect(modelRobotCompatibility(model, { robot_type: 'SO101_FOLLOWER ' })).toBe(verdict)
  // The first field decides, also when it is blank.
  expect(modelRobotCompatibility(model, { robot_type: '', robotType: 'so101_follower' })).toBe('unknown')
})

test('what does not fit is named, the arm first', () => {
  const model = { supported_robot_types: ['halvek_k330_rs_follower'], required_camera_roles: ['front', 'Wrist'] }
  const setup = { robot_type: 'so101_follower', camera_front_index: 0, camera_wrist_index: 2 }
  // Front counts as present although its index is 0. The wrist camera has an index but no role, so
  // "Wrist" stays missing.
  expect(modelCompatibilityWarnings(model, setup, t)).toEqual([
    "Current robot type SO101 does not match this model's supported range: K330 RS.",
    'Current setup is missing camera roles required by this model: Gripper Camera.',
  ])
  expect(modelCompatibilityWarnings({ required_camera_roles: ['front'] }, setup, t)).toEqual([])
})
