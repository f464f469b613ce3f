import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { ProductRelease } from '../installation/product-store'
import { resolveStorageLayout, type StorageLayout } from '../installation/storage-layout'
import {
  createProductRuntimePreparation,
  isProductRuntimePrepared,
  pruneProductRuntimePreparationMarkers,
} from './product-runtime-preparation'

const DIGEST = 'd'.repeat(64)
let folder: string
let slot: string
let layout: StorageLayout
let logged: string[]

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'release-'))
  slot = join(folder, 'slot')
  layout = resolveStorageLayout({ appDataRoot: folder, localDataRoot: folder })
  logged = []
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

/** A runtime whose relocation notes each of its runs, and fails while the test wants it to. */
function writeRuntime(root: string) {
  mkdirSync(join(root, 'bin'), { recursive: true })
  writeFileSync(join(root, 'bin/python'), `#!/bin/sh\necho run >> '${folder}/runs'\ntest ! -e '${folder}/fails'\n`)
  chmodSync(join(root, 'bin/python'), 0o755)
  writeFileSync(join(root, 'bin/conda-unpack'), '')
}

const relocations = () => readFileSync(join(folder, 'runs'), 'utf8').trim().split('\n').length
const preparationLog = () => readFileSync(join(layout.logsRoot, 'runtime-bootstrap.log'), 'utf8')

function prepare(runtimeRoot = slot, platform: NodeJS.Platform = 'linux') {
  const { ensureProductReleaseRuntime } = createProductRuntimePreparation({
    layout: () => layout,
    log: (message) => logged.push(message),
    platform,
    visibility: { attempts: 50, delayMs: 5 },
  })
  return ensureProductReleaseRuntime({ runtimeRoot, runtimeSha256: DIGEST } as ProductRelease, layout.logsRoot)
}

test('a runtime is relocated once for each place, and again when the relocation failed', async () => {
  writeRuntime(slot)
  writeFileSync(join(folder, 'fails'), '')
  await expect(prepare()).rejects.toThrow('exited with code 1')
  rmSync(join(folder, 'fails'))
  expect(await prepare()).toMatchObject({ runtimeRoot: slot, runtimePython: join(slot, 'bin/python') })
  await prepare()
  expect(relocations()).toBe(2)
  const place = { runtime_digest: DIGEST, execution_root: slot, resolved_root: realpathSync(slot) }
  expect(readFileSync(join(layout.stateRoot, `product-runtime-${DIGEST}.prepared.json`), 'utf8')).toBe(
    `${JSON.stringify({ schema: 2, ...place })}\n`,
  )

  const link = join(folder, 'link')
  symlinkSync(slot, link)
  await prepare(link)
  expect(relocations()).toBe(3)
})

test('a signed macOS runtime stays as it is', async () => {
  writeRuntime(slot)
  await prepare(slot, 'darwin')
  expect(existsSync(join(folder, 'runs'))).toBe(false)
})

test('a runtime that shows its files a moment later is waited for', async () => {
  const preparing = prepare()
  writeRuntime(slot)
  expect(await preparing).toMatchObject({ runtimeRoot: slot })
  expect(preparationLog()).toMatch(/became visible after \d+ attempts/)
})

test('a runtime that stays empty gives way to the expanded copy of the store', async () => {
  await expect(prepare()).rejects.toThrow(`missing Python after bounded visibility wait: ${slot}`)
  const expanded = join(layout.productStoreRoot, 'blobs', DIGEST, 'expanded')
  writeRuntime(expanded)
  expect(await prepare()).toMatchObject({ runtimeRoot: expanded })
  expect(logged.join()).toContain(`backend executes via legacy store root=${expanded}`)
})

test('the marker of an earlier version counts', () => {
  writeRuntime(slot)
  mkdirSync(layout.stateRoot, { recursive: true })
  const marker = { schema: 1, runtime_digest: DIGEST, runtime_root: realpathSync(slot) }
  writeFileSync(join(layout.stateRoot, `product-runtime-${DIGEST}.prepared.json`), JSON.stringify(marker))
  const place = { stateRoot: layout.stateRoot, runtimeDigest: DIGEST, runtimeRoot: slot }
  expect(isProductRuntimePrepared(place)).toBe(true)
  expect(isProductRuntimePrepared({ ...place, runtimeRoot: folder })).toBe(false)
})

test('only markers of runtimes that are gone are deleted', () => {
  pruneProductRuntimePreparationMarkers({ stateRoot: join(folder, 'missing'), keepRuntimeDigests: [] })
  const name = (digit: string) => `product-runtime-${digit.repeat(64)}.prepared.json`
  for (const file of [name('a'), name('b'), `${name('b')}.1.tmp`, 'backend-sidecar.json']) {
    writeFileSync(join(folder, file), '')
  }
  pruneProductRuntimePreparationMarkers({ stateRoot: folder, keepRuntimeDigests: ['a'.repeat(64)] })
  expect(readdirSync(folder).sort()).toEqual(['backend-sidecar.json', name('a'), `${name('b')}.1.tmp`].sort())
})
