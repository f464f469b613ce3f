import { mkdirSync, readFileSync, renameSync } from 'node:fs'
import { homedir } from 'node:os'
import { isAbsolute, posix, win32 } from 'node:path'
import type { JsonRecord } from '../../contract/webui'
import type { DesktopRuntime } from '../desktop-runtime/port'
import { asRecord, readJsonObject } from '../system/json-record'
import { atomicWriteJson } from '../system/replace-file'

/** Last part of both product folders, the roaming and the local one. */
export const PRODUCT_DIRECTORY = 'Vantorel Robotics'

/** Where every file of the application lives. Never edited: a change makes a new record. */
export interface StorageLayout {
  readonly userDataRoot: string
  readonly sessionRoot: string
  readonly manifestPath: string
  readonly configRoot: string
  readonly dataRoot: string
  readonly operationsRoot: string
  readonly runtimesRoot: string
  readonly componentsRoot: string
  readonly productStoreRoot: string
  /** Created and filled by the updater only. */
  readonly runtimeSlotsRoot: string
  readonly updatesRoot: string
  readonly cacheRoot: string
  readonly logsRoot: string
  readonly diagnosticsRoot: string
  readonly tempRoot: string
  readonly trashRoot: string
  readonly stateRoot: string
  readonly shellRoot: string
}

/** The system for which paths are built; this one unless a caller says otherwise. */
export interface HostSystem {
  platform: NodeJS.Platform
  env: NodeJS.ProcessEnv
  home: string
}

const thisSystem = (): HostSystem => ({ platform: process.platform, env: process.env, home: homedir() })
const pathsOf = (platform: NodeJS.Platform) => (platform === 'win32' ? win32 : posix)

export function defaultLocalDataRoot(appDataRoot: string, { platform, env, home }: HostSystem = thisSystem()): string {
  if (platform === 'win32') return win32.join(win32.dirname(appDataRoot), 'Local')
  if (platform === 'darwin') return posix.join(home, 'Library/Application Support')
  return env.XDG_DATA_HOME || posix.join(home, '.local/share')
}

/** The folders below which the product folders lie. A packaged scripted run keeps everything in one folder of its own. */
export function resolveStorageBases({
  appDataRoot,
  packaged,
  namespace,
  env = process.env,
}: {
  appDataRoot: string
  packaged: boolean
  namespace: string
  env?: NodeJS.ProcessEnv
}): { appDataRoot: string; localDataRoot: string | undefined } {
  const isolatedRoot = env.WEBUI_PACKAGED_SMOKE_APP_DATA_ROOT?.trim()
  if (!isolatedRoot) return { appDataRoot, localDataRoot: env.LOCALAPPDATA }
  if (!packaged || !/^packaged-(?:smoke|failure)-/.test(namespace)) {
    throw new Error('packaged smoke storage override requires an isolated packaged smoke namespace')
  }
  return { appDataRoot: isolatedRoot, localDataRoot: isolatedRoot }
}

function dataBoundRoots(dataRoot: string, platform: NodeJS.Platform) {
  const { join, resolve } = pathsOf(platform)
  const root = resolve(dataRoot)
  return {
    configRoot: root,
    dataRoot: root,
    operationsRoot: join(root, 'runtime'),
    updatesRoot: join(root, 'desktop-updates'),
  }
}

export function resolveStorageLayout(
  {
    appDataRoot,
    localDataRoot,
    userDataRoot,
  }: { appDataRoot: string; localDataRoot?: string | undefined; userDataRoot?: string },
  system: HostSystem = thisSystem(),
): StorageLayout {
  const { join, resolve } = pathsOf(system.platform)
  const roamingRoot = resolve(userDataRoot ?? join(appDataRoot, PRODUCT_DIRECTORY))
  const localRoot = resolve(localDataRoot || defaultLocalDataRoot(appDataRoot, system), PRODUCT_DIRECTORY)
  return Object.freeze({
    userDataRoot: roamingRoot,
    sessionRoot: join(localRoot, 'session'),
    manifestPath: join(localRoot, 'storage-manifest.json'),
    ...dataBoundRoots(system.env.VANTOREL_DATA_ROOT?.trim() || join(roamingRoot, 'backend-storage'), system.platform),
    runtimesRoot: localRoot,
    componentsRoot: join(localRoot, 'app-components'),
    productStoreRoot: join(localRoot, 'product-store'),
    runtimeSlotsRoot: join(localRoot, 'r'),
    cacheRoot: join(localRoot, 'cache'),
    logsRoot: join(localRoot, 'logs'),
    diagnosticsRoot: join(localRoot, 'diagnostics'),
    tempRoot: resolve(system.env.VANTOREL_TEMP_ROOT?.trim() || join(localRoot, 'temp')),
    trashRoot: join(localRoot, 'trash'),
    stateRoot: join(localRoot, 'state'),
    shellRoot: roamingRoot,
  })
}

export function withDataRoot(layout: StorageLayout, dataRoot: string): StorageLayout {
  return Object.freeze({ ...layout, ...dataBoundRoots(dataRoot, process.platform) })
}

/** Only before the first window opens. */
export function applyStorageLayout(runtime: Pick<DesktopRuntime, 'setFolders'>, layout: StorageLayout) {
  runtime.setFolders({ userData: layout.userDataRoot, session: layout.sessionRoot, logs: layout.logsRoot })
}

