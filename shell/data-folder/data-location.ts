import { randomUUID } from 'node:crypto'
import { copyFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, isAbsolute, join, resolve } from 'node:path'
import type { JsonRecord } from '../../contract/webui'
import type { StorageLayout } from '../installation/storage-layout'
import { samePath } from '../system/compare-paths'
import { asRecord, INVALID, type Read, readJsonObject } from '../system/json-record'
import { atomicWriteJson } from '../system/replace-file'

export const MARKER_FILE = '.vantorel-data-root.json'
const DATA_LOCATION_FILE = 'data-location.json'
const JOURNAL_FILE = 'data-migration-journal.json'
export const DEFAULT_DATA_DIRECTORY = 'backend-storage'

/** On Windows the operator may keep the data folder on another drive, so it is confirmed before anything uses it. */
export function managedDataLocationEnabled(
  platform: NodeJS.Platform = process.platform,
  env: NodeJS.ProcessEnv = process.env,
): boolean {
  return platform === 'win32' && !env.VANTOREL_DATA_ROOT?.trim()
}

/** Lie outside of every data folder, since that is what moves. */
export function dataLocationFiles({ manifestPath, userDataRoot }: StorageLayout) {
  const localRoot = dirname(manifestPath)
  return {
    localRoot,
    roamingRoot: userDataRoot,
    manifestPath,
    locationPath: join(localRoot, DATA_LOCATION_FILE),
    journalPath: join(localRoot, JOURNAL_FILE),
    defaultDataRoot: join(userDataRoot, DEFAULT_DATA_DIRECTORY),
  }
}

export type DataLocationFiles = ReturnType<typeof dataLocationFiles>

/** A data folder and the identity in its marker, which tells two copies of the same data apart. */
export interface LocationEntry {
  data_root: string
  root_id: string
}

export interface DataLocationRecord extends LocationEntry {
  /** The folder from before the last move, until it is deleted. */
  pending_cleanup: LocationEntry | null
}

const trimmed = (value: unknown) => (typeof value === 'string' ? value.trim() : '')

/** Whoever writes one of these records must not go on before it is on the disk. */
export const writeJsonDurably = atomicWriteJson

function parseLocationEntry(value: unknown): LocationEntry | null {
  const entry = asRecord(value)
  const [data_root, root_id] = [trimmed(entry.data_root), trimmed(entry.root_id)]
  return root_id && isAbsolute(data_root) ? { data_root, root_id } : null
}

export function readDataLocation(path: string): Read<DataLocationRecord> {
  const read = readJsonObject(path)
  if (read.status !== 'ok') return read
  const entry = parseLocationEntry(read.value)
  const pending = read.value.pending_cleanup ?? null
  const pending_cleanup = pending && parseLocationEntry(pending)
  if (!entry || (pending && !pending_cleanup)) return INVALID
  return { status: 'ok', value: { ...entry, pending_cleanup: pending_cleanup as LocationEntry | null } }
}

export function writeDataLocation(
  path: string,
  { dataRoot, rootId, pendingCleanup }: { dataRoot: string; rootId: string; pendingCleanup: LocationEntry | null },
) {
  // A damaged record may still tell somebody where other data lies.
  if (readDataLocation(path).status === 'invalid') copyFileSync(path, `${path}.damaged-${Date.now()}`)
  writeJsonDurably(path, {
    schema: 1,
    data_root: resolve(dataRoot),
    root_id: rootId,
    pending_cleanup: pendingCleanup && { ...pendingCleanup, data_root: resolve(pendingCleanup.data_root) },
    updated_at: new Date().toISOString(),
  })
}

export const newRootId = () => randomUUID()

export function readMarker(dataRoot: string): { status: Read<unknown>['status']; rootId: string | null } {
  const { status, value } = readJsonObject(join(dataRoot, MARKER_FILE))
  const rootId = trimmed(value?.root_id)
  return status === 'ok' && !rootId ? { status: 'invalid', rootId: null } : { status, rootId: rootId || null }
}

export function writeMarker(dataRoot: string, rootId: string) {
  const marker = { schema: 1, root_id: rootId, created_at: new Date().toISOString() }
  writeJsonDurably(join(dataRoot, MARKER_FILE), marker)
}

/** Really writes: on Windows the permission bits say little. */
export function directoryWritable(folder: string): boolean {
  const probe = join(folder, `.vantorel-write-test-${process.pid}-${randomUUID()}`)
  try {
    writeFileSync(probe, '', { flag: 'wx' })
    rmSync(probe)
    return true
  } catch {
    rmSync(probe, { force: true })
    return false
  }
}

/** What the storage manifest said of the data folder before a move. */
export interface ManifestSnapshot {
  zone_migrations: unknown[]
  data_location: unknown
}

