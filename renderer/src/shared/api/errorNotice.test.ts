/*
 * Checks the texts and notices made from API errors, from other thrown values and from task
 * records. The tables cover the order in which sources of a text are tried, from the catalogue
 * down to the fallback. The later tests look at the remaining fields of a notice, such as its
 * source and debug text.
 */
import { expect, test } from 'vitest'
import { translateOptional } from '../i18n'
import { ApiError } from './apiError'
import { describeApiError, describeApiErrorNotice, describeTaskError, describeTaskErrorNotice } from './errorNotice'

/**
 * Expected texts come from the catalogue itself, so rewording a translation does not break these
 * tests; removing one of these keys does.
 */
const text = (key: string) => translateOptional(key)!
const unavailable = text('errors.code.1039')
const creditsMissing = text('errors.name.account.credits.insufficient')

// Code 99999 stands for one that the catalogue lacks, which lets a row reach the name or the raw
// message. The missing route has a trace id too, yet its text ends without one, since the suffix
// follows real messages only.
test.each<[string, unknown, string]>([
  [
    'the text of its code before that of its name',
    new ApiError('/a', 'raw', null, null, { code: 1039, errorName: 'account.credits.insufficient' }),
    unavailable,
  ],
  [
    'the text of its name',
    new ApiError('/a', 'raw', 402, null, { code: 99999, errorName: 'account.credits.insufficient' }),
    creditsMissing,
  ],
  [
    'its own words, with the trace id',
    new ApiError('/a', 'raw', 500, null, { code: 99999, traceId: 't7' }),
    'raw [traceID: t7]',
  ],
  [
    'a missing route',
    new ApiError('/a', '', 404, null, { traceId: 't7' }),
    '/a is not available in this backend build yet.',
  ],
  ['no reply', new ApiError('/a', ''), '/a cannot reach backend.'],
  ['a bare status', new ApiError('/a', '', 502), '/a returned 502.'],
  ['the message of another error', new TypeError('No file chosen'), 'No file chosen'],
  ['nothing known', 'just a text', 'unknown error'],
])('an error is described by %s', (_, error, description) => {
  expect(describeApiError(error)).toBe(description)
})

// The third column is the caller's fallback. It replaces a plain text, but gives way to a message
// found in a record.
test.each<[string, unknown, string | undefined, string]>([
  ['a code in digits', { error: { code: ' 1039 ' } }, undefined, unavailable],
  ['other names for its error and code', { error_detail: { error_numeric_code: 1039 } }, undefined, unavailable],
  [
    'a name beside a nested record',
    { error_name: 'account.credits.insufficient', error: { message: 'raw' } },
    '',
    creditsMissing,
  ],
  [
    'a code without digits, which hides the good one behind it',
    { code: 'E_PORT', error_code: 1039, message: 'raw' },
    '',
    'raw',
  ],
  ['a text as its error', { error: ' Disk is full ' }, 'Failed', 'Disk is full'],
  ['no error at all', { status: 'failed' }, 'Failed', 'Failed'],
  ['a plain text', 'Disk is full', undefined, 'Disk is full'],
  ['a plain text where the caller knows better', 'Disk is full', 'Failed', 'Failed'],
])('a task record with %s', (_, record, fallback, description) => {
  expect(describeTaskError(record, fallback)).toBe(description)
})

test('a notice tells where a failed request went and what the backend knew', () => {
  const error = new ApiError(
    '/api/runs',
    'raw',
    500,
    { debug_message: ' Traceback ' },
    { code: 99999, context: { port: 5 } },
  )
  // Compares the listed fields only. The debug text arrives as " Traceback " and is expected
  // without its spaces.
  expect(describeApiErrorNotice(error)).toMatchObject({
    code: 99999,
    message: 'raw',
    debugMessage: 'Traceback',
    source: '/api/runs',
    status: 500,
    context: { port: 5 },
  })
})

test('a notice of a thrown error keeps its stack aside', () => {
  const plain = new Error('Broken')
  expect(describeApiErrorNotice(plain)).toMatchObject({
    code: null,
    message: 'Broken',
    debugMessage: plain.stack,
    errorName: 'Error',
  })
  // A more specific name than "Error" must survive into the notice.
  expect(describeApiErrorNotice(new TypeError('Broken'))).toMatchObject({ message: 'Broken', errorName: 'TypeError' })
  expect(describeApiErrorNotice('Broken')).toMatchObject({ message: 'unknown error', debugMessage: '' })
})

test('a task without an error gives a notice only of its fallback', () => {
  expect(describeTaskErrorNotice(null)).toBeNull()
  // `toEqual` also fails on additional fields, so a notice made of the fallback alone has to stay
  // this small.
  expect(describeTaskErrorNotice(null, 'Failed')).toEqual({
    code: null,
    message: 'Failed',
    debugMessage: '',
    errorName: '',
  })
  // A task record has no request of its own, so the source comes from the path in its context.
  expect(
    describeTaskErrorNotice({ error: { code: 99999, message: 'raw', context: { path: '/api/runs/1' } } }),
  ).toMatchObject({
    code: 99999,
    message: 'raw',
    source: '/api/runs/1',
  })
})
