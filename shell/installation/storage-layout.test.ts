/*
 * Checks where the storage folders lie on each system, who may move them, and how the manifest
 * that records them survives changes and damage. The tests of the layout compare plain paths and
 * touch no disk. Those of the manifest work in a fresh temporary folder: they call
 * `ensureStorageManifest` or `openStorage`, then read the file back with a parser of their own.
 * The time is passed in as a word such as "first", which shows which call wrote a value.
 */
import fs, { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import {
  ensureStorageManifest,
  type HostSystem,
  openStorage,
  resolveStorageBases,
  resolveStorageLayout,
  type StorageLayout,
} from './storage-layout'

/**
 * Platform, environment and home are handed over as values, so the expected folders do not depend
 * on the machine that runs the tests.
 */
const linux: HostSystem = { platform: 'linux', env: {}, home: '/home/ann' }
const mac: HostSystem = { platform: 'darwin', env: {}, home: '/Users/ann' }
const windows: HostSystem = { platform: 'win32', env: {}, home: 'C:\\Users\\ann' }

// On Linux the cache follows XDG_DATA_HOME and the data does not. On Windows without LOCALAPPDATA
// the local folder is worked out from the home folder.
test.each([
  {
    name: 'Linux',
    bases: { appDataRoot: '/home/ann/.config' },
    system: linux,
    dataRoot: '/home/ann/.config/Vantorel Robotics/backend-storage',
    cacheRoot: '/home/ann/.local/share/Vantorel Robotics/cache',
  },
  {
    name: 'Linux with XDG_DATA_HOME',
    bases: { appDataRoot: '/home/ann/.config' },
    system: { ...linux, env: { XDG_DATA_HOME: '/big' } },
    dataRoot: '/home/ann/.config/Vantorel Robotics/backend-storage',
    cacheRoot: '/big/Vantorel Robotics/cache',
  },
  {
    name: 'macOS, where both roots are one folder',
    bases: { appDataRoot: '/Users/ann/Library/Application Support' },
    system: mac,
    dataRoot: '/Users/ann/Library/Application Support/Vantorel Robotics/backend-storage',
    cacheRoot: '/Users/ann/Library/Application Support/Vantorel Robotics/cache',
  },
  {
    name: 'Windows without LOCALAPPDATA',
    bases: { appDataRoot: 'C:\\Users\\ann\\AppData\\Roaming' },
    system: windows,
    dataRoot: 'C:\\Users\\ann\\AppData\\Roaming\\Vantorel Robotics\\backend-storage',
    cacheRoot: 'C:\\Users\\ann\\AppData\\Local\\Vantorel Robotics\\cache',
  },
  {
    name: 'Windows with LOCALAPPDATA',
    bases: { appDataRoot: 'C:\\Users\\ann\\AppData\\Roaming', localDataRoot: 'D:\\Local' },
    system: windows,
    dataRoot: 'C:\\Users\\ann\\AppData\\Roaming\\Vantorel Robotics\\backend-storage',
    cacheRoot: 'D:\\Local\\Vantorel Robotics\\cache',
  },
])('folders on $name', ({ bases, system, dataRoot, cacheRoot }) => {
  expect(resolveStorageLayout(bases, system)).toMatchObject({ dataRoot, configRoot: dataRoot, cacheRoot })
})

test('an overridden data folder moves what is bound to it and nothing else', () => {
  const bases = { appDataRoot: '/config', localDataRoot: '/local' }
  const usual = resolveStorageLayout(bases, linux)
  // The spaces around "/data" are trimmed away, and a temporary root of one space counts as not
  // set.
  const moved = resolveStorageLayout(bases, {
    ...linux,
    env: { VANTOREL_DATA_ROOT: ' /data ', VANTOREL_TEMP_ROOT: ' ' },
  })
  // Compared in full against the usual layout, so a folder that moved without being listed here
  // would fail the test.
  expect(moved).toEqual({
    ...usual,
    configRoot: '/data',
    dataRoot: '/data',
    operationsRoot: '/data/runtime',
    updatesRoot: '/data/desktop-updates',
  })
})

test('only an isolated packaged run may put its storage elsewhere', () => {
  const env = { WEBUI_PACKAGED_SMOKE_APP_DATA_ROOT: '/isolated', LOCALAPPDATA: '/usual' }
  const options = { appDataRoot: '/config', env, packaged: true, namespace: 'packaged-smoke-7' }
  // The isolated folder takes both places, even though LOCALAPPDATA names another one.
  expect(resolveStorageBases(options)).toEqual({ appDataRoot: '/isolated', localDataRoot: '/isolated' })
  // Each variant breaks one condition: the run is not packaged, or the namespace contains
  // "packaged-smoke-" without starting with it. The override is then an error and is not silently
  // ignored.
  for (const refused of [{ packaged: false }, { namespace: 'my-packaged-smoke-7' }]) {
    expect(() => resolveStorageBases({ ...options, ...refused })).toThrow('isolated packaged smoke namespace')
  }
})

describe('the storage manifest', () => {
  let folder: string
  let layout: StorageLayout
  // Plain `JSON.parse` fails on a leading byte order mark, so a successful read also shows that
  // the file has none.
  const read = () => JSON.parse(readFileSync(layout.manifestPath, 'utf8'))
  const write = (manifest: unknown) => writeFileSync(layout.manifestPath, JSON.stringify(manifest))

  beforeEach(() => {
    folder = mkdtempSync(join(tmpdir(), 'storage-'))
    // These tests write real files and therefore use the real platform, but an empty environment
    // and a temporary home keep them out of the user's own folders.
    layout = resolveStorageLayout(
      { appDataRoot: join(folder, 'config'), localDataRoot: join(folder, 'local') },
      { platform: process.platform, env: {}, home: folder },
    )
  })
  afterEach(() => rmSync(folder, { recursive: true, force: true }))

  test('is written once and left alone while nothing changes', () => {
    expect(ensureStorageManifest(layout, { now: 'first' })).toMatchObject({ created: true, migrated: false })
    // The second call gets another time, and `updated_at` still says "first", so the file was not
    // rewritten.
    expect(ensureStorageManifest(layout, { now: 'second' })).toMatchObject({ created: false, migrated: false })
    expect(read()).toMatchObject({ schema: 2, generation: 1, created_at: 'first', updated_at: 'first' })
  })

  test('keeps what is its own and drops the rest', () => {
    ensureStorageManifest(layout, { now: 'first' })
    const migration = { kind: 'zone-migration', zone: 'cache' }
    // The current field is taken out, so the migration expected below can only come from
    // `legacy_sources`.
    const { zone_migrations, ...stored } = read()
    // The generation is a text here and must come back as the number 3; rewriting the file does
    // not raise it. Of the two old sources only the zone migration is to survive.
    write({ ...stored, generation: '3', foreign: 1, policy: { quota: 5 }, legacy_sources: [migration, { kind: 'x' }] })
    expect(ensureStorageManifest(layout, { now: 'second' })).toMatchObject({ created: false, migrated: true })
    const next = read()
    expect(next).toMatchObject({ generation: 3, created_at: 'first', updated_at: 'second', policy: { quota: 5 } })
    expect(next.zone_migrations).toEqual([migration])
    expect(next).not.toHaveProperty('foreign')
    expect(next).not.toHaveProperty('legacy_sources')
  })

  test('is read behind the mark that an editor puts before it', () => {
    ensureStorageManifest(layout)
    const moved = [{ kind: 'zone-migration', zone: 'cache' }]
    writeFileSync(layout.manifestPath, `\uFEFF${JSON.stringify({ ...read(), zone_migrations: moved })}`)
    // With nothing else to change: the backend reads no such file.
    ensureStorageManifest(layout)
    // The entry would be gone if the file had been taken for damaged and created anew.
    expect(read().zone_migrations).toEqual(moved)
  })

  // One text that breaks off, and two that are valid JSON but not an object.
  test.each(['{"schema": 2, "gener', '[]', 'null'])('replaces a damaged one and sets it aside: %s', (content) => {
    ensureStorageManifest(layout)
    writeFileSync(layout.manifestPath, content)
    // A damaged file counts as none: it is created again, and the generation starts at 1.
    expect(ensureStorageManifest(layout, { now: 'later' })).toMatchObject({ created: true })
    expect(read()).toMatchObject({ generation: 1, created_at: 'later', policy: {}, active_transaction_id: null })
    const local = dirname(layout.manifestPath)
    const aside = readdirSync(local).filter((name) => name.includes('.damaged-'))
    // Exactly one file is set aside, in the same folder and with its content unchanged, so nothing
    // is lost for a later look.
    expect(aside.map((name) => readFileSync(join(local, name), 'utf8'))).toEqual([content])
  })

  test('stays whole when the disk fills up while it is written', () => {
    ensureStorageManifest(layout, { now: 'first' })
    const before = readFileSync(layout.manifestPath, 'utf8')
    // The real function, kept from before the spy, so that the failing write can still leave its
    // first 100 characters on disk as a full disk might.
    const writeWhole = fs.writeFileSync
    vi.spyOn(fs, 'writeFileSync').mockImplementationOnce((file, text) => {
      writeWhole(file, String(text).slice(0, 100))
      throw new Error('ENOSPC: no space left on device')
    })
    // Named imports of a built-in module do not follow a change to its default export until this
    // call, so without it the code under test would go on using the real function.
    syncBuiltinESMExports()
    try {
      // The different cache folder forces a write. With the same layout the manifest would be left
      // alone and nothing would fail.
      expect(() => ensureStorageManifest({ ...layout, cacheRoot: join(folder, 'cache') })).toThrow('ENOSPC')
    } finally {
      vi.restoreAllMocks()
      // Needed a second time after the restore, or the named imports would keep pointing to the
      // spy in later tests.
      syncBuiltinESMExports()
    }
    // The old manifest is unchanged to the last character, and the half-written temporary file has
    // been removed.
    expect(readFileSync(layout.manifestPath, 'utf8')).toBe(before)
    expect(readdirSync(join(folder, 'local', 'Vantorel Robotics')).filter((name) => name.endsWith('.tmp'))).toEqual([])
  })

  test('an unconfirmed data folder is neither created nor named to child processes', () => {
    // `openStorage` changes this object in place. The inherited folder must disappear, because
    // child processes would otherwise use a data folder that nobody has confirmed.
    const env: Record<string, string | undefined> = { WEBUI_BACKEND_STORAGE_ROOT: '/inherited' }
    const storage = openStorage({ layout, dataLocationManaged: true, env })
    expect(env).toMatchObject({ TMPDIR: layout.tempRoot })
    expect(env).not.toHaveProperty('WEBUI_BACKEND_STORAGE_ROOT')
    // Not even the manifest has been written at this point.
    expect(readdirSync(folder)).toEqual([])

    const confirmed = join(folder, 'confirmed')
    // Confirming the folder does the rest in one step: the variable is set, `storage.layout` shows
    // the folders derived from it, and the manifest records the new data root while the cache
    // stays where it was.
    storage.activateDataRoot(confirmed)
    expect(env.WEBUI_BACKEND_STORAGE_ROOT).toBe(confirmed)
    expect(storage.layout.updatesRoot).toBe(join(confirmed, 'desktop-updates'))
    expect(read().roots).toMatchObject({ data: confirmed, cache: layout.cacheRoot })
  })
})
