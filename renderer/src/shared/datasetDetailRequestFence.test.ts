/*
 * Drives one fence through its retirements: a second `begin`, selecting 'a' again although the id
 * is unchanged, and a request for 'b', which was never selected.
 */
import { expect, test } from 'vitest'
import { DatasetDetailRequestFence } from './datasetDetailRequestFence'

test('only the latest request for the selected dataset is current', () => {
  const fence = new DatasetDetailRequestFence()
  fence.select('a')
  const early = fence.begin('a')
  const late = fence.begin('a')
  expect([early, late].map((request) => fence.isCurrent(request))).toEqual([false, true])
  fence.select('a')
  expect(fence.isCurrent(late)).toBe(false)
  expect(fence.isCurrent(fence.begin('b'))).toBe(false)
})
