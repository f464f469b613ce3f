/*
 * Tests the keys under which hidden guides are remembered, and the reset that clears them. An
 * in-memory storage replaces the browser's, so the tests need no DOM.
 */
import { expect, test } from 'vitest'
import {
  hideOperationGuide,
  operationGuideIsHidden,
  operationGuidePreferenceKey,
  resetOperationGuidePreferences,
} from './operationGuidePreferences'

/**
 * A Map keeps insertion order, which gives `key(index)` a stable order while nothing is removed.
 * The reset depends on `length` and `key` to find its entries.
 */
function memoryStorage(): Storage {
  const entries = new Map<string, string>()
  return {
    get length() {
      return entries.size
    },
    key: (index) => [...entries.keys()][index] ?? null,
    getItem: (key) => entries.get(key) ?? null,
    setItem: (key, value) => entries.set(key, value),
    removeItem: (key) => entries.delete(key),
    clear: () => entries.clear(),
  }
}

test.each([
  [' SO101_Follower ', 'so101_follower'],
  [null, 'unknown'],
  ['  ', 'unknown'],
])('the flag of robot type "%s" ends with %s', (robotType, part) => {
  expect(operationGuidePreferenceKey('install-guide', robotType)).toBe(`vantorel.robotics.install-guide.${part}`)
})

test('a reset shows every hidden guide again and leaves the rest of the storage alone', () => {
  const storage = memoryStorage()
  const install = operationGuidePreferenceKey('install-guide', 'a')
  const camera = operationGuidePreferenceKey('camera-guide', null)
  // Shares the start of the guide keys but belongs to no guide scope, so it has to survive the
  // reset.
  storage.setItem('vantorel.robotics.other', 'hidden')
  hideOperationGuide(storage, install)
  hideOperationGuide(storage, camera)
  expect(operationGuideIsHidden(storage, install)).toBe(true)
  expect(resetOperationGuidePreferences(storage)).toBe(2)
  expect(operationGuideIsHidden(storage, camera)).toBe(false)
  // Two of the three entries were removed; the unrelated one is left.
  expect(storage.length).toBe(1)
})
