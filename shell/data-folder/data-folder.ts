import type {
  DataLocation,
  DataMigrationErrorCode,
  DataMigrationProgress,
  DataMigrationRefusal,
  DataMigrationResult,
  DataMigrationTarget,
  JsonRecord,
  StartupNotice,
} from '../../contract/webui'
import type { BackendStatus } from '../backend/backend-startup-status'
import type { DesktopRuntime, Preventable, ShellWindow } from '../desktop-runtime/port'
import type { StorageLayout } from '../installation/storage-layout'
import {
  acquireMaintenanceLease,
  currentShellProcessBirth,
  releaseMaintenanceLease,
} from '../storage/maintenance-lease'
import { readRecord } from '../storage/storage-records'
import { samePath } from '../system/compare-paths'
import { messageOf, traceOf } from '../system/error-text'
import { asRecord } from '../system/json-record'
import {
  type ConfirmedRoot,
  checkDataRoot,
  initializeFirstStart,
  resolveStartupDataLocation,
} from './confirm-data-location'
import {
  clearLegacyActiveTransaction,
  dataLocationFiles,
  type MoveJournal,
  readDataLocation,
  recordDataLocationBackup,
  writeJournal,
} from './data-location'
import { confirmReturn, promptForDataRoot } from './data-location-dialog'
import { createDataMigrator, type DataMigrator } from './data-migration'
import type { DataMigratorProcess } from './data-migrator-process'
import { keepNewFolder, recoverInterruptedMigration, rollbackMigration } from './interrupted-migration'
import { resolveMigrationTarget } from './migration-preflight'
import { createOldRootCleaner, type OldRootCleaner } from './old-root-cleaner'

interface Dependencies extends DataMigratorProcess {
  /** Whether the data folder is the operator's to move; elsewhere it stays where the layout has it. */
  managed: boolean
  platform: NodeJS.Platform
  runtime: Pick<DesktopRuntime, 'messageBox' | 'chooseFolder' | 'locale' | 'quit'>
  layout: () => StorageLayout
  activateDataRoot: (dataRoot: string) => void
  installRoot: string | null
  status: BackendStatus
  mainWindow: () => ShellWindow | null
  /** Whether a backend of this shell's own is there, with whose runtime the data is copied. */
  hasBackendRuntime: () => boolean
  fetchActiveTasks: () => Promise<JsonRecord[]>
  stopBackend: () => Promise<void>
  startBackend: () => Promise<{ ready: boolean; error: string | null }>
  rebuildIndex: () => Promise<{ ok: true } | { ok: false; error: string }>
  /** Hears when a move is over, however it ended. */
  moveEnded: () => void
  log: (message: string) => void
}

/** One search over the logs finds everything about a move. */
const USER_DATA_MIGRATION_LOG_PREFIX = '[user-data-migration]'

/** The page has this code's text in the operator's language. */
const INDEX_OUTDATED: StartupNotice = {
  level: 'error',
  code: 1049,
  user_message: 'The local resource index is missing or incompatible. Rebuild the local index in Settings.',
}

const NOT_MOVED: StartupNotice = {
  level: 'error',
  name: 'desktop.data_move.failed',
  user_message: 'The data folder could not be moved. Settings show where your data is.',
}

