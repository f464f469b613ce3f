/*
 * Checks when a connection reply becomes a warning and what the warning then says. Each row pairs
 * a reply with null, for no notice, or with the joined reasons and the codes expected in the
 * notice's context.
 */
import { expect, test } from 'vitest'
import { setLanguage, t } from '../i18n'
import { armConnectionWarningNotice } from './armConnection'

setLanguage('en')

const setup = { code: 'setup_incomplete' }
/**
 * Its code is a known one, so the translated text wins and this title must not show up in the
 * message.
 */
const follower = { code: 'follower_not_connected', title: 'ignored' }

test.each([
  { connection: null, reasons: null },
  { connection: { ready: true, issues: [follower] }, reasons: null },
  { connection: { ready: 'false', issues: [follower] }, reasons: null },
  { connection: { ready: false, issues: follower }, reasons: null },
  { connection: { ready: false, issues: [{ code: 7 }, null, { title: ' ' }] }, reasons: null },
  {
    connection: { ready: false, issues: [setup, follower] },
    reasons: 'Device setup is incomplete; Follower arm is not connected',
    issues: ['setup_incomplete', 'follower_not_connected'],
  },
  {
    connection: {
      ready: false,
      issues: [{ title: 'Cable loose' }, { code: 'power', title: 'No power' }, { code: 'x' }],
    },
    reasons: 'Cable loose; No power; x',
    issues: ['power', 'x'],
  },
])('$connection warns of $reasons', ({ connection, reasons, issues }) => {
  // The expected sentences are English, which is why the language is set before any case runs.
  const notice = armConnectionWarningNotice(connection, t)
  if (reasons === null) expect(notice).toBeNull()
  else expect(notice).toMatchObject({ message: `The device is not ready: ${reasons}`, context: { issues } })
})
