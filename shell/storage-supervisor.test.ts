/*
 * Checks which storage zones can be shown in the file manager, and that a refused request opens
 * nothing. A manifest in a temporary folder maps zone names to paths, and a recording openPath
 * takes the place of the real one.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createStorageSupervisor } from './storage-supervisor'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'storage-'))
  mkdirSync(join(folder, 'logs'))
  // The three zones differ on purpose: logs exists, cache points to a folder that was not made,
  // and state exists but is still refused, so being in the manifest is not enough.
  const roots = { logs: join(folder, 'logs'), cache: join(folder, 'missing'), state: folder }
  writeFileSync(join(folder, 'manifest.json'), JSON.stringify({ roots }))
})
afterEach(() => rmSync(folder, { recursive: true }))

test.each([
  { request: { kind: 'zone', id: 'logs' }, answer: { ok: true } },
  { request: { kind: 'zone', id: 'cache' }, answer: { ok: false, error: 'storage zone does not exist' } },
  { request: { kind: 'zone', id: 'state' }, answer: { ok: false, error: 'storage zone is not revealable' } },
  { request: { kind: 'zone', id: '../logs' }, answer: { ok: false, error: 'storage zone is not revealable' } },
  { request: undefined, answer: { ok: false, error: 'unsupported reveal kind: missing' } },
])('showing $request answers $answer', async ({ request, answer }) => {
  const opened: string[] = []
  const supervisor = createStorageSupervisor({
    manifestPath: () => join(folder, 'manifest.json'),
    async openPath(path) {
      opened.push(path)
      return ''
    },
    revealFile: () => {},
    log: () => {},
  })
  expect(await supervisor.showStorageItem(request)).toEqual(answer)
  // Exactly one path for an accepted request, taken from the manifest and not from the request.
  expect(opened).toEqual(answer.ok ? [join(folder, 'logs')] : [])
})
