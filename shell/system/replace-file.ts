import { randomBytes } from 'node:crypto'
import { closeSync, fsyncSync, mkdirSync, openSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { retryWhileHeld } from './while-held'

/**
 * Readers see the whole old file or the whole new one, also after a crash or on a full disk. Only this user may read
 * it, and nothing of it stays behind when it cannot be written.
 */
export function replaceFile(
  path: string,
  content: string | Uint8Array,
  retry: { attempts?: number; delayMs?: number } = {},
) {
  const folder = dirname(path)
  mkdirSync(folder, { recursive: true })
  const temporary = join(folder, `.${basename(path)}.${process.pid}.${randomBytes(8).toString('hex')}.tmp`)
  let file: number | null = null
  try {
    file = openSync(temporary, 'wx', 0o600)
    writeFileSync(file, content)
    fsyncSync(file)
    closeSync(file)
    file = null
    retryWhileHeld(() => renameSync(temporary, path), retry)
  } finally {
    if (file !== null) closeSync(file)
    rmSync(temporary, { force: true })
  }
}

export function atomicWriteJson(path: string, value: object, retry?: { attempts?: number; delayMs?: number }) {
  replaceFile(path, `${JSON.stringify(value, null, 2)}\n`, retry)
}
