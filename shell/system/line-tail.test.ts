/*
 * Checks that the tail depends neither on chunk borders nor on lines that end.
 */
import { expect, test } from 'vitest'
import { createLineTail } from './line-tail'

test('keeps the last lines, counting an unfinished one, whatever the chunks', () => {
  const tail = createLineTail(3)
  const output = Buffer.from('one\r\ntwo\n\nthree\n机械臂 stopped\nunfinished')
  // Single bytes cut the Chinese characters apart, so the decoder has to hold incomplete ones
  // until the rest arrives.
  for (const byte of output) tail.push(Buffer.from([byte]))
  expect(tail.text()).toBe('three\n机械臂 stopped\nunfinished')
})

test('of output that never ends its line, the end is kept', () => {
  const tail = createLineTail(3)
  tail.push('before\n')
  for (let percent = 0; percent < 20_000; percent += 1) tail.push(`\rloading ${percent}`)
  expect(tail.text().length).toBeLessThan(20_000)
  expect(tail.text()).toMatch(/^before\n.*loading 19999$/s)
})
