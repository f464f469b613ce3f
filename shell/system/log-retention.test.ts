/*
 * Checks rotation, private file modes and behaviour on write errors with real files, in a fresh
 * folder for each test. A directory in the log's place serves as the write error, because it fails
 * the same way until it is removed.
 */
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmdirSync,
  rmSync,
  statSync,
  truncateSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { finished } from 'node:stream/promises'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { appendLog, createRotatingLogStream, rotateLogFile, tryAppendLog } from './log-retention'

let folder: string
let log: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'log-'))
  log = join(folder, 'shell.log')
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

/**
 * Maps each file name to its text, so a comparison also catches a file that should not be there.
 */
const contents = () =>
  Object.fromEntries(readdirSync(folder).map((name) => [name, readFileSync(join(folder, name), 'utf8')]))

test('a full set of backups moves up by one and loses the oldest', () => {
  for (const name of ['shell.log', 'shell.log.1', 'shell.log.2', 'shell.log.3', 'shell.log.4']) {
    // Each file contains its own name, which shows afterwards where it came from.
    writeFileSync(join(folder, name), name)
  }
  // The text `shell.log` is 9 bytes long, so reaching the limit exactly is enough to rotate.
  expect(rotateLogFile(log, { maxBytes: 9 })).toBe(true)
  expect(contents()).toEqual({
    'shell.log.1': 'shell.log',
    'shell.log.2': 'shell.log.1',
    'shell.log.3': 'shell.log.2',
    'shell.log.4': 'shell.log.3',
  })
  // The log has been moved away, and a missing one counts as empty.
  expect(rotateLogFile(log)).toBe(false)
})

test('a log is rotated before the next line once it has reached 20 MiB', () => {
  writeFileSync(log, '')
  // One byte below the limit: the first line still goes in and exceeds it, and the second finds
  // the log full.
  truncateSync(log, 20 * 1024 * 1024 - 1)
  appendLog(log, 'still fits')
  expect(readdirSync(folder)).toEqual(['shell.log'])
  appendLog(log, 'begins a new file')
  expect(readFileSync(log, 'utf8')).toMatch(/^\[\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z\] begins a new file\n$/)
})

test('a line that cannot be written is lost without a word to its caller', () => {
  mkdirSync(log)
  expect(() => appendLog(log, 'x')).toThrow('EISDIR')
  expect(() => tryAppendLog(log, 'x')).not.toThrow()
})

test('a stream keeps the order of its chunks across rotations', async () => {
  const stream = createRotatingLogStream(log, { maxBytes: 4, backups: 2 })
  // `one ` fills its 4 bytes, `two` and `!` fill the next file together, and `three` goes whole
  // into a third although it has 5.
  for (const chunk of ['one ', 'two', '!', 'three']) stream.write(chunk)
  await finished(stream.end())
  expect(contents()).toEqual({ 'shell.log.2': 'one ', 'shell.log.1': 'two!', 'shell.log': 'three' })
})

test('a broken stream takes every chunk, reports once and resumes when it can write again', async () => {
  const stream = createRotatingLogStream(log)
  const errors: Error[] = []
  stream.on('error', (error) => errors.push(error))
  // Resolves once the chunk is dealt with, whether it was written or lost.
  const write = (chunk: string) => new Promise((resolve) => stream.write(chunk, resolve))

  mkdirSync(log)
  for (let chunk = 0; chunk < 50; chunk += 1) await write('lost')
  expect(errors.map(({ message }) => message)).toEqual([expect.stringContaining('EISDIR')])
  rmdirSync(log)
  await write('kept')
  expect(readFileSync(log, 'utf8')).toBe('kept')
  stream.end()
})

test.runIf(process.platform !== 'win32')(
  'other users of the computer cannot read a log, nor an older one',
  async () => {
    writeFileSync(log, 'from an earlier release', { mode: 0o644 })
    // The mode given when appending counts only for a new file, so the existing one needs its
    // rights changed.
    appendLog(log, 'from the shell')
    const output = createRotatingLogStream(join(folder, 'backend.log'))
    await finished(output.end('from the backend'))
    // The mask keeps the bits of group and others, and none may be set.
    for (const name of readdirSync(folder)) expect(statSync(join(folder, name)).mode & 0o077).toBe(0)
  },
)
