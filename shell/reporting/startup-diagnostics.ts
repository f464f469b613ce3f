import { closeSync, fstatSync, mkdirSync, openSync, readSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { strToU8, type Zippable, zipSync } from 'fflate'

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
  const entries: Zippable = { 'startup-summary.json': strToU8(JSON.stringify(redactRecord(summary), null, 2)) }
  for (const name of LOG_NAMES) {
    const text = readLogTail(join(logsDir, name))
    if (text !== null) entries[name] = strToU8(redact(text))
  }
  mkdirSync(dirname(outputPath), { recursive: true })
  writeFileSync(outputPath, zipSync(entries))
  return outputPath
}
