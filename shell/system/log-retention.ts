import { appendFileSync, chmodSync, existsSync, mkdirSync, renameSync, rmSync, statSync } from 'node:fs'
import { appendFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { Writable } from 'node:stream'

export const DEFAULT_MAX_BYTES = 20 * 1024 * 1024
export const DEFAULT_BACKUPS = 4

/** Paths, names and addresses in a log are for the user alone. */
const PRIVATE = 0o600

interface Retention {
  maxBytes?: number
  backups?: number
}

function logSize(logPath: string) {
  return statSync(logPath, { throwIfNoEntry: false })?.size ?? 0
}

/** Moves a log that has reached its limit to `<log>.1`, the older ones one number up. */
export function rotateLogFile(
  logPath: string,
  { maxBytes = DEFAULT_MAX_BYTES, backups = DEFAULT_BACKUPS }: Retention = {},
): boolean {
  if (logSize(logPath) < maxBytes) return false
  for (let index = backups; index >= 1; index -= 1) {
    const source = index === 1 ? logPath : `${logPath}.${index - 1}`
    if (!existsSync(source)) continue
    if (index === backups) rmSync(`${logPath}.${index}`, { force: true })
    renameSync(source, `${logPath}.${index}`)
  }
  return true
}

const prepared = new Set<string>()

function prepareLog(logPath: string, retention?: Retention) {
  mkdirSync(dirname(logPath), { recursive: true })
  if (!prepared.has(logPath)) {
    // An earlier release left its logs readable to everybody.
    if (existsSync(logPath)) chmodSync(logPath, PRIVATE)
    prepared.add(logPath)
  }
  rotateLogFile(logPath, retention)
}

/** Raises its error. Whoever has more important work than its log uses `tryAppendLog`. */
export function appendLog(logPath: string, message: string) {
  prepareLog(logPath)
  appendFileSync(logPath, `[${new Date().toISOString()}] ${message}\n`, { mode: PRIVATE })
}

/** A full disk costs the log line and nothing else: no start, no stop and no answer may depend on a log. */
export function tryAppendLog(logPath: string, message: string) {
  try {
    appendLog(logPath, message)
  } catch {
    // There is no better place left to report it.
  }
}

/**
 * For the raw output of a child process. Write to it without waiting, never through a pipe:
 * a pipe would stop the child's output when the log fails.
 * It reports the first of several failures and goes on, so that the log resumes when a full disk has room again.
 */
export function createRotatingLogStream(
  logPath: string,
  { maxBytes = DEFAULT_MAX_BYTES, backups = DEFAULT_BACKUPS }: Retention = {},
): Writable {
  let size: number | null = null
  let failing = false

  async function append(chunk: Buffer) {
    if (size === null || size >= maxBytes) {
      prepareLog(logPath, { maxBytes, backups })
      size = logSize(logPath)
    }
    await appendFile(logPath, chunk, { mode: PRIVATE })
    size += chunk.length
    failing = false
  }

  return new Writable({
    write(chunk: Buffer, _encoding, done) {
      append(chunk)
        .catch((error) => {
          if (!failing) this.emit('error', error)
          failing = true
        })
        .then(() => done(), done)
    },
  })
}
