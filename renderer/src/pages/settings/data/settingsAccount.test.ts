/*
 * Checks how an account answer and a cloud session become what the settings show, and how typed
 * passwords and profiles are judged. `read` fixes the session as neither awaited nor unclear. The
 * expected texts therefore follow from the two records and the status alone.
 */
import { expect, test } from 'vitest'
import { setLanguage, t } from '../../../shared/i18n'
import { editedProfile, isWebsiteAccepted, passwordProblem } from '../profileViewModel'
import { readSettingsAccount } from './settingsAccount'

setLanguage('en')

const read = (data: unknown, cloud: unknown = {}, status = 'ready') =>
  readSettingsAccount({ status, data }, { cloud, awaited: false, unclear: false }, t)

// An empty profile email still wins over the cloud's, since `??` passes over only null and
// undefined; the text then falls back. In the last case the cloud tells a username but no email,
// which does not count as signed in.
test.each([
  { profile: { email: '' }, cloud: { user: { email: 'a@b' } }, email: 'Email not bound', name: 'Vantorel User' },
  { profile: {}, cloud: { user: { email: 'a@b', displayName: 'Ada' } }, email: 'a@b', name: 'Ada' },
  { profile: { username: 'Bo' }, cloud: { username: 'Ada' }, email: 'Not signed in', name: 'Bo' },
])('$profile with $cloud: $name, $email', ({ profile, cloud, email, name }) => {
  expect(read({ profile }, cloud)).toMatchObject({ profileEmail: email, username: name })
})

test('a password changes only for an account that was read and allows it', () => {
  const account = { capabilities: { password: true } }
  expect(read(account).passwordAvailable).toBe(true)
  expect(read(account, {}, 'error').passwordAvailable).toBe(false)
  expect(read({ capabilities: { password: 'true' } }).passwordAvailable).toBe(false)
  expect(read({}).accountAvailable).toBe(false)
})

// The order of the checks shows: "123" against "124" is short as well, but the mismatch is told.
// Six blanks pass, so passwords are not trimmed.
test.each([
  { old: 'a', next: '123456', confirm: '', problem: 'settings.password.incomplete' },
  { old: 'a', next: '123', confirm: '124', problem: 'settings.password.mismatch' },
  { old: 'a', next: '12345', confirm: '12345', problem: 'settings.password.short' },
  { old: ' ', next: '      ', confirm: '      ', problem: null },
])('passwords "$next" and "$confirm": $problem', ({ problem, ...passwords }) => {
  expect(passwordProblem(passwords)).toBe(problem)
})

test('an edited profile keeps what was typed over what was read', () => {
  const profile = { username: 'Ada', region: 'North' }
  // A typed blank clears "North" instead of bringing it back.
  expect(editedProfile(profile, { region: ' ', website: ' HTTPS://a.example ' })).toEqual({
    username: 'Ada',
    occupation: '',
    workplace: '',
    region: '',
    locality: '',
    website: 'HTTPS://a.example',
  })
  expect(['', 'HTTPS://a', 'ftp://a', 'a.example'].map(isWebsiteAccepted)).toEqual([true, true, false, false])
})
