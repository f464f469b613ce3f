import { existsSync, renameSync, rmSync } from 'node:fs'
import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { pathsOverlap, realPlace, samePath } from '../system/compare-paths'
import { signalProcess } from '../system/end-process'
import { messageOf } from '../system/error-text'
import { runCommandCapture } from '../system/run-command'
import {
  type DataLocationFiles,
  finalizeMigration,
  MARKER_FILE,
  type MoveJournal,
  readDataLocation,
  readJournal,
  readMarker,
  restoreManifestSnapshot,
  writeDataLocation,
  writeJournal,
} from './data-location'

type Log = (message: string) => void

export const MIGRATOR_MODULE = 'backend.storage.data_migration'
const MAX_KILLS = 20

/** `complete` is false when something was left behind; the next start tries again then. */
export interface RolledBack {
  action: 'rolled_back'
  complete: boolean
}

export type Recovery =
  { action: 'none' | 'discarded_invalid_journal' } | { action: 'resume_switched'; journal: MoveJournal } | RolledBack

/** The marker goes last, so that a deletion cut short leaves a folder that is still recognised. */
export async function removeMarkedDirectory(folder: string): Promise<void> {
  const remove = (path: string) => rm(path, { recursive: true, force: true, maxRetries: 5, retryDelay: 300 })
  for (const name of await readdir(folder)) {
    if (name !== MARKER_FILE) await remove(join(folder, name))
  }
  await remove(folder)
}

/** The text of another system's code page would not match the folder's name. */
const WINDOWS_PROCESS_LIST =
  '[Console]::OutputEncoding = [Text.Encoding]::UTF8; ' +
  'Get-CimInstance Win32_Process | ForEach-Object { "$($_.ProcessId) $($_.CommandLine)" }'

/** Every process with its command line. */
async function runningProcesses(): Promise<{ pid: number; command: string }[]> {
  const [program, ...args] =
    process.platform === 'win32'
      ? ['powershell.exe', '-NoProfile', '-NonInteractive', '-Command', WINDOWS_PROCESS_LIST]
      : ['ps', '-A', '-ww', '-o', 'pid=,command=']
  const { stdout } = await runCommandCapture(program!, args, { timeout: 15_000 })
  return stdout.split('\n').map((command) => ({ pid: Number.parseInt(command, 10), command }))
}

/** A number that another program has got since is never ours. */
export async function inspectMigratorProcess(pid: number): Promise<{ alive: boolean; ours: boolean }> {
  const found = (await runningProcesses()).find((process) => process.pid === pid)
  return { alive: found !== undefined, ours: found?.command.includes(MIGRATOR_MODULE) ?? false }
}

/** The copying program of a shell that had no time to note its number. */
async function findMigrator(stagingRoot: string): Promise<number | null> {
  const found = (await runningProcesses()).find(
    ({ command }) => command.includes(MIGRATOR_MODULE) && command.includes(stagingRoot),
  )
  return found?.pid ?? null
}

/** The next look tells whether it is gone. */
const killProcessTree = (pid: number) => signalProcess(pid, 'SIGKILL').catch(() => {})

/** While a migrator runs, its folders must not be touched. */
async function ensureMigratorStopped({ migrator_pid, staging_root }: MoveJournal, log: Log): Promise<boolean> {
  const pid = migrator_pid || (await findMigrator(staging_root))
  if (!pid) return true
  for (let kills = 0; kills < MAX_KILLS; kills += 1) {
    if (!(await inspectMigratorProcess(pid)).ours) return true
    if (kills === 0) log(`数据迁移恢复：上次的迁移进程仍在运行，结束它 pid=${pid}`)
    await killProcessTree(pid)
    await pause(500)
  }
  log(`数据迁移恢复：迁移进程无法结束，本次先不删除临时文件夹 pid=${pid}`)
  return false
}

