/*
 * Deletes the data folder that a finished move left behind, working from the pending_cleanup entry
 * of the location record. planOldRootCleanup reads the disk afresh and decides; the cleaner
 * carries the plan out, then removes the entry. The status and last error live in memory per
 * cleaner, while the entry on disk lets a later run retry after a failure or restart.
 */
import { existsSync } from 'node:fs'
import { resolve } from 'node:path'
import { isFileSystemRoot, pathContains, pathsOverlap, realPlace } from '../system/compare-paths'
import { type DataLocationFiles, readDataLocation, readMarker, writeDataLocation } from './data-location'
import { removeMarkedDirectory } from './interrupted-migration'

/**
 * 'clear' drops the pending entry and leaves the folder alone; only 'delete' touches files.
 */
type Plan =
  | { action: 'none' }
  | { action: 'clear'; reason: 'guard' | 'missing' | 'marker_changed' }
  | { action: 'delete'; target: string }

type Run = { status: 'idle' | 'deleting' | 'failed'; cleared?: string; deleted?: string; error?: string }

/** What is to become of the folder that the last move left. Writes nothing. */
export function planOldRootCleanup(files: DataLocationFiles): Plan {
  // While a move is unfinished, the old folder may be needed again.
  if (existsSync(files.journalPath)) return { action: 'none' }
  const location = readDataLocation(files.locationPath).value
  const pending = location?.pending_cleanup
  if (!pending) return { action: 'none' }
  const folder = realPlace(pending.data_root)
  if (
    pathsOverlap(pending.data_root, location.data_root) ||
    pathsOverlap(folder, realPlace(location.data_root)) ||
    pending.root_id === location.root_id ||
    isFileSystemRoot(pending.data_root) ||
    [files.localRoot, files.roamingRoot].some((root) => pathContains(folder, realPlace(root)))
  ) {
    // One match is enough: the folder overlaps the data in use, directly or through links, has the
    // same root id, is a file system root, or contains one of the application's own folders.
    // Deleting it would take more than the old data.
    return { action: 'clear', reason: 'guard' }
  }
  if (!existsSync(pending.data_root)) return { action: 'clear', reason: 'missing' }
  // Another id, or none, means that the folder at this path is no longer the one the move left.
  if (readMarker(pending.data_root).rootId !== pending.root_id) return { action: 'clear', reason: 'marker_changed' }
  return { action: 'delete', target: resolve(pending.data_root) }
}

function clearPendingCleanup({ locationPath }: DataLocationFiles) {
  const location = readDataLocation(locationPath).value
  if (!location?.pending_cleanup) return
  // The location is written back as just read, so only the pending entry changes.
  writeDataLocation(locationPath, { dataRoot: location.data_root, rootId: location.root_id, pendingCleanup: null })
}

/** Deletes the data folder from before a move, in the background and only when nobody can need it. */
export function createOldRootCleaner(files: DataLocationFiles, log: (message: string) => void) {
  let status: Run['status'] = 'idle'
  let error: string | null = null
  // Shared by callers of run(), so that two deletions never work on one folder through the same
  // cleaner.
  let running: Promise<Run> | null = null

  async function clean(): Promise<Run> {
    const plan = planOldRootCleanup(files)
    if (plan.action !== 'delete') {
      status = 'idle'
      if (plan.action === 'none') return { status }
      clearPendingCleanup(files)
      log(`旧数据目录无需删除，已清除待删记录 reason=${plan.reason}`)
      return { status, cleared: plan.reason }
    }
    const { target } = plan
    const started = performance.now()
    status = 'deleting'
    log(`开始后台删除旧数据目录 path=${target}`)
    try {
      await removeMarkedDirectory(target)
      // Folder first, entry second: after an interruption the entry is still there, and the
      // marker, which goes last, still identifies the folder, so the next plan is 'delete' again.
      clearPendingCleanup(files)
      status = 'idle'
      error = null
      log(`旧数据目录已删除 path=${target} 耗时=${Math.round(performance.now() - started)}ms`)
      return { status, deleted: target }
    } catch (reason) {
      status = 'failed'
      error = (reason as Error).message
      log(`删除旧数据目录失败，下次启动或下次迁移前重试 path=${target} error=${error}`)
      return { status, error }
    }
  }

  return {
    /** A run under way is joined. */
    run(): Promise<Run> {
      // The reset happens on failure too; otherwise later calls would get the old result and never
      // retry.
      running ??= clean().finally(() => {
        running = null
      })
      return running
    },
    // pending is worked out from the disk at each call, so it can be true while the status is
    // 'idle'.
    state: () => ({ status, error, pending: planOldRootCleanup(files).action === 'delete' }),
  }
}

export type OldRootCleaner = ReturnType<typeof createOldRootCleaner>
