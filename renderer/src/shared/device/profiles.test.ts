/*
 * Tests the labels of robot types, the checks that sort followers into families, and the key by
 * which robot types are compared. Inputs mix case, spaces and null, because the functions must
 * cope with raw backend values.
 */
import { expect, test } from 'vitest'
import { robotTypeKey } from './normalization'
import {
  formatRobotTypeLabel,
  isK330DmFollower,
  isK330RsFollower,
  isPhysicalK330RsFollower,
  isSoArmFollower,
} from './profiles'

test.each([
  [' k330-dm ', 'K330 DM'],
  ['HALVEK_K330_RS_FOLLOWER', 'K330 RS'],
  ['vantorel_virtual_so100_leader', 'SOARM (Software)'],
  [' SO100 (Software) ', 'SO100 (Software)'],
  [0, '0'],
  [null, '—'],
  [' ', '—'],
])('the label of %o is %s', (type, label) => {
  expect(formatRobotTypeLabel(type)).toBe(label)
})

// A virtual RS arm counts as 'rs' but not as 'physical rs', and leaders match no check.
test.each([
  { type: ' Halvek_K330_RS_Follower ', is: ['rs', 'physical rs'] },
  { type: 'vantorel_virtual_k330_rs_follower', is: ['rs'] },
  { type: 'vantorel_virtual_k330_dm_follower', is: ['dm'] },
  { type: 'SO100_FOLLOWER', is: ['so'] },
  { type: 'so100_leader', is: [] },
  { type: 'polvo_arm_q57_leader', is: [] },
  { type: null, is: [] },
])('$type counts as $is', ({ type, is }) => {
  const tests = { rs: isK330RsFollower, 'physical rs': isPhysicalK330RsFollower, dm: isK330DmFollower }
  const found = Object.entries({ ...tests, so: isSoArmFollower }).filter(([, test]) => test(type))
  expect(found.map(([name]) => name)).toEqual(is)
})

// Only the two physical SO followers share a key; a virtual one keeps its own.
test.each([
  [' SO101_Follower ', 'so_follower'],
  ['so100_follower', 'so_follower'],
  ['vantorel_virtual_so101_follower', 'vantorel_virtual_so101_follower'],
  [undefined, ''],
])('%o is compared as "%s"', (type, key) => {
  expect(robotTypeKey(type)).toBe(key)
})
