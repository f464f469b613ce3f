/*
 * Drives the packaging, export and import of models through HTTP requests to a simulated backend,
 * and reads zip entries directly in the last test. `result` serves where a request should succeed,
 * `ask` where the status, error code, headers or bytes matter. `pass` moves time on, so a
 * packaging ends without real waiting. Several tests also look into the `archives` folder, since a
 * refused or interrupted upload must leave no file there.
 */
import { readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { startBackend, temporaryFolder } from '../backend-under-test.fixture'
import { readZipEntry, zip } from '../library/zip'

const build = 'POST /api/models/model_blocks_act/export-build'
const progress = 'GET /api/models/model_blocks_act/export-progress'

test('a model is packaged, downloaded and comes back as another model', async () => {
  const { ask, pass, result } = await startBackend()
  await result(build)
  // The first packaging still runs, so a second request is refused instead of starting another.
  expect((await ask(build)).json.detail.name).toBe('model.export.busy')
  await pass(1000)
  const halfway = await result('GET /api/models/export-build/active')
  expect(halfway).toMatchObject({ status: 'packaging', model_id: 'model_blocks_act' })
  expect(halfway.bytes_done).toBeGreaterThan(0)
  expect(halfway.bytes_done).toBeLessThan(halfway.bytes_total)
  await pass(10_000)
  expect(await result(progress)).toMatchObject({ status: 'ready', bytes_done: halfway.bytes_total })

  const { download_url } = await result('GET /api/models/model_blocks_act/export')
  const archive = await ask(`GET ${download_url}`)
  expect(archive.headers['content-disposition']).toMatch('Blocks%20ACT.zip')
  const imported = await result('POST /api/models/import-file?name=Second', archive.bytes)
  expect(imported).toMatchObject({ display_name: 'Second', policy_type: 'act', source_kind: 'imported' })
  // Differs from "Second" only in its capital letter, so names are compared without regard to
  // case.
  expect((await ask('POST /api/models/import-file?name=second', archive.bytes)).json.code).toBe(6102)
  const again = await ask(`GET /api/models/${imported.model_id}/archive`)
  // The uploaded file is handed out again byte for byte, not packed anew.
  expect(again.bytes.equals(archive.bytes)).toBe(true)
})

test('a cancelled packaging leaves no package', async () => {
  const { ask, pass, result } = await startBackend()
  await result(build)
  await result('POST /api/models/model_blocks_act/export-build/cancel')
  // Far beyond the 200 ms that a `modelArchive` task has for stopping, so a packaging that had
  // gone on would show here.
  await pass(10_000)
  expect(await result(progress)).toMatchObject({ status: 'cancelled' })
  expect((await ask('GET /api/models/model_blocks_act/export')).status).toBe(409)
})

// The last case loses its first 20 bytes, not its end: the directory at the end of the zip
// remains, but its offsets no longer fit.
test.each([
  { what: 'no archive', file: Buffer.from('hello') },
  { what: 'an empty file', file: Buffer.alloc(0) },
  { what: 'a package of another kind', file: zip({ 'manifest.json': '{"kind":"action"}' }) },
  { what: 'an archive cut short', file: zip({ 'manifest.json': '{"kind":"model"}' }).subarray(20) },
])('$what is refused and nothing of it stays', async ({ file }) => {
  const { ask, folder, result } = await startBackend()
  expect((await ask('POST /api/models/import-file?name=x', file)).status).toBe(422)
  expect(await result('GET /api/models')).toHaveLength(1)
  expect(readdirSync(join(folder, 'archives'))).toEqual([])
})

test('files that a crash left unnamed are cleared away at the next start', async () => {
  const first = await startBackend()
  const { bytes } = await first.ask('GET /api/actions/action_wave/export')
  const model = zip({ 'manifest.json': '{"kind":"model"}' })
  await first.result('POST /api/models/import-file?name=Kept', model)
  first.stop()
  const kept = readdirSync(join(first.folder, 'archives'))
  // The content is a real export, so the file has to go because the world doesn't name it, not
  // because it is unreadable.
  writeFileSync(join(first.folder, 'archives', 'half-an-upload'), bytes)
  await startBackend('established', first.folder)
  expect(readdirSync(join(first.folder, 'archives'))).toEqual(kept)
})

test('compressed entries are read, and one that swells without end is not', () => {
  const file = join(temporaryFolder(), 'made-elsewhere.zip')
  writeFileSync(file, zipSync({ 'entry.txt': Buffer.from('hello'), 'zeros.txt': Buffer.alloc(50_000_000) }))
  expect(readZipEntry(file, 'entry.txt')?.toString()).toBe('hello')
  expect(readZipEntry(file, 'other.txt')).toBeNull()
  // 50 MB of zeros shrink to a tiny entry, so the size of the archive itself gives no warning.
  expect(() => readZipEntry(file, 'zeros.txt')).toThrow('too large')
})
