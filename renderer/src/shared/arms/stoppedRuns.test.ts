/*
 * Checks how marks of stopped runs are read, aged and trimmed, against a small in-memory storage
 * and a fixed time.
 */
import { expect, test } from 'vitest'
import { isStoppedRunMarkFresh, readStoppedRunTimestamps, writeStoppedRunTimestamps } from './stoppedRuns'

const NOW = 1_700_000_000_000
const MINUTE = 60_000

function storageOf(text: string | null) {
  return { text, getItem: () => text, setItem: (_: string, value: string) => (text = value) } as unknown as Storage
}

test('a mark counts for ten minutes, and never when it is of the future', () => {
  const stored = { now: NOW, old: NOW - 11 * MINUTE, text: 'x', future: NOW + MINUTE }
  // Reading drops only what is not a number; old and future marks survive it and fail the
  // freshness check afterwards.
  const marks = readStoppedRunTimestamps(storageOf(JSON.stringify(stored)))
  expect(Object.keys(marks)).toEqual(['now', 'old', 'future'])
  expect(Object.keys(marks).filter((id) => isStoppedRunMarkFresh(marks[id], NOW))).toEqual(['now'])
  for (const broken of [null, '{', '[1]', '5']) expect(readStoppedRunTimestamps(storageOf(broken))).toEqual({})
})

test('the newest fifty fresh marks are kept', () => {
  const storage = storageOf(null)
  const fresh = Object.fromEntries(Array.from({ length: 60 }, (_, index) => [`run_${index}`, NOW - index]))
  // Exactly ten minutes is already too old. Of the 60 fresh marks, run_0 to run_49 remain, newest
  // first.
  writeStoppedRunTimestamps(storage, { ...fresh, old: NOW - 10 * MINUTE, future: NOW + 1 }, NOW)
  expect(Object.keys(readStoppedRunTimestamps(storage))).toEqual(Object.keys(fresh).slice(0, 50))
})
