import { closeSync, fstatSync, mkdirSync, openSync, readSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { crc32, deflateRawSync } from 'node:zlib'

const LOG_NAMES = ['electron-main.log', 'runtime-bootstrap.log', 'webui-backend.log']
const MAX_LOG_BYTES = 2 * 1024 * 1024
const REDACTED = '<redacted>'

/**
 * Finds the value after a word: `token=x`, `"token": "x"`, `'token': b'x'` or, inside another text, `\"token\": \"x\"`.
 * A quoted value ends at its closing quote, a list or object at the end of the line, any other at a blank, comma or semicolon.
 */
function secretAfter(word: string, droppedScheme = '(?!)') {
  const name = String.raw`(?<name>(?:${word})(?:\\*["'])?[ \t]*[:=][ \t]*(?:[bru]{1,2}(?=["']))?)`
  const quoted = String.raw`(?<quote>\\*["'])(?<quotedBearer>bearer[ \t]+)?.*?(?<end>(?<!\\)\k<quote>|$)`
  const bare = String.raw`(?:(?<bearer>bearer[ \t]+)|${droppedScheme})?[^\s,;]+`
  return new RegExp(`${name}(?:${quoted}|[[({].*|${bare})`, 'gim')
}

const SECRETS = [
  // Any scheme but "Bearer" goes with its credentials. A following `name=value` is the next entry of the line.
  secretAfter('authorization', String.raw`[a-z][a-z0-9-]*[ \t]+(?![\w.-]+=[^\s=,;])`),
  secretAfter(String.raw`token|(?:password|secret)[\w-]{0,40}|dsn`),
]

/** Takes credentials and the names of home folders out of a text. */
export function redact(text: string): string {
  let result = text
  for (const pattern of SECRETS) {
    result = result.replace(pattern, (...match) => {
      const { name, quote = '', quotedBearer = '', bearer = '', end = '' } = match.at(-1) as Record<string, string>
      return `${name}${quote}${quotedBearer}${bearer}${REDACTED}${end}`
    })
  }
  return result
    .replace(/([a-z]:\\+Users\\+)[^\\\r\n]+/gi, '$1<user>')
    .replace(/(\/(?:Users|home)\/)[^/\r\n]+/g, '$1<user>')
}

/** Redacts each value on its own, so that the record stays a record. */
export function redactRecord(value: unknown, secret = false): unknown {
  if (typeof value === 'string') return secret && value ? REDACTED : redact(value)
  if (typeof value === 'number') return secret ? REDACTED : value
  if (Array.isArray(value)) return value.map((entry) => redactRecord(entry, secret))
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(
    Object.entries(value).map(([name, entry]) => [
      redact(name),
      redactRecord(entry, secret || /authorization|token|password|secret|dsn/i.test(name)),
    ]),
  )
}

/** Null when there is no such log. */
function readLogTail(path: string): string | null {
  let file: number
  try {
    file = openSync(path, 'r')
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null
    throw error
  }
  try {
    const { size } = fstatSync(file)
    const start = Math.max(0, size - MAX_LOG_BYTES)
    const tail = Buffer.alloc(size - start)
    const text = tail.subarray(0, readSync(file, tail, 0, tail.length, start)).toString('utf8')
    // A first line cut in the middle could show a secret without the word that gives it away.
    return start === 0 ? text : text.slice(text.indexOf('\n') + 1)
  } finally {
    closeSync(file)
  }
}

function zip(entries: { name: string; text: string }[]): Buffer {
  const files: Buffer[] = []
  const directory: Buffer[] = []
  let offset = 0
  for (const entry of entries) {
    const name = Buffer.from(entry.name)
    const content = Buffer.from(entry.text)
    const data = deflateRawSync(content)

    // The fields that both headers share: version, flags, method, time, date, checksum, sizes, length of the name.
    const shared = Buffer.alloc(26)
    shared.writeUInt16LE(20, 0)
    shared.writeUInt16LE(8, 4)
    shared.writeUInt32LE(crc32(content), 10)
    shared.writeUInt32LE(data.length, 14)
    shared.writeUInt32LE(content.length, 18)
    shared.writeUInt16LE(name.length, 22)

    const localSignature = Buffer.from([0x50, 0x4b, 3, 4])
    const directoryStart = Buffer.from([0x50, 0x4b, 1, 2, 20, 0])
    const directoryEnd = Buffer.alloc(14)
    directoryEnd.writeUInt32LE(offset, 10)

    const file = Buffer.concat([localSignature, shared, name, data])
    files.push(file)
    directory.push(directoryStart, shared, directoryEnd, name)
    offset += file.length
  }

  const end = Buffer.alloc(22)
  end.write('PK\x05\x06', 'latin1')
  end.writeUInt16LE(entries.length, 8)
  end.writeUInt16LE(entries.length, 10)
  end.writeUInt32LE(Buffer.concat(directory).length, 12)
  end.writeUInt32LE(offset, 16)
  return Buffer.concat([...files, ...directory, end])
}

/** Writes what support needs to explain a failed start, without credentials and names. */
export function createStartupDiagnosticsZip({
  logsDir,
  outputPath,
  summary,
}: {
  logsDir: string
  outputPath: string
  summary: object
}): string {
  const entries = [{ name: 'startup-summary.json', text: JSON.stringify(redactRecord(summary), null, 2) }]
  for (const name of LOG_NAMES) {
    const text = readLogTail(join(logsDir, name))
    if (text !== null) entries.push({ name, text: redact(text) })
  }
  mkdirSync(dirname(outputPath), { recursive: true })
  writeFileSync(outputPath, zip(entries))
  return outputPath
}
