/*
 * Fixes the rules for loosely typed account and settings records: which values count as text or as
 * an amount, which of two spellings decides, and where a list may hide. The helpers are pure, so
 * the tests share nothing but the sample row.
 */
import { expect, test } from 'vitest'
import {
  accountArray,
  accountCapabilityEnabled,
  accountField,
  accountNumber,
  normalizedStatus,
  preferenceBoolean,
  preferenceField,
  settingsListItems,
  str,
} from './settingsRecord'

// Zero and false are real values and stay. Blank text and the words for nothing, in any case, give
// the dash.
test.each([
  [undefined, '—'],
  [null, '—'],
  [[1], '—'],
  ['  ', '—'],
  ['NULL', '—'],
  ['Undefined', '—'],
  [0, '0'],
  [false, 'false'],
  [' left arm ', 'left arm'],
])('%j reads as "%s"', (value, text) => {
  expect(str(value)).toBe(text)
})

// `Number('')` would be 0 and `Number(true)` 1, so both are sorted out before the conversion.
test.each([
  ['12', 12],
  [' 0 ', 0],
  [-1, null],
  ['twelve', null],
  ['', null],
  [true, null],
  [[5], null],
  [Number.POSITIVE_INFINITY, null],
])('an amount of %j counts as %j', (hours, number) => {
  expect(accountNumber({ hours }, 'hours', 'hours')).toBe(number)
})

// What counts as holding something depends on the helper: a plain field skips null, a list skips
// what is no array, a capability skips what is no boolean.
test('the preferred spelling decides as soon as it holds something', () => {
  expect(accountField({ planName: null, plan_name: 'free' }, 'planName', 'plan_name')).toBe('free')
  expect(
    accountArray({ paymentMethods: 'card', payment_methods: ['card'] }, 'paymentMethods', 'payment_methods'),
  ).toEqual(['card'])
  expect(
    accountCapabilityEnabled({ creditTopup: 'yes', credit_topup: false }, 'creditTopup', 'credit_topup', true),
  ).toBe(false)
  expect(accountCapabilityEnabled({}, 'creditTopup', 'credit_topup', true)).toBe(true)
  expect(preferenceField({ run_hardware_id: null, runHardwareId: 'local' }, 'run_hardware_id', 'runHardwareId')).toBe(
    'local',
  )
  // An empty text is present, so it hides the other spelling; so does the text 'true' below, which
  // gives null because it is no boolean.
  expect(preferenceField({ run_hardware_id: '', runHardwareId: 'local' }, 'run_hardware_id', 'runHardwareId')).toBe('')
  expect(preferenceBoolean({ auto_update: 'true', autoUpdate: true }, 'auto_update', 'autoUpdate')).toBeNull()
})

const row = { hardware_id: 'local' }

test.each([
  [{ computeHardware: [row] }],
  [{ computeHardware: { items: [row] } }],
  [{ computeHardware: { computeHardware: [row] } }],
  [{ computeHardware: { computeHardware: { items: [row] } } }],
  [{ items: [row] }],
])('finds the rows in %j', (payload) => {
  expect(settingsListItems(payload, 'computeHardware')).toEqual([row])
})

// A null row turns into an empty record instead of being dropped, so callers can read its fields
// without a check.
test('a list without rows, and rows that are none, do no harm', () => {
  expect(settingsListItems({}, 'gpuFlavors')).toEqual([])
  expect(settingsListItems({ gpuFlavors: [null] }, 'gpuFlavors')).toEqual([{}])
})

test('status words differ in case, blanks and dashes only by accident', () => {
  expect([' Update Downloaded', 'update-downloaded', null].map(normalizedStatus)).toEqual([
    'update_downloaded',
    'update_downloaded',
    '',
  ])
})
