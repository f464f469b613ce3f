import { randomUUID } from 'node:crypto'
import { existsSync, renameSync, rmdirSync } from 'node:fs'
import type { DataMigrationErrorCode, DataMigrationProgress, JsonRecord } from '../../contract/webui'
import { samePath } from '../system/compare-paths'
import { messageOf } from '../system/error-text'
import { retryWhileHeld } from '../system/while-held'
import {
  type DataLocationFiles,
  finalizeMigration,
  type MoveJournal,
  manifestMigrationSnapshot,
  newRootId,
  readDataLocation,
  readJournal,
  recordZoneMigration,
  writeDataLocation,
  writeJournal,
  writeMarker,
} from './data-location'
import type { DataMigratorProcess } from './data-migrator-process'
import { keepNewFolder, type RolledBack, rollbackMigration } from './interrupted-migration'
import { type Accepted, preflightMigration, type Refused } from './migration-preflight'
import type { OldRootCleaner } from './old-root-cleaner'

type Progress = (progress: DataMigrationProgress) => void

export type MoveResult = { ok: true; dataRoot: string } | Refused

interface Context extends Pick<DataMigratorProcess, 'measureSource' | 'runMigrator'> {
  files: DataLocationFiles
  /** Null in a development run. */
  installRoot: string | null
  cleaner: OldRootCleaner
  fetchActiveTasks: () => Promise<JsonRecord[]>
  /** While it is held, the backend starts no new task. */
  acquireLease: () => Promise<{ release: () => void }>
  stopBackend: () => Promise<void>
  startBackend: () => Promise<{ ready: boolean; error: string | null }>
  /** From here on everything that starts uses that data folder. */
  applyDataRoot: (dataRoot: string) => void
  rebuildIndex: () => Promise<{ ok: true } | { ok: false; error: string }>
  log: (message: string) => void
}

/**
 * Moves the data folder. The location record decides which folder is the current one, so its writing is the moment at
 * which the move comes into force; the old folder stays as it is until the backend works on the new one.
 */