/** Knows where the data is: confirms the folder at the start, and moves it when the operator wants it elsewhere. */
export function createDataFolder(dependencies: Dependencies) {
  const { managed, runtime, layout, status } = dependencies
  const logDataMigration = (message: string) => dependencies.log(`${USER_DATA_MIGRATION_LOG_PREFIX} ${message}`)
  let switchedMove: MoveJournal | null = null
  let cleaner: OldRootCleaner | null = null
  let migrator: DataMigrator | null = null
  /** The only folder that a page can have the data moved to: the shell has worked it out and checked it itself. */
  let lastChosenMigrationTarget: string | null = null
  /** A page shows the move and keeps the operator from anything else meanwhile. */
  let pageFollows = false
  /** The page that waits for the outcome is gone. */
  let pageReplaced = false

  const files = () => dataLocationFiles(layout())

  function clearInterruptedTransaction() {
    if (clearLegacyActiveTransaction(layout().manifestPath))
      logDataMigration('已清除旧迁移引擎残留的 active_transaction_id')
  }

  async function acquireLease() {
    const { manifestPath, stateRoot } = layout()
    const manifest = readRecord(manifestPath)
    const processBirth = currentShellProcessBirth
    const lease = await acquireMaintenanceLease({ stateRoot, manifest, processBirth, ownerId: 'data-migration' })
    logDataMigration(`maintenance lease taken ${lease.lease.lease_id}`)
    return {
      release() {
        releaseMaintenanceLease(lease, logDataMigration)
        logDataMigration(`maintenance lease released ${lease.lease.lease_id}`)
      },
    }
  }

  const oldRootCleaner = () => {
    cleaner ??= createOldRootCleaner(files(), logDataMigration)
    return cleaner
  }

  function ensureDataMigrator(): DataMigrator {
    migrator ??= createDataMigrator({
      ...dependencies,
      files: files(),
      cleaner: oldRootCleaner(),
      acquireLease,
      applyDataRoot: dependencies.activateDataRoot,
      log: logDataMigration,
    })
    return migrator
  }

  const sendDataMigrationProgress = (progress: DataMigrationProgress) =>
    dependencies.mainWindow()?.push('onDataMigrationProgress', progress)

  const isMoving = () => migrator?.isRunning() ?? false

  /** A page keeps the backend's state from before, so that the screen which shows the move stays open. */
  async function whileFrozen<Result>(work: () => Promise<Result>): Promise<Result> {
    pageFollows = true
    pageReplaced = false
    status.freezeRendererBackendStatus(status.backendReadyStatus())
    try {
      return await work()
    } finally {
      pageFollows = false
      dependencies.moveEnded()
      status.freezeRendererBackendStatus(null)
      status.notifyBackendStartupStatus()
    }
  }

  function refuse(event: Preventable): true {
    event.prevent()
    logDataMigration('quit or reload refused while the data folder moves')
    dependencies.mainWindow()?.push('onQuitBlocked', { reason: 'data_migration', attempt: 1, forceNext: false })
    return true
  }

  async function confirmDataRoot(): Promise<ConfirmedRoot | null> {
    const recovery = await recoverInterruptedMigration(files(), logDataMigration)
    let found = resolveStartupDataLocation(files())
    if (recovery.action === 'resume_switched') {
      if (found.mode === 'managed') {
        switchedMove = recovery.journal
        // Before any backend runs there: a shell that dies right after must not find the folder unused.
        keepNewFolder(files(), recovery.journal, logDataMigration)
      } else if (!recovery.journal.in_use) {
        const reason = found.mode === 'unavailable' ? found.reason : found.mode
        logDataMigration(`数据迁移恢复：新目录不可用，撤回到旧目录 reason=${reason}`)
        await rollbackMigration(files(), recovery.journal, logDataMigration)
        found = resolveStartupDataLocation(files())
      }
    }
    if (found.mode === 'managed') return found
    if (found.mode === 'first-start') {
      logDataMigration(`数据目录首次初始化 path=${found.dataRoot}`)
      return initializeFirstStart(files())
    }
    logDataMigration(`数据目录不可用 reason=${found.reason} path=${found.lastKnownRoot ?? '<unknown>'}`)
    const { messageBox, chooseFolder, locale } = runtime
    return promptForDataRoot(found, { messageBox, chooseFolder, locale, files: files(), log: logDataMigration })
  }

  /** No backend starts on the folder of a move that an earlier run had begun to finish. */
  async function takeBack(journal: MoveJournal, error: string) {
    if (!journal.in_use) {
      // The mark was made for a backend that never came, so nothing newer can be there.
      writeJournal(files().journalPath, journal)
    } else if (
      !checkDataRoot(journal.source_root, journal.source_root_id).ok ||
      !(await confirmReturn(journal, runtime))
    ) {
      return // The next start tries again.
    }
    try {
      await ensureDataMigrator().rollbackAfterFailedResume(journal, `新目录启动失败 error=${error}`)
    } finally {
      dependencies.moveEnded()
      status.notifyBackendStartupStatus()
    }
  }

  function dataLocationSnapshot(): DataLocation {
    let blockedReason: DataMigrationErrorCode | null = null
    if (!managed) blockedReason = dependencies.platform === 'win32' ? 'env_override' : 'unsupported_platform'
    else if (!dependencies.hasBackendRuntime()) blockedReason = 'runtime_unavailable'
    return {
      platform: dependencies.platform,
      dataRoot: layout().dataRoot,
      canChange: blockedReason === null,
      blockedReason,
      migrating: isMoving(),
    }
  }

  return {
    isMoving,

    /** Before anything touches the data folder. False when the operator chose to quit instead. */
    async prepareDataLocationAtStartup(): Promise<boolean> {
      if (!managed) {
        try {
          clearInterruptedTransaction()
        } catch (error) {
          logDataMigration(`清除旧迁移引擎残留标记失败（不影响启动） error=${messageOf(error)}`)
        }
        return true
      }
      const confirmed = await confirmDataRoot()
      if (!confirmed) {
        runtime.quit()
        return false
      }
      dependencies.activateDataRoot(confirmed.dataRoot)
      try {
        recordDataLocationBackup(layout().manifestPath, confirmed)
        clearInterruptedTransaction()
      } catch (error) {
        logDataMigration(`数据目录备份写入清单失败（不影响启动） error=${messageOf(error)}`)
      }
      logDataMigration(`数据目录已确认 path=${confirmed.dataRoot}`)
      return true
    },

    /** Once the first start of the backend has settled: ends what an earlier move has left to do. */
    startDataLocationBackgroundWork({ ready, error }: { ready: boolean; error?: string | null }) {
      if (!managed) return
      if (!switchedMove) {
        if (ready)
          oldRootCleaner()
            .run()
            .catch((reason) => logDataMigration(`old data folder was not cleaned up: ${messageOf(reason)}`))
        return
      }
      const journal = switchedMove
      switchedMove = null
      const work = ready ? ensureDataMigrator().resume(journal) : takeBack(journal, error ?? '<unknown>')
      work.then(
        (result) => {
          const code = result && 'code' in result ? result.code : null
          logDataMigration(`数据迁移恢复收尾结果 ${JSON.stringify({ ok: result?.ok, code })}`)
          if (result?.ok === false) sendDataMigrationProgress({ phase: 'rebuilding', notice: INDEX_OUTDATED })
        },
        (reason) => logDataMigration(`数据迁移恢复收尾异常 error=${traceOf(reason)}`),
      )
    },

    /**
     * A quit would tear the move apart that the page shows, and a new page would not know of it. True when it was refused.
     * A move of an earlier run lacks only its index, which any later start can make.
     */
    blockLeavingDuringDataMigration: (event: Preventable) => pageFollows && refuse(event),

    /** A page that had to be replaced during a move shows it again: what is made on the new folder can still be deleted. */
    pageLoaded() {
      if (!pageFollows) return
      pageReplaced = true
      const moving = {
        ready: false,
        starting: true,
        phase: 'data-migration',
        progress: null,
        error: null,
        managed: true,
      }
      status.freezeRendererBackendStatus({ ...status.backendReadyStatus(), ...moving })
      status.notifyBackendStartupStatus()
    },

    getDataLocation: dataLocationSnapshot,

    async chooseDataMigrationTarget(payload: unknown): Promise<DataMigrationTarget | DataMigrationRefusal> {
      const { blockedReason, dataRoot: currentRoot } = dataLocationSnapshot()
      if (blockedReason) return { ok: false, code: blockedReason }
      if (isMoving()) return { ok: false, code: 'migration_running' }
      let target: string | undefined
      try {
        const { title } = asRecord(payload)
        const parent = dependencies.mainWindow() ?? undefined
        const picked = await runtime.chooseFolder({
          ...(typeof title === 'string' && { title }),
          ...(parent && { parent }),
        })
        if (!picked) return { ok: false, code: 'canceled' }
        target = resolveMigrationTarget(picked, files())
        const checked = await ensureDataMigrator().preflight(target)
        lastChosenMigrationTarget = checked.ok ? target : null
        logDataMigration(`target chosen target=${target} ok=${checked.ok} code=${checked.ok ? '' : checked.code}`)
        return { ...checked, target, currentRoot }
      } catch (error) {
        logDataMigration(`target could not be chosen: ${traceOf(error)}`)
        return { ok: false, code: 'unexpected', detail: { error: messageOf(error) }, ...(target && { target }) }
      }
    },

    async startDataMigration(payload: unknown): Promise<DataMigrationResult> {
      const wanted = String(asRecord(payload).target ?? '')
      const target = lastChosenMigrationTarget
      if (!target || !wanted || !samePath(wanted, target)) {
        logDataMigration(`move refused: wanted=${wanted} checked=${target ?? '<none>'}`)
        return { ok: false, code: 'invalid_target' }
      }
      if (isMoving()) {
        logDataMigration('move refused: another one is running')
        return { ok: false, code: 'migration_running' }
      }
      try {
        const result = await whileFrozen(() => ensureDataMigrator().start(target, sendDataMigrationProgress))
        if (result.ok) return result
        if (pageReplaced) sendDataMigrationProgress({ phase: 'done', notice: NOT_MOVED })
        return { ...result, currentRoot: layout().dataRoot }
      } catch (error) {
        logDataMigration(`move failed: ${traceOf(error)}`)
        // The record decides, whatever could not be done after its writing.
        const currentRoot = readDataLocation(files().locationPath).value?.data_root ?? layout().dataRoot
        return { ok: false, code: 'unexpected', detail: { error: messageOf(error) }, currentRoot }
      } finally {
        lastChosenMigrationTarget = null
      }
    },
  }
}