/** The variables through which the backend and its workers learn the roots. */
export function buildStorageEnvironment(layout: StorageLayout, platform: NodeJS.Platform = process.platform) {
  const { join } = pathsOf(platform)
  const huggingFace = join(layout.cacheRoot, 'huggingface')
  return {
    WEBUI_STORAGE_MANIFEST_PATH: layout.manifestPath,
    WEBUI_BACKEND_STORAGE_ROOT: layout.dataRoot,
    HF_HOME: huggingFace,
    HF_HUB_CACHE: join(huggingFace, 'hub'),
    HF_ASSETS_CACHE: join(huggingFace, 'assets'),
    TRANSFORMERS_CACHE: join(huggingFace, 'transformers'),
    TORCH_HOME: join(layout.cacheRoot, 'torch'),
    PIP_CACHE_DIR: join(layout.cacheRoot, 'pip'),
    XDG_CACHE_HOME: layout.cacheRoot,
    TEMP: layout.tempRoot,
    TMP: layout.tempRoot,
    TMPDIR: layout.tempRoot,
  }
}

/** A missing or damaged manifest is written anew, and the damaged one kept: it may name folders that were moved. */
function readStoredManifest(path: string): JsonRecord {
  const { status, value } = readJsonObject(path)
  if (status === 'invalid') renameSync(path, `${path}.damaged-${Date.now()}`)
  return value ?? {}
}

function buildManifest(layout: StorageLayout, stored: JsonRecord, now: string) {
  const generation = Number(stored.generation)
  const migrations = 'zone_migrations' in stored ? stored.zone_migrations : stored.legacy_sources
  return {
    schema: 2,
    generation: generation > 0 ? generation : 1,
    created_at: stored.created_at || stored.updated_at || now,
    updated_at: stored.updated_at || now,
    roots: {
      config: layout.configRoot,
      data: layout.dataRoot,
      operations: layout.operationsRoot,
      runtimes: layout.runtimesRoot,
      components: layout.componentsRoot,
      product_store: layout.productStoreRoot,
      updates: layout.updatesRoot,
      cache: layout.cacheRoot,
      logs: layout.logsRoot,
      diagnostics: layout.diagnosticsRoot,
      temp: layout.tempRoot,
      trash: layout.trashRoot,
      state: layout.stateRoot,
      shell: layout.shellRoot,
      session: layout.sessionRoot,
    },
    zone_migrations: Array.isArray(migrations)
      ? migrations.filter((entry) => asRecord(entry).kind === 'zone-migration')
      : [],
    policy: asRecord(stored.policy),
    active_transaction_id: stored.active_transaction_id || null,
  }
}

/** Creates the layout's folders and writes the manifest when its content has changed. */
export function ensureStorageManifest(
  layout: StorageLayout,
  { now = new Date().toISOString() }: { now?: string } = {},
): { created: boolean; migrated: boolean; path: string } {
  // The slots are left to the updater; the configuration and shell folders coincide with others.
  const { runtimeSlotsRoot, manifestPath: path, configRoot, shellRoot, ...folders } = layout
  for (const folder of Object.values(folders)) mkdirSync(folder, { recursive: true })

  const stored = readStoredManifest(path)
  const next = buildManifest(layout, stored, now)
  const unchanged = JSON.stringify(next) === JSON.stringify(stored)
  // No backend starts on a manifest behind the mark that an editor has put before it.
  if (unchanged && !readFileSync(path, 'utf8').startsWith('\uFEFF')) return { created: false, migrated: false, path }
  atomicWriteJson(path, { ...next, updated_at: now })
  const created = Object.keys(stored).length === 0
  return { created, migrated: !created, path }
}

/** The layout with the roots that a storage transaction has chosen; each must be there and absolute. */
function withManifestRoots(layout: StorageLayout, manifest: JsonRecord): StorageLayout {
  if (!manifest.roots) throw new Error('storage manifest roots are missing')
  const roots = asRecord(manifest.roots)
  const chosen = {
    configRoot: roots.config,
    dataRoot: roots.data,
    operationsRoot: roots.operations,
    runtimesRoot: roots.runtimes,
    componentsRoot: roots.components ?? layout.componentsRoot,
    productStoreRoot: roots.product_store ?? layout.productStoreRoot,
    updatesRoot: roots.updates,
    cacheRoot: roots.cache,
    logsRoot: roots.logs,
    diagnosticsRoot: roots.diagnostics,
    tempRoot: roots.temp,
    trashRoot: roots.trash,
    stateRoot: roots.state,
  }
  for (const [field, root] of Object.entries(chosen)) {
    if (typeof root !== 'string' || !isAbsolute(root)) throw new Error(`storage manifest root is invalid: ${field}`)
  }
  return Object.freeze({ ...layout, ...(chosen as Record<keyof typeof chosen, string>) })
}

/**
 * Holds the layout that is current and keeps the process environment in step with it,
 * so that programs started later see the same roots.
 */
export function openStorage({
  layout: initialLayout,
  dataLocationManaged,
  env = process.env,
}: {
  layout: StorageLayout
  dataLocationManaged: boolean
  env?: NodeJS.ProcessEnv
}) {
  let layout = initialLayout

  function activate(next: StorageLayout) {
    ensureStorageManifest(next)
    layout = next
    Object.assign(env, buildStorageEnvironment(next))
  }

  if (dataLocationManaged) {
    // The data folder may have been moved and is not confirmed yet, so nothing may be created in it.
    Object.assign(env, buildStorageEnvironment(layout))
    delete env.WEBUI_BACKEND_STORAGE_ROOT
  } else {
    activate(layout)
  }

  return {
    get layout() {
      return layout
    },
    /** The manifest file is the caller's. */
    applyActiveStorageManifest(manifest: JsonRecord) {
      layout = withManifestRoots(layout, manifest)
      Object.assign(env, buildStorageEnvironment(layout))
    },
    /** Runs before any backend start on that folder. */
    activateDataRoot: (dataRoot: string) => activate(withDataRoot(layout, dataRoot)),
  }
}