export function createDataMigrator(context: Context) {
  const { files, log } = context
  let running: Promise<MoveResult> | null = null

  function currentLocation() {
    const { status, value } = readDataLocation(files.locationPath)
    if (!value) throw new Error(`data-location.json is unavailable status=${status}`)
    return value
  }

  function reporter(onProgress: Progress): Progress {
    return (progress) => {
      try {
        onProgress(progress)
      } catch {
        // Whoever watches must not disturb the move.
      }
    }
  }

  const preflight = async (target: string): Promise<Accepted | Refused> =>
    preflightMigration(target, { ...context, currentRoot: currentLocation().data_root })

  /** A move that lacks only its index is over once the next one begins, which makes a new index. */
  async function endEarlierMove(): Promise<Refused | null> {
    if (!readJournal(files.journalPath).value?.in_use) return null
    finalizeMigration(files)
    // The records have room for only one folder that is still to be deleted.
    const { status, error } = await context.cleaner.run()
    return status === 'failed' ? { ok: false, code: 'old_root_delete_failed', detail: { error } } : null
  }

  async function restartOnOldRoot(
    journal: MoveJournal,
    reason: string,
  ): Promise<{ rollback: RolledBack; backendReady: boolean }> {
    log(`move is undone migration=${journal.migration_id}: ${reason}`)
    await context.stopBackend().catch(() => {}) // The start below tells whether the way is free.
    let rollback: RolledBack = { action: 'rolled_back', complete: false }
    try {
      rollback = await rollbackMigration(files, journal, log)
    } catch (error) {
      log(`move could not be undone, the next start tries again migration=${journal.migration_id}: ${messageOf(error)}`)
    }
    // A full disk can keep the record on the new folder. The next start follows the record, so this one does as well.
    const dataRoot = readDataLocation(files.locationPath).value?.data_root ?? journal.source_root
    if (samePath(dataRoot, journal.target_root)) keepNewFolder(files, journal, log)
    context.applyDataRoot(dataRoot)
    const { ready, error } = await context.startBackend()
    if (!ready) log(`backend did not start after the undone move: ${error}`)
    return { rollback, backendReady: ready }
  }

  async function giveUp(journal: MoveJournal, code: DataMigrationErrorCode, detail: JsonRecord): Promise<Refused> {
    const restarted = await restartOnOldRoot(journal, `${code} ${detail.error ?? ''}`.trim())
    return { ok: false, code, detail: { ...detail, ...restarted } }
  }

  function makeCurrent({ target_root, source_root, source_root_id, new_root_id }: MoveJournal) {
    const move = { sourceRoot: source_root, destinationRoot: target_root, rootId: new_root_id }
    recordZoneMigration(files.manifestPath, move)
    writeDataLocation(files.locationPath, {
      dataRoot: target_root,
      rootId: new_root_id,
      pendingCleanup: { data_root: source_root, root_id: source_root_id },
    })
  }

  function switchTo(journal: MoveJournal) {
    const { staging_root, target_root, new_root_id } = journal
    writeMarker(staging_root, new_root_id)
    // Only an empty folder can be removed this way; one that has been filled meanwhile stops the move.
    if (existsSync(target_root)) rmdirSync(target_root)
    retryWhileHeld(() => renameSync(staging_root, target_root), {
      attempts: 10,
      delayMs: 100,
      refused: (attempt, code) => log(`rename refused attempt=${attempt} code=${code}`),
    })
    makeCurrent(journal)
  }

  /** Null when the move is over, or why the index could not be rebuilt. */
  async function complete(journal: MoveJournal, report: Progress): Promise<{ error: string | null } | null> {
    report({ phase: 'rebuilding' })
    const started = performance.now()
    const rebuilt = await context.rebuildIndex()
    log(`resource index rebuilt ok=${rebuilt.ok} ms=${Math.round(performance.now() - started)}`)
    if (!rebuilt.ok) return { error: rebuilt.error || null }
    finalizeMigration(files)
    log(`move completed migration=${journal.migration_id} target=${journal.target_root}`)
    context.cleaner.run().catch((error) => log(`old data folder was not cleaned up: ${messageOf(error)}`))
    report({ phase: 'done' })
    return null
  }

  async function move(journal: MoveJournal, report: Progress): Promise<MoveResult> {
    const write = (changes: Partial<MoveJournal>) => writeJournal(files.journalPath, Object.assign(journal, changes))
    report({ phase: 'stopping' })
    await context.stopBackend()
    write({ phase: 'copying' })
    const { source_root: source, staging_root: staging, target_root: target } = journal
    const copy = await context.runMigrator(
      { source, staging, target },
      {
        onSpawn: (migrator_pid) => write({ migrator_pid }),
        onEvent({ event, ...progress }) {
          if (event === 'progress') report(progress as JsonRecord & DataMigrationProgress)
        },
      },
    )
    write({ migrator_pid: null })
    if (!copy.ok) return giveUp(journal, copy.error.code, { path: copy.error.path, error: copy.error.message })

    report({ phase: 'switching' })
    write({ phase: 'switching' })
    try {
      switchTo(journal)
    } catch (error) {
      return giveUp(journal, 'switch_failed', { error: messageOf(error) })
    }
    write({ phase: 'switched' })

    report({ phase: 'starting' })
    context.applyDataRoot(target)
    const started = await context.startBackend()
    if (!started.ready) return giveUp(journal, 'start_failed', { error: started.error })
    const problem = await complete(journal, report)
    return problem ? giveUp(journal, 'rebuild_failed', problem) : { ok: true, dataRoot: target }
  }

  /** The outcome of a move, with the backend back on the old folder when it failed. */
  async function settle(journal: MoveJournal, report: Progress): Promise<MoveResult> {
    try {
      return await move(journal, report)
    } catch (error) {
      log(`move failed migration=${journal.migration_id}: ${(error as Error).stack ?? error}`)
      return giveUp(journal, 'unexpected', { error: messageOf(error) })
    }
  }

  /** The journal of a move that may begin, or why it may not. */
  async function prepare(target: string): Promise<MoveJournal | Refused> {
    const location = currentLocation()
    const checked = await preflight(target)
    if (!checked.ok) return checked
    const refusal = await endEarlierMove()
    if (refusal) return refusal
    const journal: MoveJournal = {
      schema: 1,
      migration_id: randomUUID(),
      phase: 'preparing',
      source_root: location.data_root,
      source_root_id: location.root_id,
      target_root: checked.target,
      staging_root: checked.staging,
      new_root_id: newRootId(),
      manifest_backup: manifestMigrationSnapshot(files.manifestPath),
      migrator_pid: null,
      created_at: new Date().toISOString(),
    }
    writeJournal(files.journalPath, journal)
    const { migration_id, source_root, target_root } = journal
    log(`move started migration=${migration_id} ${source_root} -> ${target_root} bytes=${checked.dataBytes}`)
    return journal
  }

  async function begin(target: string, report: Progress): Promise<MoveResult> {
    currentLocation()
    const lease = await context.acquireLease()
    try {
      report({ phase: 'preflight' })
      const journal = await prepare(target).catch((error): Refused => {
        log(`move could not be prepared: ${(error as Error).stack ?? error}`)
        return { ok: false, code: 'unexpected', detail: { error: messageOf(error) } }
      })
      return 'ok' in journal ? journal : await settle(journal, report)
    } finally {
      lease.release()
    }
  }

  /** The operator works on the new folder meanwhile. Its journal stays until the index is there: each start tries again. */
  async function finish(journal: MoveJournal, report: Progress): Promise<MoveResult> {
    const lease = await context.acquireLease()
    try {
      const problem = await complete(journal, report)
      if (!problem) return { ok: true, dataRoot: journal.target_root }
      log(`move stays without its index migration=${journal.migration_id}: ${problem.error}`)
      return { ok: false, code: 'rebuild_failed', detail: problem }
    } finally {
      lease.release()
    }
  }

  function alone(work: () => Promise<MoveResult>): Promise<MoveResult> {
    if (running) return Promise.resolve({ ok: false, code: 'migration_running', detail: {} })
    running = work().finally(() => {
      running = null
    })
    return running
  }

  return {
    isRunning: () => running !== null,
    preflight,
    start: (target: string, onProgress: Progress = () => {}) => alone(() => begin(target, reporter(onProgress))),
    /** Ends a move that had come into force before the shell stopped. */
    resume: (journal: MoveJournal, onProgress: Progress = () => {}) =>
      alone(() => finish(journal, reporter(onProgress))),
    /** Takes back a move that had come into force, because no backend starts on the new folder. */
    async rollbackAfterFailedResume(journal: MoveJournal, reason: string) {
      const restarted = await restartOnOldRoot(journal, reason)
      if (restarted.backendReady || !journal.in_use) return
      log(`no backend starts on the old folder either, so the new one stays migration=${journal.migration_id}`)
      writeJournal(files.journalPath, journal)
      makeCurrent(journal)
      context.applyDataRoot(journal.target_root)
    },
  }
}

export type DataMigrator = ReturnType<typeof createDataMigrator>
