/*
 * Gives the renderer its ways to help itself: save a diagnostics archive, show the main log,
 * restart the application. The first two answer with an object whose ok tells success from
 * failure, and write a log line for either outcome. They share no state beyond the dependencies
 * passed in.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { WebuiRequests } from '../../contract/webui'
import type { BackendStatus } from '../backend/backend-startup-status'
import type { DesktopRuntime } from '../desktop-runtime/port'
import { createStartupDiagnosticsZip } from './startup-diagnostics'

interface Dependencies {
  runtime: Pick<DesktopRuntime, 'chooseSaveFile' | 'path' | 'relaunch' | 'quit' | 'revealFile'>
  appVersion: string
  platform: string
  /**
   * Functions, so the folder is looked up at each export and not fixed when the actions are
   * created.
   */
  logsRoot: () => string
  mainLogPath: () => string
  status: BackendStatus
  log: (message: string) => void
}

/** What an operator reaches for when something does not work. */
export function createSupportActions(dependencies: Dependencies) {
  const { runtime, status, log } = dependencies

  return {
    async exportStartupDiagnostics(): ReturnType<WebuiRequests['exportStartupDiagnostics']> {
      try {
        const outputPath = await runtime.chooseSaveFile({
          defaultPath: join(runtime.path('downloads'), `vantorel-startup-diagnostics-${Date.now()}.zip`),
          filter: { name: 'ZIP', extension: 'zip' },
        })
        // Without a path the operator dismissed the dialog. That is reported as canceled and
        // carries no error, so a caller can tell it from a failed export.
        if (!outputPath) {
          log('startup diagnostics export canceled')
          return { ok: false, canceled: true }
        }
        // This runs synchronously and throws when a log cannot be read or the archive cannot be
        // written; the catch below turns that into an answer. The summary may hold raw status
        // details, because it is redacted on the way into the archive.
        createStartupDiagnosticsZip({
          logsDir: dependencies.logsRoot(),
          outputPath,
          summary: {
            appVersion: dependencies.appVersion,
            platform: dependencies.platform,
            phase: status.record.phase,
            status: status.backendReadyStatus(),
            exportedAt: new Date().toISOString(),
          },
        })
        log(`startup diagnostics exported path=${outputPath}`)
        return { ok: true, path: outputPath }
      } catch (error) {
        const { message } = error as Error
        log(`startup diagnostics export failed: ${message}`)
        return { ok: false, error: message }
      }
    },

    async revealDesktopLog(): ReturnType<WebuiRequests['revealDesktopLog']> {
      const path = dependencies.mainLogPath()
      // Checked first, so that a missing log gives the caller an error code and the path that was
      // looked for.
      if (!existsSync(path)) {
        log(`desktop log not available path=${path}`)
        return { ok: false, error: 'log_not_available', path }
      }
      runtime.revealFile(path)
      log(`desktop log revealed path=${path}`)
      return { ok: true, path }
    },

    async restartDesktopApp(): Promise<true> {
      log('desktop restart requested from renderer')
      // The relaunch is requested before the quit, while this process is still certain to run the
      // line.
      runtime.relaunch()
      runtime.quit()
      return true
    },
  }
}
