/*
 * Checks the labels, token countdown and hardware choices of the settings page against English
 * texts. Times are built relative to one fixed moment, so the results do not depend on the real
 * clock.
 */
import { beforeEach, expect, test } from 'vitest'
import { setLanguage, t } from '../../shared/i18n'
import {
  buildSettingsAccessTokenViewModel,
  runHardwareSelectOptions,
  settingsSoftwareStatusLabel,
} from './settingsViewModel'

beforeEach(() => setLanguage('en'))

// The name constructor guards against a lookup that finds inherited object properties.
test.each([
  ['Update Downloaded', 'Downloaded'],
  ['healthy', 'Ready'],
  ['constructor', 'Not checked'],
  [null, 'Not checked'],
])('a software status %j reads "%s"', (status, label) => {
  expect(settingsSoftwareStatusLabel(status, t, 'settings.software.updateUnknown')).toBe(label)
})

const now = Date.parse('2026-03-01T12:00:00Z')
const inSeconds = (seconds: number) => new Date(now + seconds * 1000).toISOString()

// Exactly 300 seconds is still expiring. One millisecond more is valid, yet shows the same clock
// because fractions of a second are dropped. 90061 seconds are one day, one hour, one minute and
// one second.
test.each([
  [inSeconds(300), 'expiring', '00:05:00'],
  [inSeconds(300.001), 'valid', '00:05:00'],
  [inSeconds(0), 'expired', '00:00:00'],
  [inSeconds(-90), 'expired', '00:01:30'],
  [inSeconds(90_061), 'valid', '1d 01:01:01'],
  ['soon', 'unknown', ''],
  [undefined, 'unknown', ''],
])('a token that expires at %j is %s: "%s"', (expiresAt, tone, durationText) => {
  const token = { expiresAt, nowMs: now, translate: t, formatDateTime: String }
  expect(buildSettingsAccessTokenViewModel({ ...token, signedIn: true })).toMatchObject({ tone, durationText })
  expect(buildSettingsAccessTokenViewModel({ ...token, signedIn: false })).toBeNull()
})

test('a run may use this computer or, always, the cloud', () => {
  // The cloud row is filtered out, and the one cloud choice in the result is the fixed entry,
  // present even without rows.
  const rows = [
    { id: 'LOCAL' },
    { hardware_name: 'Workbench', gpu: 'local' },
    { hardware_id: 'cloud:a100', gpu: 'A100' },
  ]
  const local = { label: 'local · free', disabled: false }
  const cloud = { key: 'cloud:auto', value: 'cloud:auto', label: 'Cloud auto', disabled: false }
  expect(runHardwareSelectOptions(rows, t)).toEqual([
    { key: 'LOCAL', value: 'LOCAL', ...local },
    { key: 'local', value: 'local', ...local },
    cloud,
  ])
  expect(runHardwareSelectOptions([], t)).toEqual([cloud])
})
