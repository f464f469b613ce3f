import { randomBytes } from 'node:crypto'
import { closeSync, fsyncSync, mkdirSync, openSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'

/** Readers see the whole old file or the whole new one, also after a crash or on a full disk. */
export function atomicWriteJson(path: string, value: object) {
  const folder = dirname(path)
  mkdirSync(folder, { recursive: true })
  const temporary = join(folder, `.${basename(path)}.${process.pid}.${randomBytes(8).toString('hex')}.tmp`)
  let file: number | null = null
  try {
    file = openSync(temporary, 'wx', 0o600)
    writeFileSync(file, `${JSON.stringify(value, null, 2)}\n`)
    fsyncSync(file)
    closeSync(file)
    file = null
    renameSync(temporary, path)
  } finally {
    if (file !== null) closeSync(file)
    rmSync(temporary, { force: true })
  }
}
