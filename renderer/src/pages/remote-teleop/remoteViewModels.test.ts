/*
 * Checks the view-model functions with plain values, without rendering anything. Labels are
 * compared as English text, so the language is set before the tests run, and the current time is
 * passed in as a number instead of being faked.
 */
import { expect, test } from 'vitest'
import { setLanguage, t } from '../../shared/i18n'
import { buildRemoteArmSectionViewModel } from './remoteArmViewModel'
import { remoteAccess } from './remoteHeadlineViewModel'
import { commandAgeText } from './remoteSessionViewModel'

setLanguage('en')

test.each([
  [{}, false, 'closed'],
  [{ serviceOn: null }, false, 'unread'],
  [{ pending: 'arm' as const }, false, 'opening'],
  [{ serviceOn: true, pending: 'starting' as const }, false, 'open'],
  [{ serviceOn: true, live: true }, false, 'connected'],
  // Whoever is at the arm counts, whatever the service says of itself.
  [{ live: true, pending: 'stopping' as const }, true, 'controlling'],
  [{ serviceOn: true, live: true, unreachable: true }, true, 'controlling'],
  [{ serviceOn: true, unreachable: true }, false, 'unreachable'],
])('%o, arm moving %s: %s', (more, armMoves, access) => {
  // Each row names only what differs from a service that is off, reachable and idle, which is why
  // the empty row expects 'closed'.
  expect(remoteAccess({ serviceOn: false, unreachable: false, live: false, pending: null, ...more }, armMoves)).toBe(
    access,
  )
})

test.each([
  [5, 'just now'],
  [45, '0 min ago'],
  [3600, '1 h ago'],
  [200_000, '2 d ago'],
])('a command %s seconds ago was "%s"', (seconds, text) => {
  const now = 1_800_000_000_000
  expect(commandAgeText(now / 1000 - seconds, now, t)).toBe(text)
})

test('an arm that nobody has heard of is not called well', () => {
  const arm = (armStatus: object | null, live: boolean) => {
    const facts = { control: null, serviceOn: true, stale: false, now: 0, t }
    // The cast lets a loosely typed status through, as the builder has to cope with missing
    // fields.
    const { badgeLabel, rows, joints } = buildRemoteArmSectionViewModel({ ...facts, armStatus, live } as never)
    return { badgeLabel, fault: rows.find(({ key }) => key === 'estop')?.value, joints }
  }
  expect(arm(null, false)).toEqual({ badgeLabel: 'Ready', fault: '—', joints: [] })
  // The second joint is empty on purpose: at index 1 its key becomes j1, its name J2 and its angle
  // 0.0°.
  const joints = [{ name: 'gripper', position: 12.345 }, {}]
  expect(arm({ connected: true, mode: 'fault', joints }, true)).toEqual({
    badgeLabel: 'Connected',
    fault: 'Fault',
    joints: [
      { key: 'gripper', name: 'GRIPPER', angle: '12.3°' },
      { key: 'j1', name: 'J2', angle: '0.0°' },
    ],
  })
})
