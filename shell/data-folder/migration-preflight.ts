/*
 * Decides whether the data folder may move to a chosen place and gives either a refusal code with
 * details or the paths and sizes for the move. resolveMigrationTarget turns the operator's pick
 * into a full target path, and preflightMigration takes such a path through its checks in order,
 * stopping at the first refusal. It copies no data, but it is not free of effects: the link probe
 * makes and removes a folder beside the target, and the old-root cleaner may drop its pending
 * record or start a deletion.
 */
import { existsSync, lstatSync, readdirSync } from 'node:fs'
import { statfs } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import { MAX_PATH_CHARS } from '../../contract/shared-facts'
import type { DataMigrationErrorCode, DataMigrationRefusal, JsonRecord } from '../../contract/webui'
import { PRODUCT_DIRECTORY } from '../installation/storage-layout'
import { pathContains, realPlace, samePath } from '../system/compare-paths'
import { type DataLocationFiles, directoryWritable } from './data-location'
import type { DataMigratorProcess } from './data-migrator-process'
import { probeDirectoryLink } from './directory-link-probe'
import { type OldRootCleaner, planOldRootCleanup } from './old-root-cleaner'

/**
 * Headroom of 1,073,741,824 bytes on top of the measured data: 5 GiB of data needs 6 GiB free.
 */
export const RESERVE_BYTES = 1024 ** 3
/** For the paths of the data below its folder. */
const CONTENT_PATH_RESERVE_CHARS = 100

const STAGING_SUFFIX = '.migrating'
/**
 * The staging folder is a sibling of the target, not a child, so the checks made on the shared
 * parent hold for both.
 */
export const stagingPathFor = (target: string) => target + STAGING_SUFFIX
/**
 * A target of exactly MAX_PATH_CHARS - 100 characters still passes; one character more is refused.
 */
export const targetTooDeepForContent = (target: string) => target.length + CONTENT_PATH_RESERVE_CHARS > MAX_PATH_CHARS

export type Refused = DataMigrationRefusal

export type Accepted = {
  ok: true
  target: string
  staging: string
  dataBytes: number
  freeBytes: number
  requiredBytes: number
}

/** Whoever picks a folder above the default place means the default place, not a second folder beside it. */
export function resolveMigrationTarget(picked: string, { defaultDataRoot, localRoot }: DataLocationFiles): string {
  // With a default of /a/b/data, picking /a/b/data, /a/b or /a gives /a/b/data, and so does
  // picking localRoot or its parent. A pick of /mnt/disk becomes /mnt/disk plus PRODUCT_DIRECTORY,
  // so the data never lands loose among the operator's own files.
  const roamingRoot = dirname(defaultDataRoot)
  const defaults = [defaultDataRoot, roamingRoot, dirname(roamingRoot), localRoot, dirname(localRoot)]
  const meansDefault = defaults.some((folder) => samePath(picked, folder))
  return meansDefault ? defaultDataRoot : join(resolve(picked), PRODUCT_DIRECTORY)
}

interface Context {
  files: DataLocationFiles
  currentRoot: string
  /** Null in a development run. */
  installRoot: string | null
  cleaner: OldRootCleaner
  fetchActiveTasks: () => Promise<JsonRecord[]>
  measureSource: DataMigratorProcess['measureSource']
  readFreeSpace?: (folder: string) => Promise<number>
  log: (message: string) => void
}

async function freeSpaceOf(folder: string): Promise<number> {
  const { bavail, bsize } = await statfs(folder)
  // bavail counts the blocks open to an ordinary user, which can be fewer than all free blocks.
  return bavail * bsize
}

const refuse = (code: DataMigrationErrorCode, detail: JsonRecord): Refused => ({ ok: false, code, detail })

/** A link is neither: the copy could not take its place in the end. */
function isEmptyOrMissing(folder: string): boolean {
  try {
    // A missing entry gives undefined here instead of an error, and lstat does not follow a link,
    // so a link to an empty folder is not taken for a directory.
    const entry = lstatSync(folder, { throwIfNoEntry: false })
    return !entry || (entry.isDirectory() && readdirSync(folder).length === 0)
  } catch {
    // A folder that cannot be read counts as occupied, so the move is refused.
    return false
  }
}

