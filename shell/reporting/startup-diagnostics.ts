import { closeSync, fstatSync, openSync, readSync } from 'node:fs'
import { join } from 'node:path'
import { strToU8, type Zippable, zipSync } from 'fflate'
import { redact, redactRecord } from '../system/redact'
import { replaceFile } from '../system/replace-file'

const LOG_NAMES = ['electron-main.log', 'runtime-bootstrap.log', 'webui-backend.log']
const MAX_LOG_BYTES = 2 * 1024 * 1024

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
  replaceFile(outputPath, zipSync(entries))
  return outputPath
}
