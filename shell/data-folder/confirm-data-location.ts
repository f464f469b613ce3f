/*
 * Works out where the data is by comparing the location record, its backup in the manifest and the
 * marker inside the folder itself. The result is a usable folder, a first start that still has to
 * be initialized, or an unavailable folder. In the last case a folder that the operator picks is
 * validated first and committed after that. The root id ties the record to the folder, so another
 * folder at the same path is refused. Both paths that write end with the location record, which
 * the next start reads first.
 */
import { mkdirSync, statSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { PRODUCT_DIRECTORY } from '../installation/storage-layout'
import { pathsOverlap, samePath } from '../system/compare-paths'
import {
  type DataLocationFiles,
  DEFAULT_DATA_DIRECTORY,
  directoryWritable,
  type LocationEntry,
  newRootId,
  readDataLocation,
  readManifestBackup,
  readMarker,
  recordDataLocationBackup,
  recordZoneMigration,
  writeDataLocation,
  writeMarker,
} from './data-location'

type FolderProblem = 'root_missing' | 'not_writable' | 'marker_missing' | 'marker_invalid' | 'marker_mismatch'

export interface ConfirmedRoot {
  dataRoot: string
  rootId: string
}

/** The operator must say where the data is. */
export interface UnavailableRoot {
  mode: 'unavailable'
  reason: FolderProblem | 'location_missing' | 'location_invalid'
  /**
   * Null when no backup supplies an id; a marked folder is then accepted only with the operator's
   * confirmation.
   */
  expectedRootId: string | null
  lastKnownRoot: string | null
  pendingCleanup: LocationEntry | null
}

export type StartupDataLocation =
  { mode: 'first-start'; dataRoot: string } | ({ mode: 'managed' } & ConfirmedRoot) | UnavailableRoot

/**
 * Reports the first problem found, going from presence over write access to identity. Without an
 * expected id, a valid marker is enough.
 */
export function checkDataRoot(
  dataRoot: string,
  expectedId: string | null,
): { ok: true } | { ok: false; reason: FolderProblem } {
  const refuse = (reason: FolderProblem) => ({ ok: false, reason }) as const
  try {
    if (!statSync(dataRoot).isDirectory()) return refuse('root_missing')
  } catch {
    // A path that is absent makes statSync throw, so it ends here and not in the check above.
    return refuse('root_missing')
  }
  if (!directoryWritable(dataRoot)) return refuse('not_writable')
  const { status, rootId } = readMarker(dataRoot)
  if (status !== 'ok') return refuse(`marker_${status}`)
  return expectedId && rootId !== expectedId ? refuse('marker_mismatch') : { ok: true }
}

/** Where the data is, as far as the records and the folder itself agree. Writes nothing. */
export function resolveStartupDataLocation(files: DataLocationFiles): StartupDataLocation {
  const location = readDataLocation(files.locationPath)
  if (location.status !== 'ok') {
    const backup = readManifestBackup(files.manifestPath)
    // A backup without a record means that data was in use before, so the default folder must not
    // be taken as new. An invalid record is no first start either, even without a backup.
    if (location.status === 'missing' && !backup) return { mode: 'first-start', dataRoot: files.defaultDataRoot }
    return {
      mode: 'unavailable',
      reason: `location_${location.status}`,
      expectedRootId: backup?.root_id ?? null,
      lastKnownRoot: backup?.data_root ?? null,
      pendingCleanup: null,
    }
  }
  const { data_root, root_id, pending_cleanup } = location.value
  const check = checkDataRoot(data_root, root_id)
  if (check.ok) return { mode: 'managed', dataRoot: resolve(data_root), rootId: root_id }
  return {
    mode: 'unavailable',
    reason: check.reason,
    expectedRootId: root_id,
    lastKnownRoot: data_root,
    pendingCleanup: pending_cleanup,
  }
}

/** Takes the default folder into use, with whatever an earlier version has left in it. */
export function initializeFirstStart({ defaultDataRoot: dataRoot, locationPath }: DataLocationFiles): ConfirmedRoot {
  mkdirSync(dataRoot, { recursive: true })
  // An id that is already there is kept, so a first start that was cut short before the record was
  // written continues with the same one.
  const marked = readMarker(dataRoot).rootId
  const rootId = marked ?? newRootId()
  // The marker comes before the record: a record whose folder has no marker would make the next
  // start report marker_missing.
  if (!marked) writeMarker(dataRoot, rootId)
  writeDataLocation(locationPath, { dataRoot, rootId, pendingCleanup: null })
  return { dataRoot, rootId }
}

export type Reselection =
  | ({ ok: true; needsConfirmation: boolean } & ConfirmedRoot)
  | { ok: false; reason: 'marker_missing' | 'old_root' | 'marker_mismatch' | 'not_writable'; dataRoot: string }

/** The operator may also pick the folder that holds the data folder. */
function locateMarkedRoot(picked: string): string {
  const candidates = [picked, join(picked, PRODUCT_DIRECTORY), join(picked, DEFAULT_DATA_DIRECTORY)]
  // The picked folder wins if it is marked itself. If no candidate is, it is returned unchanged
  // and the caller refuses it as marker_missing.
  return candidates.find((folder) => readMarker(folder).rootId) ?? picked
}

/** Judges a folder that the operator picked. */
export function validateReselectedRoot(
  picked: string,
  { expectedRootId, pendingCleanup }: Pick<UnavailableRoot, 'expectedRootId' | 'pendingCleanup'>,
): Reselection {
  const dataRoot = locateMarkedRoot(picked)
  const { rootId } = readMarker(dataRoot)
  if (!rootId) return { ok: false, reason: 'marker_missing', dataRoot }
  // Comes before the comparison with the expected id, so that the folder left over from a move is
  // named as such and not as a mere mismatch. It also applies when no id is expected.
  if (rootId === pendingCleanup?.root_id) return { ok: false, reason: 'old_root', dataRoot }
  if (expectedRootId && rootId !== expectedRootId) return { ok: false, reason: 'marker_mismatch', dataRoot }
  if (!directoryWritable(dataRoot)) return { ok: false, reason: 'not_writable', dataRoot }
  // Without an expectation only the operator can say which copy is the current one.
  return { ok: true, dataRoot, rootId, needsConfirmation: !expectedRootId }
}

export function commitReselectedRoot(
  files: DataLocationFiles,
  { dataRoot, rootId }: ConfirmedRoot,
  { lastKnownRoot, pendingCleanup: pending }: Pick<UnavailableRoot, 'lastKnownRoot' | 'pendingCleanup'>,
) {
  // The cleanup is dropped when the operator chose that very root or a folder overlapping it,
  // since it could otherwise reach the data now in use.
  const stillOld = pending && pending.root_id !== rootId && !pathsOverlap(pending.data_root, dataRoot)
  // Only a known, different path counts as a move; the same folder, or one with no known
  // predecessor, just renews the backup.
  if (lastKnownRoot && !samePath(lastKnownRoot, dataRoot)) {
    const move = { sourceRoot: lastKnownRoot, destinationRoot: dataRoot, rootId }
    recordZoneMigration(files.manifestPath, move)
  } else {
    recordDataLocationBackup(files.manifestPath, { dataRoot, rootId })
  }
  // Last: a choice that was cut short is asked for again.
  writeDataLocation(files.locationPath, { dataRoot, rootId, pendingCleanup: stillOld ? pending : null })
}