/** What speaks against a target by its place alone. */
function placeProblem(target: string, { files, currentRoot, installRoot }: Context): DataMigrationErrorCode | null {
  // A link can put the target inside the very folder that is deleted once the move is over.
  const within = (parent: string, child: string) =>
    pathContains(parent, child) || pathContains(realPlace(parent), realPlace(child))
  // Tested before the containment checks, so that the current folder itself gets its own code.
  if (samePath(target, currentRoot)) return 'same_location'
  if (within(currentRoot, target)) return 'target_inside_current'
  if (within(target, currentRoot)) return 'current_inside_target'
  if (installRoot && within(installRoot, target)) return 'inside_install_dir'
  const ownFolders = [files.localRoot, files.roamingRoot]
  // The default data root is let through even when it lies within one of these folders; otherwise
  // data moved elsewhere could not come back.
  if (!samePath(target, files.defaultDataRoot) && ownFolders.some((folder) => within(folder, target))) {
    return 'inside_app_dir'
  }
  return null
}

/** Says whether the data may move to the target, before anything is changed; the slow checks come last. */
export async function preflightMigration(target: string, context: Context): Promise<Accepted | Refused> {
  const { files, currentRoot, cleaner, log, readFreeSpace = freeSpaceOf } = context
  const staging = stagingPathFor(target)
  const parent = dirname(target)

  const problem = placeProblem(target, context)
  if (problem) return refuse(problem, { target })
  if (process.platform === 'win32' && targetTooDeepForContent(target)) {
    log(`target path is too long target=${target} length=${target.length}`)
    return refuse('path_too_long', { target })
  }
  if (!isEmptyOrMissing(target)) return refuse('target_not_empty', { target })
  if (existsSync(staging)) return refuse('staging_exists', { staging })
  if (!existsSync(parent) || !directoryWritable(parent)) return refuse('target_not_writable', { target })
  // The probe runs in the parent because the target may not exist yet.
  const link = await probeDirectoryLink(parent, { log })
  if (!link.ok) return refuse(link.code, { target, debug_message: link.debug_message })

  const cleanup = planOldRootCleanup(files)
  // Here only the record is dropped and no folder is deleted, so waiting is short and the check
  // can go on.
  if (cleanup.action === 'clear') await cleaner.run()
  if (cleanup.action === 'delete') {
    // The state is read before run(), which sets the status to 'deleting' before it returns. Read
    // afterwards, an earlier failure would be reported as a deletion under way. The new attempt is
    // not awaited; the operator has to ask again later.
    const { status, error } = cleaner.state()
    void cleaner.run()
    const code = status === 'failed' ? 'old_root_delete_failed' : 'old_root_deleting'
    return refuse(code, { path: cleanup.target, error })
  }

  try {
    const tasks = await context.fetchActiveTasks()
    if (tasks.length > 0) return refuse('active_tasks', { tasks })
  } catch (error) {
    const { message } = error as Error
    log(`active tasks could not be read: ${message}`)
    // Tasks that cannot be read count as a reason to refuse, since one of them may be writing to
    // the data.
    return refuse('active_tasks_check_failed', { error: message })
  }

  const { bytes: dataBytes, error } = await context.measureSource(currentRoot)
  if (error) {
    // Only 'external_link' keeps its own code; other measuring errors are merged into
    // 'measure_failed'.
    const code = error.code === 'external_link' ? error.code : 'measure_failed'
    return refuse(code, { path: error.path, error: error.message || null })
  }
  let freeBytes: number
  try {
    freeBytes = await readFreeSpace(parent)
  } catch (reason) {
    return refuse('space_check_failed', { error: (reason as Error).message })
  }
  const requiredBytes = dataBytes + RESERVE_BYTES
  // Free space equal to the required amount is enough.
  if (freeBytes < requiredBytes) return refuse('insufficient_space', { dataBytes, freeBytes, requiredBytes })
  return { ok: true, target, staging, dataBytes, freeBytes, requiredBytes }
}
