/*
 * Checks which sessions count as newly interrupted between two looks at the records, and what the
 * operator is told about them. A session is news only if it was open before, has now ended by a
 * fault and was not announced yet.
 */
import { expect, test } from 'vitest'
import { setLanguage, t } from '../../shared/i18n'
import { type EndedSession, interruptionText, newlyInterruptedSessions } from './interruptedSessions'

setLanguage('en')

/**
 * The end time follows from the reason: session('a') is open and session('a', 'user') has ended.
 * An explicit null keeps a session open although it has a reason.
 */
const session = (session_id: string, end_reason = '', ended_at: string | null = end_reason ? 'now' : null) =>
  ({ session_id, ended_at, end_reason }) satisfies EndedSession

test.each([
  { what: 'history', before: [], now: [session('a', 'camera_lost')], told: [] },
  { what: 'a fault', before: [session('a')], now: [session('a', 'camera_lost')], told: ['a'] },
  { what: 'an unknown fault', before: [session('a')], now: [session('a', 'edge_error_15099')], told: ['a'] },
  { what: 'a farewell', before: [session('a')], now: [session('a', 'user')], told: [] },
  { what: 'a fault that is not the end', before: [session('a')], now: [session('a', 'arm_lost', null)], told: [] },
  {
    what: 'one of several',
    before: [session('b'), session('a')],
    now: [session('b', 'webrtc_failed'), session('a')],
    told: ['b'],
  },
  { what: 'what was told before', before: [session('told')], now: [session('told', 'arm_lost')], told: [] },
])('$what is news: $told', ({ before, now, told }) => {
  // Every row runs with 'told' already announced, which is why the last one stays silent despite
  // its fault.
  const news = newlyInterruptedSessions(before, now, new Set(['told']))
  expect(news.map(({ session_id }) => session_id)).toEqual(told)
})

test.each([
  ['camera_lost', false, 'Error: camera disconnected. The remote service was interrupted.'],
  ['signaling_unreachable', false, 'Error: the remote service was interrupted (Signaling connection lost).'],
  ['webrtc_failed', true, 'Session ended (Media link failed)'],
  ['', false, 'Error: the remote service was interrupted (Unknown reason).'],
])('"%s", with a service that is open: %s, is told as "%s"', (reason, serviceIsOpen, text) => {
  expect(interruptionText(reason, serviceIsOpen, t)).toBe(text)
})
