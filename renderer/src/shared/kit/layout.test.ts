/*
 * Pins the tone that `statusTone` finds for raw states and for translated texts.
 */
import { expect, test } from 'vitest'
import { statusTone } from './layout'

test.each([
  ['Completed', 'good'],
  ['not_ready', 'good'],
  ['start_failed', 'bad'],
  ['running', 'warn'],
  ['训练中', 'warn'],
  ['stopped', 'neutral'],
])('the status "%s" is %s', (text, tone) => {
  expect(statusTone(text)).toBe(tone)
})
