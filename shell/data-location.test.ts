/*
 * Checks the data location for two platforms by passing the platform and environment in, so the
 * tests do not depend on the system they run on. The activation callback is replaced by a list
 * that records the folders it is given, and only the first test needs a manifest on disk.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createDataLocation } from './data-location'
import { atomicWriteManifest, resolveStorageLayout } from './storage-layout'

/**
 * One temporary folder and one layout serve the whole file.
 */
const folder = mkdtempSync(join(tmpdir(), 'location-'))
const layout = resolveStorageLayout({ appDataRoot: folder, localDataRoot: folder })

function create(platform: NodeJS.Platform, env = {}) {
  const activated: string[] = []
  const location = createDataLocation({
    platform,
    env,
    layout: () => layout,
    activateDataRoot: (root) => activated.push(root),
    log: () => {},
  })
  return { location, activated }
}

test('a start forgets the transaction that the last run left open, and nothing else', async () => {
  // The generation is there to show that the rewrite keeps the other fields.
  atomicWriteManifest(layout.manifestPath, { generation: 4, active_transaction_id: 'half-done' })
  expect(await create('linux').location.prepareAtStartup()).toBe(true)
  expect(JSON.parse(readFileSync(layout.manifestPath, 'utf8'))).toEqual({ generation: 4, active_transaction_id: null })
  // The later tests need just the paths in the layout, so the folder can go now.
  rmSync(folder, { recursive: true })
})

test('on Windows the data folder is used only from the confirmation on', async () => {
  const { location, activated } = create('win32')
  await location.prepareAtStartup()
  // The exact list also proves that activation happens once, not twice.
  expect(activated).toEqual([layout.dataRoot])
})

test.each([
  { platform: 'linux', env: {}, reason: 'unsupported_platform' },
  { platform: 'win32', env: { VANTOREL_DATA_ROOT: 'D:\\data' }, reason: 'env_override' },
] as const)('a move is refused on $platform because of $reason', ({ platform, env, reason }) => {
  const { location } = create(platform, env)
  expect(location.getDataLocation()).toMatchObject({ canChange: false, blockedReason: reason, migrating: false })
  // The refusal must carry the same reason that getDataLocation shows.
  expect(location.chooseDataMigrationTarget()).toEqual({ ok: false, code: reason })
})
