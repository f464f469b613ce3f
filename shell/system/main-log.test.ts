import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createMainLog } from './main-log'

let folder: string
let early: string
let persistent: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'main-log-'))
  early = join(folder, 'temp', 'early.log')
  persistent = join(folder, 'logs', 'electron-main.log')
  mkdirSync(join(folder, 'logs'))
  writeFileSync(persistent, 'old content\n')
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

test('the persistent log begins with the early lines and receives all later ones', () => {
  const log = createMainLog({ earlyLogPath: early })
  log.logMainEvent('before')
  expect(log.persistentLogPath).toBeNull()
  log.openPersistentLog(join(folder, 'logs'))
  log.logMainEvent('after')
  for (const path of [early, persistent]) {
    expect(readFileSync(path, 'utf8')).toMatch(/^\[.+\] before\n\[.+\] after\n$/)
  }
})

test('either log works on when the other cannot be written', () => {
  mkdirSync(early, { recursive: true })
  const log = createMainLog({ earlyLogPath: early })
  log.logMainEvent('lost')
  log.openPersistentLog(join(folder, 'logs'))
  log.logMainEvent('kept')
  expect(readFileSync(persistent, 'utf8')).toMatch(/^old content\n.*EISDIR.*\n.* kept\n$/)

  const blocked = createMainLog({ earlyLogPath: join(folder, 'other.log') })
  blocked.openPersistentLog(join(persistent, 'below-a-file'))
  expect(() => blocked.logMainEvent('kept')).not.toThrow()
  expect(readFileSync(join(folder, 'other.log'), 'utf8')).toContain('kept')
})
