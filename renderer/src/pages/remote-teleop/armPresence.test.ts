/*
 * Checks the verdicts drawn from a serial port list and from a CAN scan, and how several verdicts
 * are merged. The tables keep two outcomes apart: an arm that was looked for and is missing, and
 * one about which the scan says nothing. Scan results are passed in as plain data, so no scan runs
 * here.
 */
import { expect, test } from 'vitest'
import { armRolesForSetup, canArmPresence, combineArmPresence, serialArmPresence } from './armPresence'

/**
 * The blanks around COM12 are deliberate: the first row below finds the follower only if the port
 * is trimmed before it is compared.
 */
const SO = { robot_type: 'so101_follower', robot_port: ' COM12 ', leader_port: 'COM16' }
/**
 * This follower is on CAN and no leader port is set, so the serial check has nothing to look for,
 * even when its scan failed.
 */
const RS = { robot_type: 'halvek_k330_rs_follower', robot_port: 'PCAN_USBBUS1', leader_type: 'polvo_arm_q57_leader' }

test.each([
  { setup: SO, ports: [{ path: 'COM12' }, 'COM16'], missing: [], unknown: false },
  { setup: SO, ports: [{ device_path: 'COM16' }], missing: ['follower'], unknown: false },
  { setup: SO, ports: [], missing: ['follower', 'leader'], unknown: false },
  { setup: SO, ports: null, missing: [], unknown: true },
  { setup: RS, ports: [], missing: [], unknown: false },
  { setup: RS, ports: null, missing: [], unknown: false },
  { setup: { robot_type: 'so101_follower' }, ports: null, missing: [], unknown: false },
])('among the ports $ports of $setup.robot_type, $missing is missing', ({ setup, ports, ...presence }) => {
  expect(serialArmPresence(setup, ['follower', 'leader'], ports)).toEqual(presence)
})

const channel = (more: object) => [{ channel: 'PCAN_USBBUS1', ...more }]
test.each([
  { found: channel({ responsive: true, verified: true }), missing: [], unknown: false },
  { found: channel({ responsive: true, verified: false }), missing: ['follower'], unknown: false },
  { found: channel({ status: 'adapter_error', responsive: false }), missing: ['follower'], unknown: false },
  { found: channel({ responsive: null }), missing: [], unknown: true },
  { found: [{ channel: 'PCAN_USBBUS5', responsive: false }], missing: [], unknown: true },
  { found: [], missing: [], unknown: true },
  { found: null, missing: [], unknown: true },
])('the CAN scan $found says: missing $missing, unknown $unknown', ({ found, ...presence }) => {
  expect(canArmPresence(RS, found)).toEqual(presence)
  // Without a channel there is nothing to look for, so even a failed scan leaves nothing unknown.
  expect(canArmPresence({ ...RS, robot_port: '' }, found)).toEqual({ missing: [], unknown: false })
})

test('only arms with a place are looked for, and verdicts add up', () => {
  expect([armRolesForSetup(null), armRolesForSetup(RS), armRolesForSetup(SO)]).toEqual([
    [],
    ['follower'],
    ['follower', 'leader'],
  ])
  const one = { missing: ['follower' as const], unknown: false }
  const other = { missing: ['follower' as const, 'leader' as const], unknown: true }
  expect(combineArmPresence([one, other])).toEqual(other)
})
