import { renameSync, writeFileSync } from 'node:fs'

/** What a virus scanner on Windows causes by holding a fresh file for a moment. */
const HELD = ['EPERM', 'EBUSY', 'EACCES']
const WAITS_MS = [20, 50, 100, 200, 400]

/** Renamed into place, so that a crash while writing leaves the old file whole. */
export function replaceFile(file: string, content: string, options: { mode?: number } = {}) {
  writeFileSync(`${file}.new`, content, { ...options, flush: true })
  for (const wait of [...WAITS_MS, null]) {
    try {
      renameSync(`${file}.new`, file)
      return
    } catch (error) {
      if (wait === null || !HELD.includes((error as NodeJS.ErrnoException).code ?? '')) throw error
      // In place: a step is stored before it is answered.
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, wait)
    }
  }
}
