import { createHash, randomUUID } from 'node:crypto'
import {
  type Dirent,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  statfsSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import { BackendError } from '../world/backend-error'
import { replaceFile } from '../world/replace-file'
import type { StoragePolicy } from '../world/world'

type FileRecord = Record<string, unknown>

/** What each level may throw away: all of it can be made again. */
const CLEANED_ZONES = {
  quick: ['cache', 'temp'],
  recommended: ['cache', 'temp', 'logs', 'diagnostics', 'updates'],
}
/** A program may still have younger files open in these. */
const SHARED_ZONES = ['temp', 'logs']
const HOUR_MS = 3600 * 1000
/** In these a transaction goes on only as long as its worker lives. */
const WORKING_PHASES = ['scanning', 'copying', 'rolling_back']

const readJson = (path: string): FileRecord => JSON.parse(readFileSync(path, 'utf8'))

function writeJson(path: string, record: unknown) {
  mkdirSync(dirname(path), { recursive: true })
  replaceFile(path, JSON.stringify(record, null, 2))
}

function entriesOf(folder: string): Dirent[] {
  return existsSync(folder) ? readdirSync(folder, { withFileTypes: true }) : []
}

/** The folders that the shell has laid out for everything on this computer. */
export function openStorageFolders() {
  const path = process.env.WEBUI_STORAGE_MANIFEST_PATH
  if (!path || !existsSync(path)) {
    throw new BackendError('system.storage.unavailable', 'The desktop shell has not laid out any storage.', {
      status: 503,
    })
  }
  const manifest = readJson(path) as { generation: number; roots: Record<string, string> }
  return { ...manifest, state: (...names: string[]) => join(manifest.roots.state!, ...names) }
}

/** A used workbench has something to clean up, so that a cleanup can be tried at once. */
export function leaveOldReports() {
  const { roots, state } = openStorageFolders()
  if (existsSync(state('storage-plans'))) return
  mkdirSync(state('storage-plans'), { recursive: true })
  for (const [month, megabytes] of Object.entries({ january: 3, february: 5, march: 2 })) {
    const path = join(roots.diagnostics!, `simulated-report-${month}.bin`)
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, Buffer.alloc(megabytes * 1024 ** 2))
  }
}

type StorageFolders = ReturnType<typeof openStorageFolders>

/** Size and number of all files below a path. Folders that count elsewhere are left out. */
function measure(path: string, elsewhere: ReadonlySet<string>, errors: string[]): { bytes: number; files: number } {
  const total = { bytes: 0, files: 0 }
  let entries: Dirent[]
  try {
    entries = readdirSync(path, { withFileTypes: true })
  } catch {
    errors.push(path)
    return total
  }
  for (const entry of entries) {
    const inner = join(path, entry.name)
    if (elsewhere.has(inner)) continue
    if (entry.isDirectory()) {
      const below = measure(inner, elsewhere, errors)
      total.bytes += below.bytes
      total.files += below.files
    } else if (entry.isFile()) {
      // Other programs work in these folders as well, so a file may be gone by now.
      total.bytes += statSync(inner, { throwIfNoEntry: false })?.size ?? 0
      total.files++
    }
  }
  return total
}

/** The disk that a folder lies on, by the place where it begins. */
function volumeOf(folder: string): string {
  const parent = dirname(folder)
  return parent === folder || statSync(parent).dev !== statSync(folder).dev ? folder : volumeOf(parent)
}

export function storageOverview({ roots, state }: StorageFolders, policy: StoragePolicy) {
  const errors: string[] = []
  const taken = new Set(Object.values(roots))
  const volumes: Record<string, FileRecord> = {}
  const zones: Record<string, FileRecord> = {}
  const warnings: Record<string, string> = {}
  for (const [zone, root] of Object.entries(roots)) {
    if (!existsSync(root)) continue
    // Configuration and data share one folder, which counts once.
    const sharesFolder = zone !== 'data' && root === roots.data
    const { bytes, files } = sharesFolder ? { bytes: 0, files: 0 } : measure(root, taken, errors)
    zones[zone] = { root, logical_bytes: bytes, file_count: files }
    const limit = policy.zone_warning_bytes[zone as keyof StoragePolicy['zone_warning_bytes']]
    if (limit !== undefined && bytes > limit) warnings[zone] = 'above_threshold'
    const { bsize, blocks, bavail } = statfsSync(root)
    volumes[volumeOf(root)] = { capacity_bytes: blocks * bsize, free_bytes: bavail * bsize }
  }
  const leases = entriesOf(state('storage-leases'))
    .filter(({ name }) => name.endsWith('.json'))
    .map(({ name }) => readJson(state('storage-leases', name)))
  return { zones, volumes, warnings, leases, partial: errors.length > 0, errors }
}

