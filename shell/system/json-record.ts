import { readFileSync, statSync } from 'node:fs'
import type { JsonRecord } from '../../contract/webui'
import { messageOf } from './error-text'
import { retryWhileHeld } from './while-held'

export const isRecord = (value: unknown): value is JsonRecord =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** An empty record for anything that is not one. */
export const asRecord = (value: unknown): JsonRecord => (isRecord(value) ? value : {})

/** Undefined for what is no JSON. */
export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

/** Fails for a file that is missing or damaged. Editors on Windows put a mark before the text. */
export function readJson(path: string): unknown {
  // Reading a device or a pipe may never end.
  if (!statSync(path).isFile()) throw new Error(`${path} is not a file`)
  // A file that another program holds for a moment is not damaged.
  const text = retryWhileHeld(() => readFileSync(path, 'utf8'), { codes: ['EBUSY'] })
  return JSON.parse(text.replace(/^\uFEFF/, ''))
}

export type Read<Value> =
  { status: 'ok'; value: Value } | { status: 'missing' | 'invalid'; value: null; error?: string }

export const INVALID = { status: 'invalid', value: null } as const

export function readJsonObject(path: string): Read<JsonRecord> {
  try {
    const value = readJson(path)
    return isRecord(value) ? { status: 'ok', value } : { ...INVALID, error: 'JSON object required' }
  } catch (error) {
    const missing = (error as NodeJS.ErrnoException).code === 'ENOENT'
    return missing ? { status: 'missing', value: null } : { ...INVALID, error: messageOf(error) }
  }
}

/** Reads a settings file that may hold secrets. Without a usable one the record is empty, and the log says why. */
export function readSettingsFile(path: string, name: string, log: (message: string) => void): JsonRecord {
  try {
    return asRecord(readJson(path))
  } catch (error) {
    // The parser's own message quotes the file.
    const reason = error instanceof SyntaxError ? 'the file is not valid JSON' : messageOf(error)
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') log(`failed to read ${name}: ${reason}`)
    return {}
  }
}
