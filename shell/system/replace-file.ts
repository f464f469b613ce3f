import { randomBytes } from 'node:crypto'
import { closeSync, fsyncSync, mkdirSync, openSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'

/** What a virus scanner or an indexer causes on Windows by holding a fresh file for a moment. */
export const TRANSIENT_FS_ERRORS = ['EPERM', 'EBUSY', 'EACCES']

/** Waits in place between its attempts: who writes a record must not go on before it is on the disk. */
function renameDurably(from: string, to: string, { attempts = 5, delayMs = 150 }) {
  for (let attempt = 1; ; attempt += 1) {
    try {
      renameSync(from, to)
      return
    } catch (error) {
      const { code = '' } = error as NodeJS.ErrnoException
      if (!TRANSIENT_FS_ERRORS.includes(code) || attempt >= attempts) throw error
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, delayMs * attempt)
    }
  }
}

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
    renameDurably(temporary, path, retry)
  } finally {
    if (file !== null) closeSync(file)
    rmSync(temporary, { force: true })
  }
}

export function atomicWriteJson(path: string, value: object, retry?: { attempts?: number; delayMs?: number }) {
  replaceFile(path, `${JSON.stringify(value, null, 2)}\n`, retry)
}