/** Writes down what a cleanup would take away. Nothing happens before the operator has confirmed just this plan. */
export function planCleanup({ roots, generation, state }: StorageFolders, level: keyof typeof CLEANED_ZONES) {
  const candidates = CLEANED_ZONES[level].flatMap((zone) => {
    const root = roots[zone]!
    return entriesOf(root).flatMap(({ name }) => {
      const path = join(root, name)
      const status = statSync(path, { throwIfNoEntry: false })
      if (!status || (SHARED_ZONES.includes(zone) && Date.now() - status.mtimeMs < HOUR_MS)) return []
      const size = status.isDirectory() ? measure(path, new Set(), []).bytes : status.size
      return [{ zone, path, relative_path: name, size }]
    })
  })
  const content = {
    plan_id: `plan_${randomUUID()}`,
    kind: 'cleanup',
    level,
    expected_generation: generation,
    required_bytes: candidates.reduce((sum, { size }) => sum + size, 0),
    candidates,
  }
  const plan = { ...content, digest: createHash('sha256').update(JSON.stringify(content)).digest('hex') }
  writeJson(state('storage-plans', `${plan.plan_id}.json`), plan)
  return plan
}

/** Finds what a request names among what is there, so that no name from outside becomes part of a path. */
function findRecord({ state }: StorageFolders, folder: string, wanted: string) {
  const found = entriesOf(state(folder)).find(({ name }) => name === wanted)
  if (found) return found.name
  throw new BackendError('system.storage.not_found', 'There is no such storage record.', { status: 404 })
}

export function findPlan(folders: StorageFolders, planId: string) {
  return readJson(folders.state('storage-plans', findRecord(folders, 'storage-plans', `${planId}.json`)))
}

export function commandTransaction(folders: StorageFolders, transactionId: string, action: string) {
  const transaction_id = findRecord(folders, 'storage-transactions', transactionId)
  const command = { transaction_id, action }
  writeJson(folders.state('storage-commands', `${transaction_id}.json`), command)
  return command
}

/** The latest one; null when there has been none. */
export function currentTransaction({ state }: StorageFolders): FileRecord | null {
  const files = entriesOf(state('storage-transactions'))
    .map(({ name }) => state('storage-transactions', name, 'transaction.json'))
    .filter((path) => existsSync(path))
  const latest = files.sort((one, other) => statSync(other).mtimeMs - statSync(one).mtimeMs)[0]
  return latest ? withoutLostWorker(latest) : null
}

function withoutLostWorker(path: string): FileRecord {
  const before = readJson(path)
  if (!WORKING_PHASES.includes(String(before.phase)) || isAlive(Number(before.worker_pid))) return before
  // It may have finished between the two looks.
  const transaction = readJson(path)
  if (!WORKING_PHASES.includes(String(transaction.phase))) return transaction
  const failed = { ...transaction, phase: 'failed', error: 'The cleanup was interrupted.' }
  writeJson(path, failed)
  return failed
}

function isAlive(pid: number): boolean {
  try {
    process.kill(pid, 0)
    return true
  } catch {
    return false
  }
}

/** Puts a document where the operator finds it, and notes where that is. */
export function saveExport({ roots, state }: StorageFolders, kind: string, fileName: string, content: Buffer) {
  const exportId = `export_${randomUUID()}`
  const path = join(roots.diagnostics!, 'exports', exportId, fileName)
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, content)
  const sha256 = createHash('sha256').update(content).digest('hex')
  const item = { export_id: exportId, kind, size: content.length, sha256, status: 'completed' }
  writeJson(state('storage-exports', `${exportId}.json`), { ...item, path })
  return item
}
