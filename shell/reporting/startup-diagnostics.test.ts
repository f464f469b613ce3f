import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { crc32, inflateRawSync } from 'node:zlib'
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

/** Reads an archive the way an unpacker does: from the directory at its end. */
function unzip(path: string) {
  const archive = readFileSync(path)
  const end = archive.length - 22
  expect(archive.readUInt32LE(end)).toBe(0x06054b50)
  const entries: Record<string, string> = {}
  let at = archive.readUInt32LE(end + 16)
  for (let left = archive.readUInt16LE(end + 10); left > 0; left -= 1) {
    expect(archive.readUInt32LE(at)).toBe(0x02014b50)
    const nameLength = archive.readUInt16LE(at + 28)
    const local = archive.readUInt32LE(at + 42)
    expect(archive.readUInt32LE(local)).toBe(0x04034b50)
    const data = local + 30 + archive.readUInt16LE(local + 26)
    const content = inflateRawSync(archive.subarray(data, data + archive.readUInt32LE(at + 20)))
    expect(crc32(content)).toBe(archive.readUInt32LE(at + 16))
    entries[archive.toString('utf8', at + 46, at + 46 + nameLength)] = content.toString('utf8')
    at += 46 + nameLength
  }
  expect(at).toBe(end)
  return entries
}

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

  const entries = unzip(outputPath)
  expect(Object.keys(entries)).toEqual(['startup-summary.json', 'electron-main.log', 'webui-backend.log'])
  expect(Object.values(entries).join('\n')).not.toContain(secret)
  expect(JSON.parse(entries['startup-summary.json'] ?? '')).toMatchObject({
    phase: null,
    status: { detail: { context: { deviceSecret: '<redacted>', retries: 2 } } },
  })
  expect(entries['webui-backend.log']).toBe(rest)
})
