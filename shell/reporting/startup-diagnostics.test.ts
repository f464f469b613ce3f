import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { strFromU8, unzipSync } from 'fflate'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createStartupDiagnosticsZip, redact } from './startup-diagnostics'

test.each([
  ['Authorization: Bearer eyJ.x.y next', 'Authorization: Bearer <redacted> next'],
  ['authorization=abc123 status=401', 'authorization=<redacted> status=401'],
  ['Authorization: Basic Zm9vYg==, x', 'Authorization: <redacted>, x'],
  [`{'Authorization': 'Bearer a', 'Accept': '*'}`, `{'Authorization': 'Bearer <redacted>', 'Accept': '*'}`],
  ['password=abc, rest; more', 'password=<redacted>, rest; more'],
  ['"access_token": "eyJ", "n": 1}', '"access_token": "<redacted>", "n": 1}'],
  [`'password': 'two words, one; secret' end`, `'password': '<redacted>' end`],
  [`'token': b'two words' end`, `'token': b'<redacted>' end`],
  ['token: ["first", "second"]', 'token: <redacted>'],
  ['AWS_SECRET_ACCESS_KEY=abc dsn=https://key@host/1', 'AWS_SECRET_ACCESS_KEY=<redacted> dsn=<redacted>'],
  [String.raw`"{\"token\": \"a b\", \"n\": 1}"`, String.raw`"{\"token\": \"<redacted>\", \"n\": 1}"`],
  [String.raw`D:\Users\Ann Lee\x`, String.raw`D:\Users\<user>\x`],
  [String.raw`'c:\\users\\ann\\x'`, String.raw`'c:\\users\\<user>\\x'`],
  ['/home/ann/x and /Users/bob/y', '/home/<user>/x and /Users/<user>/y'],
  ['tokenizer: llama, 5 tokens', 'tokenizer: llama, 5 tokens'],
])('%s', (text, expected) => {
  expect(redact(text)).toBe(expected)
})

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
  expect(Object.keys(entries)).toEqual(['startup-summary.json', 'electron-main.log', 'webui-backend.log'])
  expect(Object.values(entries).join('\n')).not.toContain(secret)
  expect(JSON.parse(entries['startup-summary.json'] ?? '')).toMatchObject({
    phase: null,
    status: { detail: { context: { deviceSecret: '<redacted>', retries: 2 } } },
  })
  expect(entries['webui-backend.log']).toBe(rest)
})
