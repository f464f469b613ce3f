import { mkdirSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { tryAppendLog } from './log-retention'
import { replaceFile } from './replace-file'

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
        if (statSync(earlyLogPath, { throwIfNoEntry: false })?.size) {
          replaceFile(persistentLogPath, readFileSync(earlyLogPath))
        }
      } catch (error) {
        tryAppendLog(persistentLogPath, `early log could not be copied: ${(error as Error).message}`)
      }
    },
  }
}
