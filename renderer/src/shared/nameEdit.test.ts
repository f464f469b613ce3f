/*
 * Checks that either the code or the error name is enough to tell a name conflict, and that a
 * plain object with a conflict code, not being an ApiError, gives no message.
 */
import { expect, test } from 'vitest'
import { ApiError } from './api'
import { inlineNameConflictMessage } from './nameEdit'

test.each([
  { error: new ApiError('/x', 'refused', 409, null, { code: 7118 }), message: 'taken' },
  { error: new ApiError('/x', 'refused', 409, null, { errorName: 'model.rename.conflict' }), message: 'taken' },
  { error: new ApiError('/x', 'refused', 409, null, { code: 7131 }), message: '' },
  { error: { code: 7118 }, message: '' },
])('$error.code $error.errorName gives "$message"', ({ error, message }) => {
  expect(inlineNameConflictMessage(error, 'taken')).toBe(message)
})
