/*
 * Checks how a recent session's time is worded in each language, and which of several flags names
 * the service.
 */
import { afterEach, expect, test } from 'vitest'
import { type Language, setLanguage, t } from '../../shared/i18n'
import { buildRecentSessionRow, remoteServiceBadge } from './remoteOverviewViewModel'

// The language is global to the module, so it is put back for the tests that follow.
afterEach(() => setLanguage('en'))

/**
 * Months count from zero: 10 is November, which is why the third case reads `11/3`.
 */
const NOW = new Date(2026, 10, 24, 18, 0)
/**
 * Built in local time and then written as UTC. The code under test reads it back in local time, so
 * the expected clock holds in any time zone.
 */
const at = (...time: [number, number, number, number, number]) => new Date(2026, ...time).toISOString()

test.each<{ language: Language; started: string; ended: string | null; when: string }>([
  { language: 'en', started: at(10, 24, 14, 5, 0), ended: at(10, 24, 14, 9, 5), when: 'Today 14:05 · 04:05' },
  { language: 'zh', started: at(10, 24, 14, 5, 0), ended: at(10, 24, 14, 9, 5), when: '今天 14:05 · 04 分 05 秒' },
  { language: 'zh', started: at(10, 3, 0, 5, 0), ended: at(10, 3, 1, 7, 3), when: '11/3 00:05 · 01:02:03' },
  { language: 'fr', started: at(10, 3, 14, 5, 0), ended: null, when: '03/11 14:05 · —' },
  { language: 'en', started: 'once', ended: 'later', when: 'once · —' },
])('in $language a session from $started to $ended reads "$when"', ({ language, started, ended, when }) => {
  setLanguage(language)
  // Supplies the remaining fields; only the two times matter to `when`.
  const session = { session_id: 's', device_id: 'd', end_reason: '', robot_type: '', events: [] }
  expect(buildRecentSessionRow({ ...session, started_at: started, ended_at: ended }, t, NOW).when).toBe(when)
})

test.each([
  [{ serviceOn: true, connected: true, controlling: true, stopped: false }, 'Controlling'],
  [{ serviceOn: true, connected: false, controlling: false, stopped: false }, 'Connectable'],
  // Nobody may read "nobody is there" when nobody knows.
  [{ serviceOn: true, connected: false, controlling: false, stopped: true }, 'Unavailable'],
  [{ serviceOn: false, connected: false, controlling: false, stopped: true }, 'Off'],
])('%o is called "%s"', (state, label) => {
  expect(remoteServiceBadge(state, t).label).toBe(label)
})
