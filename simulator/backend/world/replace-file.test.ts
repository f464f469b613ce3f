/*
 * Checks which refusals of the rename are waited out and that a failed replacement leaves the old
 * content.
 */
import fs, { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { replaceFile } from './replace-file'

// Six attempts are made: three refusals cost 20 + 50 + 100 ms before the fourth succeeds, a
// hundred outlast them all, and `ENOSPC` is thrown at once.
test.each([
  { code: 'EPERM', times: 3, replaced: true },
  { code: 'EPERM', times: 100, replaced: false },
  { code: 'ENOSPC', times: 1, replaced: false },
])('a file that is refused $times times with $code is replaced: $replaced', ({ code, times, replaced }) => {
  const folder = mkdtempSync(join(tmpdir(), 'world-'))
  const file = join(folder, 'world.json')
  replaceFile(file, 'old')
  const rename = fs.renameSync
  let refusals = 0
  vi.spyOn(fs, 'renameSync').mockImplementation((from, to) => {
    refusals += 1
    if (refusals <= times) throw Object.assign(new Error(code), { code })
    rename(from, to)
  })
  // Without this, the named import in `replaceFile` would still call the real rename.
  syncBuiltinESMExports()
  onTestFinished(() => {
    vi.restoreAllMocks()
    syncBuiltinESMExports()
    rmSync(folder, { recursive: true })
  })
  if (replaced) replaceFile(file, 'new')
  else expect(() => replaceFile(file, 'new')).toThrow(code)
  expect(readFileSync(file, 'utf8')).toBe(replaced ? 'new' : 'old')
})
