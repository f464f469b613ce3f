import { expect, test } from 'vitest'
import { startupNotice } from './startupNotices'

test.each([
  { notice: { user_message: ' Moved. ', level: 'WARNING ' }, toast: { message: 'Moved.', tone: 'warning' } },
  { notice: { user_message: 'Moved.', level: 'fatal' }, toast: { message: 'Moved.', tone: 'info' } },
  { notice: { user_message: ' ', level: 'error' }, toast: null },
  { notice: ['Moved.'], toast: null },
])('the notice $notice', ({ notice, toast }) => {
  expect(startupNotice(notice)).toEqual(toast)
})
