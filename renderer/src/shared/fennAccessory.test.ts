/*
 * Pins down how loosely shaped port lists, modes and states become select options and English
 * labels.
 */
import { beforeEach, expect, test } from 'vitest'
import { fennPortSelectOptions, fennPorts, fennStatusLabel, normalizeFennMode } from './fennAccessory'
import { setLanguage, t } from './i18n'

// The expected labels are English texts, so the language must be set first.
beforeEach(() => setLanguage('en'))

test('a port that the robot uses, or that has no path, is listed but cannot be chosen', () => {
  // Entries without a path get their index as the key, here 2 and 3, which keeps them apart
  // although both have an empty value. Even `null` yields an option.
  const ports = [
    { path: '/dev/ttyUSB0', display_name: 'Fenn' },
    { path: '/dev/ttyACM0', reserved: true },
    { manufacturer: 'Unknown maker' },
    null,
  ]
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
  // The boolean outranks the status word, but the text 'true' does not count as connected, so here
  // the word itself is shown.
  expect(fennStatusLabel({ connected: 'true', status: 'searching' }, t)).toBe('searching')
  expect(fennStatusLabel({}, t)).toBe('Unavailable')
})
