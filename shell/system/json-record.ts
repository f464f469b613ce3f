import { readFileSync } from 'node:fs'
import type { JsonRecord } from '../../contract/webui'

export const isRecord = (value: unknown): value is JsonRecord =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** An empty record for anything that is not one. */
export const asRecord = (value: unknown): JsonRecord => (isRecord(value) ? value : {})

/** Reads a settings file that may hold secrets. Without a usable one the record is empty, and the log says why. */
export function readSettingsFile(path: string, name: string, log: (message: string) => void): JsonRecord {
  let text: string
  try {
    text = readFileSync(path, 'utf8')
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException
    if (code !== 'ENOENT') log(`failed to read ${name}: ${message}`)
    return {}
  }
  try {
    return asRecord(JSON.parse(text))
  } catch {
    // The parser's own message quotes the file.
    log(`failed to read ${name}: the file is not valid JSON`)
    return {}
  }
}

export type Read<Value> =
  { status: 'ok'; value: Value } | { status: 'missing' | 'invalid'; value: null; error?: string }

export const INVALID = { status: 'invalid', value: null } as const

export function readJsonObject(path: string): Read<JsonRecord> {
  try {
    const value: unknown = JSON.parse(readFileSync(path, 'utf8').replace(/^\uFEFF/, ''))
    return isRecord(value) ? { status: 'ok', value } : { ...INVALID, error: 'JSON object required' }
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException
    return code === 'ENOENT' ? { status: 'missing', value: null } : { ...INVALID, error: message }
  }
}
