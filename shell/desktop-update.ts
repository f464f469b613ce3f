import { existsSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import type { JsonRecord } from '../contract/webui'
import { type BackendAnswer, backendFetch } from './backend-http'
import { asRecord, isRecord } from './json-record'
import { isProcessAlive } from './port-ownership'

const RELAUNCH_FLAG = '--post-inno-relaunch'

interface Dependencies {
  platform: string
  updatesRoot: () => string
  backendBaseUrl: () => string
  shutdownSidecar: () => Promise<void>
  /** The next quit passes the guard. */
  prepareForQuit: () => void
  /** Starts the backend again after an update that did not happen. */
  recoverAfterFailedApply: () => Promise<void>
  relaunch: (args?: readonly string[]) => void
  quit: () => void
  log: (message: string) => void
}

/** What the backend says about a refused update, in its own words where it has any. */
async function backendApplyError(answer: BackendAnswer) {
  const body = asRecord(await answer.json().catch(() => null))
  const envelope = 'result' in asRecord(body.detail) ? asRecord(body.detail) : body
  const detail = asRecord(envelope.detail)
  const code = Number(detail.code ?? envelope.code ?? Number.NaN)
  return {
    code: Number.isFinite(code) ? code : 1013,
    name: detail.name ?? 'system.update.apply_failed',
    user_message: detail.user_message ?? envelope.msg ?? 'The downloaded update could not be verified or started.',
    debug_message: detail.debug_message ?? `apply update failed: ${answer.status}`,
    context: isRecord(detail.context) ? detail.context : { stage: 'apply', reason: 'unknown' },
  }
}

/** Restarts into a new version of the desktop application that the backend has made ready. */
export function createDesktopUpdate(dependencies: Dependencies) {
  const { platform, backendBaseUrl } = dependencies
  const log = (message: string) => dependencies.log(`desktop-update: ${message}`)

  async function refuseInstaller(kind: string) {
    const shownKind = kind || 'unknown'
    log(`pending installer could not be launched platform=${platform} kind=${shownKind}`)
    try {
      await dependencies.recoverAfterFailedApply()
    } catch (error) {
      log(`recover after missing apply handler: ${(error as Error).message}`)
    }
    return {
      applied: false,
      apply_mode: 'installer',
      kind,
      error: {
        code: 1013,
        name: 'system.update.apply_failed',
        user_message:
          'The downloaded update could not be started. Retry after closing the application, or export logs for support.',
        debug_message: `no apply handler for platform=${platform} kind=${shownKind}`,
        context: { stage: 'apply', applyMode: 'installer', reason: 'no_apply_handler', platform, kind },
      },
    }
  }

  return {
    /**
     * The Windows installer starts the new version as its own child. True when this process has waited for the
     * installer's end and hands over to a fresh one.
     */
    async bridgeWindowsInstallerRelaunch(quit: () => void): Promise<boolean> {
      if (platform !== 'win32' || !process.argv.includes(RELAUNCH_FLAG)) return false
      for (let look = 0; look < 100 && isProcessAlive(process.ppid); look += 1) await pause(100)
      log('installer has ended; relaunching app')
      dependencies.relaunch(process.argv.slice(2).filter((argument) => argument !== RELAUNCH_FLAG))
      quit()
      return true
    },

    /** A successful update leaves it behind; it has done its work by the next start. */
    consumeUpgradeMarker() {
      const marker = join(dependencies.updatesRoot(), 'upgraded.marker')
      if (!existsSync(marker)) return
      log('consuming post-upgrade marker')
      try {
        rmSync(marker)
      } catch (error) {
        log(`failed to remove upgrade marker: ${(error as Error).message}`)
      }
    },

    async getDesktopUpdateStatus(): Promise<JsonRecord | null> {
      if (!backendBaseUrl()) return null
      const answer = await backendFetch(new URL('/api/desktop/update/status', backendBaseUrl()).href)
      const { result } = asRecord(await answer.json())
      return isRecord(result) ? result : null
    },

    async restartToApplyDesktopUpdate(): Promise<JsonRecord> {
      if (!backendBaseUrl()) throw new Error('backend is not ready')
      const answer = await backendFetch(new URL('/api/desktop/update/apply', backendBaseUrl()).href, { method: 'POST' })
      if (!answer.ok) {
        return { applied: false, apply_mode: 'installer', kind: '', error: await backendApplyError(answer) }
      }
      const pending = asRecord(asRecord(await answer.json()).result)
      const kind = String(pending.kind ?? '')
        .trim()
        .toLowerCase()
      log('update apply acknowledged; shutting down backend before installer')
      await dependencies.shutdownSidecar()
      // No installer is run here yet, and one that waits is never answered by a mere restart.
      if (pending.installer_path) return refuseInstaller(kind)
      log('apply returned no pending installer; relaunching app')
      dependencies.prepareForQuit()
      dependencies.relaunch()
      dependencies.quit()
      return { applied: true, apply_mode: pending.apply_mode ?? 'installer', kind }
    },
  }
}
