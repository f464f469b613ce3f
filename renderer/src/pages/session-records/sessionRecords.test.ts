/*
 * Checks how session records are filtered, counted, worded and laid out as a timeline, without
 * rendering a component. The session helper fills in a complete record and each case overrides
 * what it is about. HISTORY is shared by the filter and reason tests, so a record added there
 * changes the expected results of both.
 */
import { expect, test } from 'vitest'
import type { RemoteTeleopSession } from '../../shared/api'
import { setLanguage, t } from '../../shared/i18n'
import { remoteSessionList } from '../../shared/remoteSession'
import { filterSessions, reasonFilterOptions, sessionTexts } from './sessionRecords'
import { buildTimeline } from './sessionTimeline'

// The expected texts below are English, so this has to run before the tests translate anything.
setLanguage('en')

const session = (more: Partial<RemoteTeleopSession>): RemoteTeleopSession => ({
  session_id: 'rts_1',
  device_id: 'edge-1',
  started_at: '2026-01-05T09:00:00Z',
  ended_at: '2026-01-05T09:59:59.9Z',
  end_reason: 'normal',
  robot_type: 'so101_follower',
  events: [],
  ...more,
})

const OPEN = session({ session_id: 'open', ended_at: null, end_reason: '' })
/**
 * 'lost' has an edge id that hides its session id, and 'well' has a name that hides an email
 * shared with 'strange'.
 */
const HISTORY = [
  session({ session_id: 'lost', edge_session_id: 'room-ABC', end_reason: 'camera_lost' }),
  session({ session_id: 'strange', end_reason: 'meteor', operator_email: 'maya@simulated.example' }),
  OPEN,
  session({ session_id: 'well', operator_name: 'Ren', operator_email: 'maya@simulated.example' }),
  session({ session_id: 'lost again', end_reason: 'camera_lost' }),
]

// 'abc' finds 'room-ABC' once trimmed and lowercased. 'MAYA' misses 'well', whose operator reads
// 'Ren', and 'lost' misses the session listed as 'room-ABC'. The unknown reason 'meteor' counts as
// an error.
test.each([
  { search: ' abc ', reason: 'all', found: ['lost'] },
  { search: 'MAYA', reason: 'all', found: ['strange'] },
  { search: 'lost', reason: 'all', found: ['lost again'] },
  { search: '', reason: 'error', found: ['lost', 'strange', 'lost again'] },
  { search: '', reason: 'meteor', found: ['strange'] },
])('"$search" and "$reason" find $found', ({ search, reason, found }) => {
  expect(filterSessions(HISTORY, search, reason).map(({ session_id }) => session_id)).toEqual(found)
})

test('the reasons that occurred can be chosen, in their usual order', () => {
  // Four of the five records are counted, because OPEN has not ended.
  expect(reasonFilterOptions(HISTORY, t).map(({ label, count }) => `${label} ${count}`)).toEqual([
    'Ended normally 1',
    'Camera lost 2',
    'Unknown reason 1',
  ])
})

// 59 minutes and 59.9 seconds are cut to 59:59, not rounded up to an hour. An end before the
// start, or a start that is no date, gives no duration.
test.each([
  { more: {}, duration: '59:59', status: 'Ended' },
  {
    more: { ended_at: '2026-01-05T10:00:00Z', end_reason: 'meteor' },
    duration: '01:00:00',
    status: 'Ended with error',
  },
  { more: { ended_at: '2026-01-05T08:00:00Z' }, duration: '—', status: 'Ended' },
  { more: { started_at: 'long ago' }, duration: '—', status: 'Ended' },
  { more: { ended_at: null, end_reason: '' }, duration: '—', status: 'Active' },
])('$more took $duration and is "$status"', ({ more, ...texts }) => {
  expect(sessionTexts(session(more), t)).toMatchObject(texts)
})

test('the timeline tells what went wrong, and no end that has not come', () => {
  const events = [
    { at: '2026-01-05T09:00:01Z', event: 'connected' },
    { at: '2026-01-05T09:20:00Z', event: 'camera_lost', detail: 'Top camera' },
    { at: '2026-01-05T09:20:01Z', event: 'disconnected' },
  ]
  const told = (record: RemoteTeleopSession) =>
    buildTimeline(record, t).map(({ title, description, isError }) => [title, description, isError])
  // The 'disconnected' event adds no row; the end is told by the record's own ended_at and
  // end_reason.
  expect(told(session({ events, control_mode: 'LEADER', end_reason: 'camera_lost', operator_name: 'Maya' }))).toEqual([
    ['Connection established', 'Operator Maya connected', false],
    ['Control started', 'Using Leader arm control', false],
    ['Camera disconnected', 'Top camera', true],
    ['Session ended', 'Camera lost', true],
  ])
  expect(told(OPEN)).toEqual([['Connection established', '', false]])
})

test('a damaged record leaves the others readable', () => {
  // The null session and the null event must both be dropped on reading, as the code under test
  // destructures them. One connection row remains for each of the two sessions.
  const sessions = remoteSessionList({ sessions: [null, { session_id: 'half', end_reason: 7, events: [null] }, OPEN] })
  expect(filterSessions(sessions, 'half', 'all').map((record) => sessionTexts(record, t).started)).toEqual(['—'])
  expect(sessions.flatMap((record) => buildTimeline(record, t))).toHaveLength(2)
  expect(reasonFilterOptions(sessions, t)).toEqual([])
})
