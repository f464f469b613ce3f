/*
 * Tests how port records, modes and states of the Fenn accessory turn into select options and
 * labels. Raw payloads go through `fennPorts` first, and its result feeds the options.
 */
import { beforeEach, expect, test } from 'vitest'
import { setLanguage, t } from '../i18n'
import {
  fennPortSelectOptions,
  fennPorts,
  fennStatusLabel,
  normalizeFennMode,
  suggestedFennPort,
} from './fennAccessory'

// The expected labels are English text, so the language is fixed before each test.
beforeEach(() => setLanguage('en'))

test('a port that the robot uses, or that has no path, is listed but cannot be chosen', () => {
  const ports = [
    { path: '/dev/ttyUSB0', display_name: 'Fenn' },
    { path: '/dev/ttyACM0', reserved: true },
    { manufacturer: 'Unknown maker' },
    null,
  ]
  // Entries without a path are keyed by their index, here '2' and '3'. The null entry becomes an
  // empty record and so shows the fallback text.
  expect(fennPortSelectOptions(fennPorts({ ports }), t)).toEqual([
    { key: '/dev/ttyUSB0', value: '/dev/ttyUSB0', label: 'Fenn - /dev/ttyUSB0', disabled: false },
    { key: '/dev/ttyACM0', value: '/dev/ttyACM0', label: '/dev/ttyACM0 · Reserved by robot', disabled: true },
    { key: '2', value: '', label: 'Unknown maker', disabled: true },
    { key: '3', value: '', label: 'No Fenn serial port found', disabled: true },
  ])
  expect(fennPorts({ ports: 'none' })).toEqual([])
})

test('reads mode and state leniently', () => {
  expect(['JOG', 'dataset', 'dance', undefined].map(normalizeFennMode)).toEqual(['jog', 'dataset', 'model', 'model'])
  expect(fennStatusLabel({ connected: true, status: 'old' }, t)).toBe('Ready')
  // Connected as text is not `true`, so the reported status shows instead of 'Ready'.
  expect(fennStatusLabel({ connected: 'true', status: 'searching' }, t)).toBe('searching')
  expect(fennStatusLabel({}, t)).toBe('Unavailable')
})

// A port in use wins even if the list lacks it. If all are reserved, the first one is still
// suggested.
test.each([
  { port: 'C', reserved: [true, false], suggested: 'C' },
  { port: '', reserved: [true, false], suggested: 'B' },
  { port: '', reserved: [true, true], suggested: 'A' },
])('with "$port" in use and ports reserved $reserved, "$suggested" is suggested', ({ port, reserved, suggested }) => {
  const ports = ['A', 'B'].map((path, index) => ({ path, reserved: reserved[index] }))
  expect(suggestedFennPort({ port }, ports)).toBe(suggested)
})
