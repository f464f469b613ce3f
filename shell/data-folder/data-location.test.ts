/*
 * Pins the rules for data folder paths, location records, zone migrations and dialog language,
 * mostly by calling pure functions. Platform and environment are passed as arguments where they
 * matter, so Windows rules can be tested on another system. Tests that touch the disk work in a
 * temporary folder. One test replaces a function of the shared fs module, which is why fs is also
 * imported as a default object, and it must put the original back.
 */
import fs, { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { temporaryFolder } from '../started-shell.fixture'
import { windowsProcessBirthArgs } from '../storage/maintenance-lease'
import { pathContains, pathsOverlap, samePath } from '../system/compare-paths'
import {
  managedDataLocationEnabled,
  nextZoneMigrations,
  readDataLocation,
  readMarker,
  writeJsonDurably,
} from './data-location'
import { dialogLanguage } from './data-location-dialog'
import { directoryTooDeepForLinkProbe, isPathTooLongMessage, junctionArgs } from './directory-link-probe'
import { resolveMigrationTarget, targetTooDeepForContent } from './migration-preflight'

test('Windows paths are compared as Windows does', () => {
  expect(samePath('C:\\Data\\', 'c:/data', 'win32')).toBe(true)
  // C:\Data2 starts with the same characters as C:\Data but is its sibling, so a plain prefix
  // comparison would fail here.
  expect(pathContains('C:\\Data', 'C:\\Data2', 'win32')).toBe(false)
  expect(pathContains('C:\\', 'c:\\any\\place', 'win32')).toBe(true)
  expect(pathsOverlap('C:\\Data\\old', 'C:\\Data', 'win32')).toBe(true)
  expect(samePath('/Data', '/data', 'linux')).toBe(false)
})

test('on Windows the data folder can be moved unless the environment fixes it', () => {
  // A value of blanks is trimmed to nothing and counts as unset, so the folder remains movable.
  expect(managedDataLocationEnabled('win32', { VANTOREL_DATA_ROOT: ' ' })).toBe(true)
  expect(managedDataLocationEnabled('win32', { VANTOREL_DATA_ROOT: 'D:\\data' })).toBe(false)
  expect(managedDataLocationEnabled('darwin', {})).toBe(false)
})

test('what Windows is asked for', () => {
  // The quotes keep the & inside the folder names from being read by cmd as a command separator,
  // which the unquoted & before mklink is.
  expect(junctionArgs('C:\\a&b\\link', 'C:\\a&b\\target').join(' ')).toBe(
    '/c chcp 65001>nul& mklink /J "C:\\a&b\\link" "C:\\a&b\\target"',
  )
  expect(windowsProcessBirthArgs(7).at(-1)).toBe('(Get-CimInstance Win32_Process -Filter "ProcessId = 7").CreationDate')
  // Both sides of each limit are checked: 159 characters pass and 160 are too deep for content,
  // while the link probe accepts 189 and refuses 190.
  expect([159, 160].map((length) => targetTooDeepForContent('x'.repeat(length)))).toEqual([false, true])
  expect([189, 190].map((length) => directoryTooDeepForLinkProbe('x'.repeat(length)))).toEqual([false, true])
  expect(['The Path has hit its limit', '路径太长', 'Access denied'].map(isPathTooLongMessage)).toEqual([
    true,
    true,
    false,
  ])
})

// A case without read expects the whole record to be invalid: a relative data_root, a
// pending_cleanup lacking its root_id, or an array instead of an object. The first case also shows
// that root_id is trimmed and an absent pending_cleanup becomes null.
test.each([
  { content: { data_root: '/a', root_id: ' 1 ' }, read: { data_root: '/a', root_id: '1', pending_cleanup: null } },
  { content: { data_root: 'a', root_id: '1' } },
  { content: { data_root: '/a', root_id: '1', pending_cleanup: { data_root: '/b' } } },
  { content: [] },
])('the location record $content reads as $read', ({ content, read = null }) => {
  const folder = temporaryFolder()
  const path = join(folder, 'record.json')
  expect(readDataLocation(path).status).toBe('missing')
  // The leading byte order mark must be tolerated by the reader, since JSON.parse alone rejects
  // it.
  writeFileSync(path, `\uFEFF${JSON.stringify(content)}`)
  expect(readDataLocation(path)).toMatchObject({ status: read ? 'ok' : 'invalid', value: read })
  expect(readMarker(folder)).toEqual({ status: 'missing', rootId: null })
})

test('moving there and back leaves no way that leads in a circle', () => {
  // Its source is /b, the destination of the first move, yet it must survive every step because
  // its zone is not data.
  const other = { kind: 'zone-migration', zone: 'cache', source_root: '/b', destination_root: '/c' }
  const there = nextZoneMigrations([other], { sourceRoot: '/a', destinationRoot: '/b' })
  expect(there).toMatchObject([other, { source_root: '/a', destination_root: '/b' }])
  // The entry from /a to /b touches the new destination /a, so it is dropped before the way back
  // is added. Keeping both would send a lookup round in a circle.
  const back = nextZoneMigrations(there, { sourceRoot: '/b', destinationRoot: '/a' })
  expect(back).toMatchObject([other, { source_root: '/b', destination_root: '/a' }])
  // With equal source and destination, the entry leading to /a is removed and none is added.
  expect(nextZoneMigrations(back, { sourceRoot: '/a', destinationRoot: '/a' })).toEqual([other])
})

test.each([
  { code: 'EBUSY', written: true },
  { code: 'ENOSPC', written: false },
])('a record whose writing meets $code twice is written: $written', ({ code, written }) => {
  const folder = temporaryFolder()
  const path = join(folder, 'record.json')
  const fail = () => {
    throw Object.assign(new Error(code), { code })
  }
  // Only the first two renames fail and later ones are real. EBUSY must therefore be retried until
  // the third, while ENOSPC has to surface before that.
  vi.spyOn(fs, 'renameSync').mockImplementationOnce(fail).mockImplementationOnce(fail)
  // Named imports of renameSync keep the real function until the changed fs object is synchronised
  // to them.
  syncBuiltinESMExports()
  try {
    const write = () => writeJsonDurably(path, { a: 1 }, { delayMs: 1 })
    if (written) write()
    else expect(write).toThrow(code)
  } finally {
    vi.restoreAllMocks()
    syncBuiltinESMExports()
  }
  // Also proves that a failed write leaves no temporary file behind.
  expect(readdirSync(folder)).toEqual(written ? ['record.json'] : [])
  if (written) expect(JSON.parse(readFileSync(path, 'utf8'))).toEqual({ a: 1 })
})

// The first two picks lead to the default data folder. The third gets a further subfolder although
// it already bears that name.
test.each([
  { picked: '/roaming', target: '/roaming/Vantorel Robotics/backend-storage' },
  { picked: '/local/Vantorel Robotics/', target: '/roaming/Vantorel Robotics/backend-storage' },
  { picked: '/disk/Vantorel Robotics', target: '/disk/Vantorel Robotics/Vantorel Robotics' },
])('picking $picked means $target', ({ picked, target }) => {
  const files = {
    localRoot: '/local/Vantorel Robotics',
    defaultDataRoot: '/roaming/Vantorel Robotics/backend-storage',
  }
  expect(resolveMigrationTarget(picked, files as Parameters<typeof resolveMigrationTarget>[1])).toBe(target)
})

test('the boxes before the window speak Chinese to whom the system does', () => {
  // zhuang begins with zh but is a different language tag, so it gets English.
  expect(['zh', 'zh-CN', 'ZH-tw', 'zhuang', 'ja', 'en-US'].map(dialogLanguage).join()).toBe('zh,zh,zh,en,en,en')
})
