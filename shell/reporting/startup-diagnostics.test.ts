/*
 * Plants one made-up secret in two log files and in the summary, builds the archive from them,
 * then unzips it and searches the text of its entries for that secret. A fresh temporary folder
 * holds the logs and the archive and is removed afterwards.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { strFromU8, unzipSync } from 'fflate'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createStartupDiagnosticsZip } from './startup-diagnostics'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'diagnostics-'))
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

test('an archive made from logs full of secrets holds none of them', () => {
  const secret = 'kR7-secret-value'
  const lines = [
    `Authorization: Basic ${secret}`,
    `headers={'authorization': 'Bearer ${secret}'}`,
    `{"access_token": "${secret}", "password": "part one, ${secret}"}`,
    `reading /home/${secret}/data and C:\\Users\\${secret}\\data`,
    `login token=${secret}"`,
  ]
  // The limit falls into the middle of a line, behind the word that gives the secret away.
  const cut = `"password": "${'x'.repeat(100)} ${secret} "\n`
  // The cut line is 133 bytes long and this adds 2 MiB minus 50, so the file is 83 bytes over the
  // limit. Reading therefore starts among the x's, past the word password, and the last 50 bytes
  // of that line, secret included, are still in the tail.
  const rest = 'x'.repeat(2 * 1024 * 1024 - 50)
  writeFileSync(join(folder, 'electron-main.log'), lines.join('\n'))
  writeFileSync(join(folder, 'webui-backend.log'), `${cut}${rest}`)

  const outputPath = join(folder, 'new', 'diagnostics.zip')
  const summary = {
    phase: null,
    status: { error: lines.join('\n'), detail: { context: { deviceSecret: secret, tokens: [secret], retries: 2 } } },
  }
  expect(createStartupDiagnosticsZip({ logsDir: folder, outputPath, summary })).toBe(outputPath)

  const files = Object.entries(unzipSync(readFileSync(outputPath)))
  const entries = Object.fromEntries(files.map(([name, content]) => [name, strFromU8(content)]))
  // runtime-bootstrap.log was not written above, so it is left out instead of ending the export.
  expect(Object.keys(entries)).toEqual(['startup-summary.json', 'electron-main.log', 'webui-backend.log'])
  expect(Object.values(entries).join('\n')).not.toContain(secret)
  expect(JSON.parse(entries['startup-summary.json'] ?? '')).toMatchObject({
    phase: null,
    status: { detail: { context: { deviceSecret: '<redacted>', retries: 2 } } },
  })
  // Equality checks both sides: the cut line is gone up to its newline, and nothing of the line
  // after it is lost.
  expect(entries['webui-backend.log']).toBe(rest)
})
