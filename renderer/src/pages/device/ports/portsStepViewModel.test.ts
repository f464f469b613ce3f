/*
 * Checks buildPortsStep on plain setup and scan objects, without rendering or device calls. The
 * tables vary which ports are bound and what a scan found, then compare rows, arm states and the
 * role to bind next. Throughout, a null scan means nobody has looked, while an empty one means
 * nothing was there.
 */
import { expect, test } from 'vitest'
import { t } from '../../../shared/i18n'
import { buildPortsStep } from './portsStepViewModel'

const SO_ARMS = { robot_type: 'so101_follower', leader_type: 'so101_leader' }
/**
 * Mixes the transports: this leader binds over serial and its follower over CAN, so each arm
 * depends on its own half of the scan.
 */
const K330_RS = { robot_type: 'halvek_k330_rs_follower', leader_type: 'polvo_arm_q57_leader' }
const SERIAL = ['/dev/a', '/dev/b']
const CAN = {
  interfaces: [
    { channel: 'can0', responsive: true },
    { channel: 'can1', status: 'no_response' },
  ],
}

// Row order counts: bound ports the scan did not find come first, which puts '/dev/gone' ahead of
// '/dev/a'. With a null scan both bound ports are listed that way, yet missing stays false.
test.each([
  {
    case: 'nothing bound: every port is offered to the leader',
    setup: SO_ARMS,
    scan: { serialPorts: SERIAL, canInterfaces: null },
    role: 'leader',
    rows: ['/dev/a bindable', '/dev/b bindable'],
  },
  {
    case: 'the leader’s own port is not offered to the follower',
    setup: { ...SO_ARMS, leader_port: '/dev/a' },
    scan: { serialPorts: SERIAL, canInterfaces: null },
    role: 'follower',
    rows: ['/dev/a leader', '/dev/b bindable'],
  },
  {
    case: 'a CAN channel is no port for a leader',
    setup: K330_RS,
    scan: { serialPorts: SERIAL, canInterfaces: CAN },
    role: 'leader',
    rows: ['/dev/a bindable', '/dev/b bindable'],
  },
  {
    case: 'only a CAN channel fits the RS follower',
    setup: { ...K330_RS, leader_port: '/dev/a' },
    scan: { serialPorts: SERIAL, canInterfaces: CAN },
    role: 'follower',
    rows: ['/dev/a leader', 'can0 bindable', 'can1 bindable, silent'],
  },
  {
    case: 'remote projects have no leader to plug in',
    setup: K330_RS,
    followerOnly: true,
    scan: { serialPorts: null, canInterfaces: CAN },
    role: 'follower',
    rows: ['can0 bindable', 'can1 bindable, silent'],
  },
  {
    case: 'a bound port that is gone is told as missing',
    setup: { ...SO_ARMS, leader_port: '/dev/gone', robot_port: '/dev/a' },
    scan: { serialPorts: SERIAL, canInterfaces: null },
    role: null,
    missing: true,
    rows: ['/dev/gone leader, not found', '/dev/a follower', '/dev/b other'],
  },
  {
    case: 'before the first scan nothing is missing',
    setup: { ...SO_ARMS, leader_port: '/dev/gone', robot_port: '/dev/a' },
    scan: { serialPorts: null, canInterfaces: null },
    role: null,
    rows: ['/dev/gone leader, not found', '/dev/a follower, not found'],
  },
])('$case', ({ setup, followerOnly = false, scan, role, missing = false, rows }) => {
  const step = buildPortsStep(setup, followerOnly, scan, t)
  // A bound port that was not found has canBind false too, so "silent" is added just for found
  // rows; otherwise '/dev/gone' would carry both remarks.
  const described = step.rows.map(
    ({ value, state, found, canBind }) =>
      `${value} ${state}${found ? '' : ', not found'}${found && !canBind ? ', silent' : ''}`,
  )
  expect([step.bindingRole, step.missing, described]).toEqual([role, missing, rows])
})

test.each([
  { case: 'nobody has looked', scan: { serialPorts: null, canInterfaces: null }, states: ['unseen', 'unseen'] },
  { case: 'both are there', scan: { serialPorts: SERIAL, canInterfaces: CAN }, states: ['found', 'found'] },
  {
    case: 'the channel does not answer',
    scan: { serialPorts: SERIAL, canInterfaces: { interfaces: [{ channel: 'can0', status: 'no_response' }] } },
    states: ['found', 'unseen'],
  },
  {
    case: 'the channel is open, but no servo answers',
    scan: { serialPorts: SERIAL, canInterfaces: [{ channel: 'can0', responsive: true, status: 'partial' }] },
    states: ['found', 'unseen'],
  },
  {
    case: 'both are gone',
    scan: { serialPorts: [], canInterfaces: { interfaces: [] } },
    states: ['missing', 'missing'],
  },
])('bound arms, $case', ({ scan, states }) => {
  // States come in the order leader, follower. An open channel with a status hint is 'unseen'
  // rather than 'missing', because its row exists but cannot vouch for the arm.
  const step = buildPortsStep({ ...K330_RS, leader_port: '/dev/a', robot_port: 'can0' }, false, scan, t)
  expect(step.arms.map(({ state }) => state)).toEqual(states)
})

test('arms that nobody has chosen are not called bound', () => {
  // With no role to bind and no ports set, the hint must not fall through to the one for a
  // completed step.
  const { complete, hint } = buildPortsStep({}, false, { serialPorts: null, canInterfaces: null }, t)
  expect([complete, hint]).toEqual([false, 'device.model.selectPrompt'])
})

test('"no port found" needs a scan of the kind that is wanted', () => {
  const nothingFound = (setup: object, serialPorts: string[] | null, canInterfaces: object | null) =>
    buildPortsStep({ ...K330_RS, ...setup }, false, { serialPorts, canInterfaces }, t).nothingFound
  const leaderBound = { leader_port: '/dev/a' }
  // Each call has scanned just the transport that is not wanted: CAN while the leader is next,
  // serial while the follower is next. Neither may claim that nothing was found.
  expect([nothingFound({}, null, {}), nothingFound(leaderBound, ['/dev/a'], null)]).toEqual([null, null])
  expect(nothingFound({}, [], null)).toBe('device.ports.empty.title')
  // An empty object is not null, so it counts as a CAN scan without interfaces. '/dev/a' is listed
  // as the leader's own row, which leaves nothing bindable.
  expect(nothingFound(leaderBound, ['/dev/a'], {})).toBe('device.can.adapterError')
})
