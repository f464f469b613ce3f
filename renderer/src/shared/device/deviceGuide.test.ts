/*
 * Table-driven tests for the setup guide: finished steps, a waiting manual calibration, the next
 * port to bind, a bound port that has vanished, and the camera layout. Every case hands plain
 * records to one pure function, so nothing carries over between tests. The port tests share
 * `so100`, a physical leader and follower pair with no ports bound, which the rows spread and
 * extend.
 */
import { expect, test } from 'vitest'
import {
  boundSerialPortMissingAfterScan,
  cameraLayoutFromSetup,
  deviceSetupReadiness,
  manualCalibrationAwaitingNext,
  nextDevicePortBindingRole,
} from './deviceGuide'

test('a step is done only when the backend says exactly that', () => {
  // The text 'true' and the number 1 are truthy, yet neither may mark a step as done.
  const readiness = { model: true, ports: 'true', camera: 1 }
  const none = { model: false, ports: false, camera: false, calibration: false, teleop: false }
  expect(deviceSetupReadiness({ readiness })).toEqual({ ...none, model: true })
  expect(deviceSetupReadiness(null)).toEqual(none)
})

// Case and outer spaces are ignored, but a hyphen is not read as an underscore, so 'awaiting-next'
// does not match.
test.each([
  ['AUTO_Feetech', 'awaiting_next', false],
  ['', ' Awaiting_Next ', true],
  ['manual', 'awaiting-next', false],
])('a calibration of mode "%s" in state "%s" waits for the operator: %s', (mode, state, waits) => {
  expect(manualCalibrationAwaitingNext(mode, state)).toBe(waits)
})

const so100 = { robot_type: 'so100_follower', leader_type: 'so100_leader' }
// A port of ' ' counts as unbound. A virtual leader rules out binding for the whole pair, even
// though the follower is physical.
test.each([
  { setup: so100, role: 'leader' },
  { setup: { ...so100, leader_port: ' ' }, role: 'leader' },
  { setup: { ...so100, leader_port: 'COM3' }, role: 'follower' },
  { setup: { ...so100, leader_port: 'COM3', robot_port: 'COM4' }, role: null },
  { setup: { ...so100, leader_type: 'Vantorel_Virtual_so100_leader' }, role: null },
  { setup: { robot_type: 'so100_follower' }, role: null },
  { setup: { robot_type: 'so100_follower' }, followerOnly: true, role: 'follower' },
  { setup: { ...so100, robot_port: 'COM4' }, followerOnly: true, role: null },
  { setup: null, role: null },
])('next to bind in $setup: $role', ({ setup, followerOnly, role }) => {
  expect(nextDevicePortBindingRole(setup, { followerOnly })).toBe(role)
})

test.each([
  { name: 'before the first scan', ports: null, setup: { ...so100, leader_port: 'COM3' }, missing: false },
  { name: 'after an empty scan', ports: [], setup: { ...so100, leader_port: 'COM3' }, missing: true },
  { name: 'when it was found', ports: ['COM3'], setup: { ...so100, leader_port: 'COM3' }, missing: false },
  { name: 'when none is bound', ports: [], setup: so100, missing: false },
])('the leader port is missing $name: $missing', ({ ports, setup, missing }) => {
  expect(boundSerialPortMissingAfterScan(ports, setup, 'leader')).toBe(missing)
})

test('a CAN channel is never missed among the serial ports', () => {
  const setup = { robot_type: 'halvek_k330_rs_follower', robot_port: 'can0' }
  expect(boundSerialPortMissingAfterScan([], setup, 'follower')).toBe(false)
  // The virtual arm does not count as a CAN device, so its 'can0' is looked up among the serial
  // ports and the empty scan reports it missing.
  const virtual = { robot_type: 'vantorel_virtual_k330_rs_follower', robot_port: 'can0' }
  expect(boundSerialPortMissingAfterScan([], virtual, 'follower')).toBe(true)
})

// The setup mode alone gives no layout; only the role of the second camera does.
test.each([
  [{ camera_wrist_role: ' Wrist ' }, 'front_wrist'],
  [{ cameraWristRole: 'side' }, 'front_side'],
  [{ camera_setup_mode: 'front_side' }, null],
])('%o has the layout %s', (setup, layout) => {
  expect(cameraLayoutFromSetup(setup)).toBe(layout)
})
