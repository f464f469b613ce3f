/*
 * Checks how a raw notice becomes a toast: blanks and capitals do not matter, an unknown level
 * becomes info, a known code outweighs the message, and no text means no toast.
 */
import { expect, test } from 'vitest'
import { setLanguage } from '../shared/i18n'
import { startupNotice } from './startupNotices'

// The expected text for the code is English.
setLanguage('en')

test.each([
  { notice: { user_message: ' Moved. ', level: 'WARNING ' }, toast: { message: 'Moved.', tone: 'warning' } },
  { notice: { user_message: 'Moved.', level: 'fatal' }, toast: { message: 'Moved.', tone: 'info' } },
  {
    notice: { user_message: 'Moved.', level: 'warning', code: 1048 },
    toast: { message: 'The update failed its health check and the previous version was restored.', tone: 'warning' },
  },
  { notice: { user_message: ' ', level: 'error' }, toast: null },
  { notice: ['Moved.'], toast: null },
])('the notice $notice', ({ notice, toast }) => {
  expect(startupNotice(notice)).toEqual(toast)
})
