import { copyFileSync, mkdirSync, renameSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { tryAppendLog } from './log-retention'

/** The shell's main log: an early file from the first moment, and the persistent one once the shell is ready. */
export function createMainLog({ earlyLogPath }: { earlyLogPath: string }) {
  let persistentLogPath: string | null = null

  return {
    /** Never throws: what is being logged matters more than the log. */
    logMainEvent(message: string) {
      tryAppendLog(earlyLogPath, message)
      if (persistentLogPath) tryAppendLog(persistentLogPath, message)
    },
    /** Null until the persistent log is open. */
    get persistentLogPath() {
      return persistentLogPath
    },
    /** Begins with what the early log holds. */
    openPersistentLog(logsRoot: string) {
      persistentLogPath = join(logsRoot, 'electron-main.log')
      try {
        mkdirSync(logsRoot, { recursive: true })
        if (statSync(earlyLogPath, { throwIfNoEntry: false })?.size) replaceFile(persistentLogPath, earlyLogPath)
      } catch (error) {
        tryAppendLog(persistentLogPath, `early log could not be copied: ${(error as Error).message}`)
      }
    },
  }
}

/** Renamed into place, so that a full disk leaves the old content whole. */
function replaceFile(path: string, source: string) {
  const copy = `${path}.new`
  try {
    copyFileSync(source, copy)
    renameSync(copy, path)
  } finally {
    rmSync(copy, { force: true })
  }
}
