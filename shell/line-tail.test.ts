/*
 * Feeds the tail one byte at a time, so line ends and multi-byte characters are split between
 * chunks.
 */
import { expect, test } from 'vitest'
import { createLineTail } from './line-tail'

test('keeps the last lines, counting an unfinished one, whatever the chunks', () => {
  const tail = createLineTail(3)
  const output = Buffer.from('one\r\ntwo\n\nthree\n机械臂 stopped\nunfinished')
  for (const byte of output) tail.push(Buffer.from([byte]))
  expect(tail.text()).toBe('three\n机械臂 stopped\nunfinished')
})