/** From here on the operator may work on the new folder: it is never deleted, whatever is still to do or goes wrong. */
export function keepNewFolder(files: DataLocationFiles, journal: MoveJournal, log: Log) {
  try {
    writeJournal(files.journalPath, { ...journal, in_use: true })
  } catch (error) {
    // A full disk refuses a record, but not the end of one.
    log(`move can no longer be undone, its journal is dropped: ${messageOf(error)}`)
    finalizeMigration(files)
  }
}

const names = (location: ReturnType<typeof readDataLocation>['value'], root: string, id: string) =>
  location !== null && samePath(location.data_root, root) && location.root_id === id

/**
 * Undoes a move. In this order it can be cut short anywhere and run again with the same result. Throws only when a
 * record cannot be written. A new folder that has been in use is left as it is.
 */
export async function rollbackMigration(files: DataLocationFiles, journal: MoveJournal, log: Log): Promise<RolledBack> {
  const { source_root, source_root_id, target_root, staging_root, new_root_id } = journal
  if (readMarker(source_root).rootId !== source_root_id) {
    // Its disk may be gone for good, and the copy is all that is left.
    log(`move is not undone, the old folder is not there migration=${journal.migration_id} path=${source_root}`)
    return { action: 'rolled_back', complete: false }
  }
  const location = readDataLocation(files.locationPath)
  if (location.status !== 'ok' || names(location.value, target_root, new_root_id)) {
    writeDataLocation(files.locationPath, { dataRoot: source_root, rootId: source_root_id, pendingCleanup: null })
    log(`数据迁移回滚：data-location.json 已写回旧目录 path=${source_root}`)
  }
  restoreManifestSnapshot(files.manifestPath, journal.manifest_backup)

  let complete = await ensureMigratorStopped(journal, log)
  async function remove(folder: string) {
    try {
      await removeMarkedDirectory(folder)
    } catch (error) {
      complete = false
      log(`数据迁移：删除目录失败 path=${folder} error=${(error as Error).message}`)
    }
  }
  if (complete) {
    if (existsSync(staging_root)) await remove(staging_root)
    // Without the marker of this move the folder is somebody else's.
    const ours = existsSync(target_root) && readMarker(target_root).rootId === new_root_id
    if (ours && !journal.in_use && !pathsOverlap(realPlace(target_root), realPlace(source_root)))
      await remove(target_root)
  }
  if (complete) {
    finalizeMigration(files)
    log(`数据迁移回滚完成 migration=${journal.migration_id}`)
  }
  return { action: 'rolled_back', complete }
}

/** Decides by the location record alone whether a move that was cut short had come into force. */
export async function recoverInterruptedMigration(files: DataLocationFiles, log: Log): Promise<Recovery> {
  const { status, value: journal } = readJournal(files.journalPath)
  if (status === 'missing') return { action: 'none' }
  if (!journal) {
    const aside = `${files.journalPath}.invalid-${Date.now()}`
    try {
      renameSync(files.journalPath, aside)
    } catch {
      rmSync(files.journalPath, { force: true })
    }
    log(`数据迁移恢复：迁移日志损坏，已移到一边并按 data-location.json 继续 path=${aside}`)
    return { action: 'discarded_invalid_journal' }
  }
  const location = readDataLocation(files.locationPath).value
  if (names(location, journal.target_root, journal.new_root_id)) {
    log(`数据迁移恢复：切换已完成，用新目录启动并补做重建索引 migration=${journal.migration_id}`)
    return { action: 'resume_switched', journal }
  }
  if (journal.in_use && !names(location, journal.source_root, journal.source_root_id)) {
    log(`move is over, the operator has chosen another folder since migration=${journal.migration_id}`)
    finalizeMigration(files)
    return { action: 'none' }
  }
  log(`数据迁移恢复：切换未完成，撤回本次迁移 migration=${journal.migration_id} phase=${journal.phase ?? ''}`)
  return rollbackMigration(files, journal, log)
}
