import { spawnSync } from 'node:child_process'
import { accessSync, constants, existsSync, readFileSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import type { JsonRecord } from '../contract/webui'
import { pruneProductRuntimePreparationMarkers } from './product-runtime-preparation'
import { resolveProductRelease } from './product-store'

interface ServiceOptions {
  updaterBinary: string
  /** Handed to the updater, never read here. */
  trustFile: string
  /** Such as "linux-x64". */
  platform: string
  storeRoot: string
  shellContract: number
}

/** A run of the updater that did not do what it was asked. */
export class UpdaterError extends Error {
  constructor(
    message: string,
    readonly updaterCode: string,
    readonly spawnErrno: string,
    readonly exitStatus: number | null,
  ) {
    super(message)
  }
}

function parseRecord(text: string): JsonRecord {
  try {
    return JSON.parse(text)
  } catch {
    return {} // The caller judges by the status field, which is missing then.
  }
}

/** Each operation runs the updater program once; only that program changes the product store. */
export function createProductUpdateService(options: ServiceOptions) {
  const { updaterBinary, trustFile, platform, storeRoot, shellContract } = options
  if (
    !updaterBinary ||
    !trustFile ||
    !platform ||
    !storeRoot ||
    !(Number.isInteger(shellContract) && shellContract > 0)
  ) {
    throw new Error(
      'Product Update service requires updater, trust file, platform, Product Store root, and a positive shell contract',
    )
  }

  function run(action: string, ...args: string[]): JsonRecord {
    const installRoot = dirname(storeRoot)
    const common = ['--trust-file', trustFile, '--platform', platform, '--install-root', installRoot]
    const { error, status, stdout, stderr } = spawnSync(
      updaterBinary,
      [...common, '--shell-contract', String(shellContract), action, ...args],
      { encoding: 'utf8', stdio: ['ignore', 'pipe', 'pipe'], windowsHide: true },
    )
    const record = parseRecord(stdout ?? '')
    if (!error && status === 0 && record.status === 'ok') return record
    const message =
      record.user_message || record.message || stderr?.trim() || error?.message || `Product updater ${action} failed`
    const errno = (error as NodeJS.ErrnoException | undefined)?.code ?? ''
    throw new UpdaterError(String(message), typeof record.code === 'string' ? record.code : '', errno, status)
  }

  return {
    status: () => run('product-status'),
    commit: (digest: string) => run('product-commit', '--release-digest', digest),
    reconcile: () => run('product-reconcile'),
    rollback: () => run('product-rollback'),
  }
}

export interface UpdaterFacts {
  components: { updater: boolean; trust: boolean; store: boolean; channel: boolean }
  updaterExecutable: boolean
  spawnErrno: string
  exitStatus: number | null
  updaterCode: string
  statusOk: boolean
}

export type Verdict = 'ok' | 'binary_missing' | 'binary_blocked' | 'state_error'

/** Speaks of the updater program alone. */
export function classifyProductDiagnosis(facts: UpdaterFacts): Verdict {
  if (!facts.components.updater || facts.spawnErrno === 'ENOENT') return 'binary_missing'
  if (!facts.updaterExecutable || facts.spawnErrno === 'EACCES') return 'binary_blocked'
  if (facts.statusOk) return 'ok'
  if (facts.updaterCode) return 'state_error'
  // Stopped before it could answer: most likely by a virus scanner.
  return facts.exitStatus ? 'binary_blocked' : 'ok'
}

interface Dependencies {
  packaged: boolean
  resourcesPath: string | null
  applicationFolder: string
  platform: NodeJS.Platform
  arch: string
  env: NodeJS.ProcessEnv
  /** The folder of the packaged backend, which also holds the trust file. */
  sidecarRoot: () => string | null
  storeRoot: () => string
  shellContract: number
  productPointerUrl: () => string
  logPath: () => string
}

function isExecutable(path: string) {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}

/** Updates of the product release. This version commits, rolls back and diagnoses; it offers no new releases. */
export function createProductUpdate(dependencies: Dependencies) {
  const { packaged, resourcesPath, platform, env } = dependencies
  const system = platform === 'win32' ? 'windows' : platform === 'darwin' ? 'macos' : platform
  const platformKey = `${system}-${dependencies.arch}`

  function updaterBinary(): string {
    const override = env.WEBUI_PRODUCT_UPDATER?.trim()
    if (override) return resolve(override)
    const name = platform === 'win32' ? 'vantorel-updater.exe' : 'vantorel-updater'
    if (packaged) return join(resourcesPath ?? '', 'product-updater', name)
    const built = ['release', 'debug'].map((kind) =>
      join(dependencies.applicationFolder, 'updater', 'target', kind, name),
    )
    return built.find(existsSync) ?? built[0]!
  }

  function trustFile(): string {
    const override = packaged ? '' : env.WEBUI_PRODUCT_TRUST_FILE?.trim()
    if (override) return resolve(override)
    const root = dependencies.sidecarRoot()
    return root ? join(root, 'release-trust.json') : ''
  }

  const service = () =>
    createProductUpdateService({
      updaterBinary: updaterBinary(),
      trustFile: trustFile(),
      platform: platformKey,
      storeRoot: dependencies.storeRoot(),
      shellContract: dependencies.shellContract,
    })

  function components(): UpdaterFacts['components'] {
    return {
      updater: existsSync(updaterBinary()),
      trust: existsSync(trustFile()),
      store: Boolean(dependencies.storeRoot()),
      channel: Boolean(dependencies.productPointerUrl()),
    }
  }

  function status(): JsonRecord {
    const missing = Object.entries(components()).flatMap(([name, present]) => (present ? [] : [name]))
    if (missing.length === 0) {
      const error = 'Product updates are not supported by this version.'
      return { available: false, checked: true, update_available: false, error }
    }
    return {
      status: 'unavailable',
      available: false,
      checked: false,
      staged: false,
      staged_release_digest: null,
      unavailable_reason: 'development_configuration_missing',
      missing,
    }
  }

  async function refuse(): Promise<never> {
    throw new Error('Product Update is unavailable in this development build')
  }

  function probe(): Omit<UpdaterFacts, 'components' | 'updaterExecutable'> {
    try {
      service().status()
      return { statusOk: true, spawnErrno: '', exitStatus: null, updaterCode: '' }
    } catch (error) {
      const { spawnErrno = '', exitStatus = null, updaterCode = '' } = error as Partial<UpdaterError>
      return { statusOk: false, spawnErrno, exitStatus, updaterCode }
    }
  }

  return {
    service,

    /** Packaged builds run the release that the updater has installed; a development run has none. */
    async reconcileStoreBeforeStartup(): Promise<void> {
      if (!packaged) return
      const override = env.WEBUI_PRODUCT_BASELINE_ROOT?.trim()
      const baseline = override ? resolve(override) : join(resourcesPath ?? '', 'product-baseline', platformKey)
      if (!existsSync(baseline)) throw new Error(`Product Release baseline is missing: ${baseline}`)
      service().reconcile()
      const storeRoot = dependencies.storeRoot()
      const keepRuntimeDigests = [resolveProductRelease({ storeRoot })!.runtimeSha256]
      try {
        const previous = resolveProductRelease({ storeRoot, which: 'previous' })
        if (previous) keepRuntimeDigests.push(previous.runtimeSha256)
      } catch {
        // A damaged previous release cannot be returned to, so nothing is kept for it.
      }
      pruneProductRuntimePreparationMarkers({ stateRoot: join(dirname(storeRoot), 'state'), keepRuntimeDigests })
    },

    /** The release keys that the backend trusts, as JSON text. A packaged build takes only its own. */
    releaseTrustedKeysJson(): string {
      const override = packaged ? '' : env.WEBUI_RELEASE_TRUSTED_KEYS_JSON?.trim()
      if (override) return override
      const root = dependencies.sidecarRoot()
      try {
        const trust = root && JSON.parse(readFileSync(join(root, 'release-trust.json'), 'utf8').replace(/^\uFEFF/, ''))
        const keys = trust && typeof trust.keys === 'object' && trust.keys !== null ? trust.keys : trust
        return typeof keys === 'object' && keys !== null && !Array.isArray(keys) ? JSON.stringify(keys) : ''
      } catch {
        return '' // Without that file the backend trusts no release.
      }
    },

    /** Ends a download under way; this version runs none. */
    stop() {},

    getProductUpdateStatus: status,
    checkProductUpdate: status,
    downloadProductUpdate: refuse,
    restartToApplyProductUpdate: refuse,
    rollbackProductUpdate: refuse,

    diagnoseProductRecovery(): JsonRecord {
      const binary = updaterBinary()
      const facts = { components: components(), updaterExecutable: isExecutable(binary), ...probe() }
      return {
        checkedAt: new Date().toISOString(),
        packaged,
        updaterPath: binary,
        logPath: dependencies.logPath(),
        verdict: classifyProductDiagnosis(facts),
        detail: facts,
      }
    },
  }
}
