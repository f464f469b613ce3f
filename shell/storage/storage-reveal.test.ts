/*
 * Tries reveal requests against a small storage tree on disk and compares both the answer and the
 * path that was handed on. The tree is built anew before each case and removed after it, and the
 * two callbacks that would show something only note the path they get.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createStorageReveal } from './storage-reveal'

let folder: string
const place = (...path: string[]) => join(folder, ...path)

function write(path: string, content: unknown = {}) {
  mkdirSync(dirname(place(path)), { recursive: true })
  writeFileSync(place(path), JSON.stringify(content))
}

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'storage-'))
  // The cache root points to nothing, while state exists but is not a zone that may be shown, so
  // the two cases fail for different reasons.
  const roots = { logs: place('logs'), cache: place('missing'), state: folder, diagnostics: place('diagnostics') }
  write('manifest.json', { roots })
  write('logs/main.log')
  write('diagnostics/exports/report.json')
  write('storage-exports/good.json', { path: place('diagnostics/exports/report.json') })
  // The dots lead to manifest.json, a file that exists, so the refusal comes from where it lies
  // and not from its absence.
  write('storage-exports/bad.json', { path: place('diagnostics/exports/../../manifest.json') })
  write('cleanup-receipts/both.json')
  // The identifier 'both' now has two possible receipts, which shows that the one in
  // cleanup-receipts goes first.
  write('storage-transactions/both/transaction.json')
})
afterEach(() => rmSync(folder, { recursive: true }))

test.each([
  { request: { kind: 'zone', id: 'logs' }, shown: 'logs' },
  { request: { kind: 'zone', id: 'cache' }, error: 'storage zone does not exist' },
  { request: { kind: 'zone', id: 'state' }, error: 'storage zone is not revealable' },
  { request: { kind: 'zone', id: '../logs' }, error: 'reveal id is invalid' },
  { request: { kind: 'export', id: 'good' }, shown: 'diagnostics/exports/report.json' },
  { request: { kind: 'export', id: 'bad' }, error: 'storage export path is unsafe' },
  { request: { kind: 'receipt', id: 'both' }, shown: 'cleanup-receipts/both.json' },
  { request: { kind: 'receipt', id: 'none' }, error: 'storage receipt is unavailable' },
  { request: undefined, error: 'unsupported reveal kind: missing' },
])('showing $request: $shown $error', async ({ request, shown, error }) => {
  const opened: string[] = []
  const showStorageItem = createStorageReveal({
    place: () => ({ manifestPath: place('manifest.json'), stateRoot: folder }),
    async openPath(path) {
      opened.push(path)
      // An empty text means that opening worked; any other would be thrown as the problem.
      return ''
    },
    revealFile: (path) => void opened.push(path),
    log: () => {},
  })
  expect(await showStorageItem(request)).toEqual(error ? { ok: false, error } : { ok: true })
  // A refused request must not have shown anything on its way to the error.
  expect(opened).toEqual(shown ? [place(shown)] : [])
})
