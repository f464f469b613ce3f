/*
 * Checks which lines of output become progress reports and which are dropped, then feeds one
 * parser in pieces to see how it joins, discards and flushes text. The table changes one valid
 * report a field at a time, so a failing row points at the rule for that field.
 */
import { expect, test } from 'vitest'
import {
  createBackendRuntimeProgressParser,
  parseBackendRuntimeProgressLine,
  type RuntimeProgressReport,
  STARTUP_PROGRESS_PREFIX,
} from './backend-runtime-progress'

const report = { phase: 'runtime-imports', current: 3, total: 8, module: 'torch', component: 'ai-runtime' }
const line = (changes: object = {}) => STARTUP_PROGRESS_PREFIX + JSON.stringify({ ...report, ...changes })

// 3 of 8 is 37.5 and rounds to 38; 2.7 is cut to 2, which gives 25. Rows without a progress value
// expect no report, since the lookup on null yields undefined.
test.each([
  { changes: {}, progress: 38 },
  { changes: { current: 2.7 }, progress: 25 },
  { changes: { current: '4' }, progress: 50 },
  { changes: { current: 9 } },
  { changes: { current: 0 } },
  { changes: { total: 300 } },
  { changes: { module: 'two words' } },
  { changes: { component: 'x'.repeat(65) } },
  { changes: { phase: 'other' } },
  { changes: { note: 'x'.repeat(512) } },
])('a report with $changes counts as $progress', ({ changes, progress }) => {
  expect(parseBackendRuntimeProgressLine(line(changes))?.progress).toBe(progress)
})

test.each(['null', '{"phase"', '7'])('a report of %s is ignored', (json) => {
  expect(parseBackendRuntimeProgressLine(STARTUP_PROGRESS_PREFIX + json)).toBeNull()
})

test('lines are put together from chunks, and one that grows too long reports nothing', () => {
  const seen: RuntimeProgressReport[] = []
  const parser = createBackendRuntimeProgressParser({ onProgress: (progress) => seen.push(progress) })
  const text = `${line()}\r\n`
  parser.push(Buffer.from(text.slice(0, 50)))
  expect(seen).toHaveLength(0)
  parser.push(Buffer.from(text.slice(50)))
  expect(seen).toHaveLength(1)

  parser.push(' '.repeat(600))
  // The 600 spaces are already dropped, so this text is parsed alone, and its trailing words make
  // the JSON invalid.
  parser.push(`${line()} is the end of a long line\n`)
  expect(seen).toHaveLength(1)

  parser.push(line({ current: 4 }))
  parser.flush()
  // The second flush finds nothing left, so 4 is seen once.
  parser.flush()
  expect(seen.map(({ current }) => current)).toEqual([3, 4])
})