/** Exists while a move is unfinished. */
export interface MoveJournal {
  schema: 1
  migration_id: string
  /** The last step that was begun. */
  phase: 'preparing' | 'copying' | 'switching' | 'switched'
  source_root: string
  source_root_id: string
  target_root: string
  /** Where the copy is built. */
  staging_root: string
  new_root_id: string
  manifest_backup: ManifestSnapshot | null
  migrator_pid: number | null
  /** The operator may have worked on the new folder, so it is never deleted any more; only its index is still to do. */
  in_use?: boolean
  created_at: string
}

const JOURNAL_TEXTS = ['migration_id', 'source_root', 'source_root_id', 'target_root', 'staging_root', 'new_root_id']

export function readJournal(path: string): Read<MoveJournal> {
  const read = readJsonObject(path)
  if (read.status !== 'ok') return read
  const complete = JOURNAL_TEXTS.every((name) => trimmed(read.value[name]))
  return complete ? { status: 'ok', value: read.value as unknown as MoveJournal } : INVALID
}

export function writeJournal(path: string, journal: MoveJournal) {
  writeJsonDurably(path, { ...journal, updated_at: new Date().toISOString() })
}

/** From here on the move cannot be undone. */
export function finalizeMigration({ journalPath }: Pick<DataLocationFiles, 'journalPath'>) {
  rmSync(journalPath, { force: true })
}

/** True when it wrote. A missing manifest is created elsewhere, never here. */
function updateManifest(path: string, change: (manifest: JsonRecord) => JsonRecord): boolean {
  const { status, value } = readJsonObject(path)
  if (status !== 'ok') return false
  const before = JSON.stringify(value)
  const next = change({ ...value })
  if (JSON.stringify(next) === before) return false
  writeJsonDurably(path, { ...next, updated_at: new Date().toISOString() })
  return true
}

const withLocation = (manifest: JsonRecord, dataRoot: string, rootId: string): JsonRecord => ({
  ...manifest,
  policy: { ...asRecord(manifest.policy), data_location: { data_root: resolve(dataRoot), root_id: rootId } },
})

/** Tells an installation that never had a location record from one that lost it. */
export function readManifestBackup(manifestPath: string): LocationEntry | null {
  return parseLocationEntry(asRecord(readJsonObject(manifestPath).value?.policy).data_location)
}

export function recordDataLocationBackup(
  manifestPath: string,
  { dataRoot, rootId }: { dataRoot: string; rootId: string },
) {
  return updateManifest(manifestPath, (manifest) => withLocation(manifest, dataRoot, rootId))
}

interface ZoneMove {
  sourceRoot: string
  destinationRoot: string
  platform?: NodeJS.Platform | undefined
}

/** Tells the backend where files are now that its records still name at their old place. No entry leads away from there. */
export function nextZoneMigrations(existing: unknown, { sourceRoot, destinationRoot, platform }: ZoneMove): unknown[] {
  const concernsDestination = (value: unknown) => {
    const { kind, zone, source_root, destination_root } = asRecord(value)
    return (
      kind === 'zone-migration' &&
      zone === 'data' &&
      [source_root, destination_root].some((root) => samePath(String(root), destinationRoot, platform))
    )
  }
  const kept = Array.isArray(existing) ? existing.filter((entry) => !concernsDestination(entry)) : []
  if (samePath(sourceRoot, destinationRoot, platform)) return kept
  const entry = {
    kind: 'zone-migration',
    zone: 'data',
    source_root: resolve(sourceRoot),
    destination_root: resolve(destinationRoot),
  }
  return [...kept, entry]
}

export function recordZoneMigration(manifestPath: string, { rootId, ...move }: ZoneMove & { rootId: string }) {
  return updateManifest(manifestPath, (manifest) => ({
    ...withLocation(manifest, move.destinationRoot, rootId),
    zone_migrations: nextZoneMigrations(manifest.zone_migrations, move),
  }))
}

export function manifestMigrationSnapshot(manifestPath: string): ManifestSnapshot | null {
  const { value } = readJsonObject(manifestPath)
  if (!value) return null
  return {
    zone_migrations: Array.isArray(value.zone_migrations) ? value.zone_migrations : [],
    data_location: asRecord(value.policy).data_location ?? null,
  }
}

export function restoreManifestSnapshot(manifestPath: string, snapshot: ManifestSnapshot | null): boolean {
  if (!snapshot) return false
  return updateManifest(manifestPath, (manifest) => {
    const { data_location: _, ...policy } = asRecord(manifest.policy)
    return {
      ...manifest,
      zone_migrations: snapshot.zone_migrations ?? [],
      policy: snapshot.data_location ? { ...policy, data_location: snapshot.data_location } : policy,
    }
  })
}

/** A maintenance transaction of an earlier run switched the manifest last; it is over. */
export function clearLegacyActiveTransaction(manifestPath: string): boolean {
  return updateManifest(manifestPath, (manifest) =>
    manifest.active_transaction_id ? { ...manifest, active_transaction_id: null } : manifest,
  )
}
