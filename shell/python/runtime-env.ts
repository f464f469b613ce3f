/*
 * Builds the environment in which the bundled Python and the backend run, and recognises a foreign
 * Python that gets in the way. Inherited variables are copied, stripped of Python settings and
 * then overlaid with the backend's own values, so the caller's environment object is not changed.
 * The same pattern and the same inside-the-root test decide both which search path entries go and
 * which path in an error text is to blame. A broken configuration file or distribution profile is
 * logged and replaced by defaults.
 */
import { accessSync, constants, existsSync, mkdirSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, dirname, join, posix, win32 } from 'node:path'
import type { DistributionUpdateSources } from '../installation/distribution-profile'
import { readJson } from '../system/json-record'
import type { PreparedRuntime } from './prepared-runtime'

/**
 * Matches a whole folder name: python311, python3.11, miniconda3 and conda count, while plain
 * python or python311-tools do not, because digits are required after python and a separator or
 * the end must follow.
 */
const FOREIGN_PYTHON_PATH_PATTERN =
  /(?:^|[\\/])(?:python\d+(?:\.\d+)?|(?:miniconda|miniforge|anaconda)\d*|conda)(?=[\\/]|$)/i

const PYTHON_VARIABLES = [
  'PYTHONPATH',
  'PYTHONHOME',
  'PYTHONUSERBASE',
  'PYTHONSTARTUP',
  'PYTHONEXECUTABLE',
  'CONDA_PREFIX',
  'CONDA_DEFAULT_ENV',
  'CONDA_PYTHON_EXE',
]

const MAC_LIBRARY_VARIABLES = [
  'DYLD_LIBRARY_PATH',
  'DYLD_FALLBACK_LIBRARY_PATH',
  'DYLD_INSERT_LIBRARIES',
  'DYLD_FRAMEWORK_PATH',
]

/**
 * For comparison only. Callers keep the original spelling for what they return.
 */
const normalized = (path: string) => path.replaceAll('\\', '/').toLowerCase()

/**
 * The slash after the root keeps D:\rt2 from counting as part of D:\rt. Trailing slashes of the
 * root are dropped first, or the prefix would end in two.
 */
function lies(path: string, { inside }: { inside: string }) {
  const root = normalized(inside).replace(/\/+$/, '')
  return normalized(path) === root || normalized(path).startsWith(`${root}/`)
}

/** The search path with the runtime's own folders first and foreign Python installations left out. */
export function sanitizePathForRuntime(
  pathValue: string,
  runtimeRoot: string,
  platform: NodeJS.Platform = process.platform,
): string {
  // Path rules follow the platform asked for, not the host, so a Windows path can be handled
  // anywhere.
  const { delimiter, join, resolve } = platform === 'win32' ? win32 : posix
  const entries = [
    join(runtimeRoot, 'Scripts'),
    join(runtimeRoot, 'bin'),
    join(runtimeRoot, 'Library', 'bin'),
    runtimeRoot,
  ]
  const taken = new Set(entries.map((entry) => normalized(resolve(entry))))
  for (const entry of pathValue.split(delimiter).map((part) => part.trim())) {
    if (!entry) continue
    // Resolving removes trailing separators and dot segments, so "c:/windows/system32/" and
    // "C:\Windows\System32" give one key. The entry itself is added in its trimmed original
    // spelling.
    const path = normalized(resolve(entry))
    const foreign = FOREIGN_PYTHON_PATH_PATTERN.test(path) || path.includes('/site-packages')
    // Being inside the runtime outweighs a foreign name, so a runtime that itself lies below a
    // folder such as miniconda3 keeps its entries.
    if (taken.has(path) || (foreign && !lies(path, { inside: resolve(runtimeRoot) }))) continue
    taken.add(path)
    entries.push(entry)
  }
  return entries.join(delimiter)
}

/** An environment in which only the given Python runtime can be found. */
export function buildHermeticRuntimeEnv({
  baseEnv = process.env,
  runtimeRoot,
  extraEnv = {},
  platform = process.platform,
}: {
  baseEnv?: NodeJS.ProcessEnv
  runtimeRoot?: string
  /**
   * Wins over baseEnv. These names are not converted to capitals, so on Windows they must be
   * passed in capitals to replace an inherited variable.
   */
  extraEnv?: NodeJS.ProcessEnv
  platform?: NodeJS.Platform
}): NodeJS.ProcessEnv {
  // Windows ignores the case of names, a copied environment does not: one spelling, or "Path" would survive beside PATH.
  const env: NodeJS.ProcessEnv =
    platform === 'win32'
      ? Object.fromEntries(Object.entries(baseEnv).map(([name, value]) => [name.toUpperCase(), value]))
      : { ...baseEnv }
  // Must come before extraEnv is merged: the backend passes its own PYTHONPATH there, and a later
  // removal would delete it.
  for (const name of PYTHON_VARIABLES) delete env[name]
  // The user site setting is merged last so that extraEnv cannot change it. With it Python leaves
  // the per-user site-packages folder out of its module search.
  Object.assign(env, extraEnv, { PYTHONNOUSERSITE: '1' })
  // Runs after the merge, so a PATH from extraEnv is cleaned as well. On other platforms, or
  // without a runtime root, PATH stays as it is.
  if (platform === 'win32' && runtimeRoot) env.PATH = sanitizePathForRuntime(env.PATH ?? '', runtimeRoot, platform)
  // Also after the merge, so extraEnv cannot bring the loader variables back.
  if (platform === 'darwin') for (const name of MAC_LIBRARY_VARIABLES) delete env[name]
  return env
}

/** The first path in an error text that belongs to a Python outside the runtime. */
export function looksLikeExternalPythonPollution(errorMessage: string, runtimeRoot: string): string | null {
  // Looks for paths with a drive letter, each ending at the first blank or closing bracket. A text
  // without one gives an empty list and so null.
  const paths = errorMessage.match(/[A-Za-z]:[\\/][^\s)]*/g) ?? []
  const isForeign = (path: string) =>
    (normalized(path).includes('site-packages') || FOREIGN_PYTHON_PATH_PATTERN.test(path)) &&
    !lies(path, { inside: runtimeRoot })
  return paths.find(isForeign) ?? null
}

/**
 * The root is named as the folder to delete, so it has to be the prepared copy, which the next
 * start can fill again.
 */
export function externalPythonPollutionMessage(culpritPath: string, runtimeRoot: string): string {
  return `A Python installation outside the bundled runtime is interfering with startup (detected: ${culpritPath}). Remove or unset PYTHONPATH / PYTHONHOME / PYTHONUSERBASE from user or system environment variables, then delete the app runtime cache folder (${runtimeRoot}) and relaunch Vantorel Robotics.`
}

/** The first candidate that can be written to: the backend's libraries create folders where they run. */
export function resolveWritableProcessCwd(candidates: readonly (string | null | undefined)[]): string {
  for (const candidate of candidates) {
    const folder = candidate?.trim()
    // Null, undefined and blank candidates are skipped, as an empty path names no folder.
    if (!folder) continue
    try {
      // Creation comes before the access check, which would fail on a missing folder. An existing
      // folder is no error here, but a file in its place is.
      mkdirSync(folder, { recursive: true })
      accessSync(folder, constants.W_OK)
      return folder
    } catch {
      // The next one may do.
    }
  }
  // Outside the try block: if even the temporary folder cannot be used, the error reaches the
  // caller.
  const fallback = join(tmpdir(), 'vantorel-robotics-cwd')
  mkdirSync(fallback, { recursive: true })
  return fallback
}

/**
 * Every field is optional, and an empty one counts as missing when the environment is built.
 */
interface DesktopEnvironment {
  robotics_cloud_base_url?: string
  user_center_base_url?: string
  cloud_environment?: string
  desktop_environment?: string
}

function readDesktopEnvironment(payloadRoot: string | null, log: (message: string) => void): DesktopEnvironment {
  const file = payloadRoot && join(payloadRoot, 'desktop-environment.json')
  if (!file || !existsSync(file)) return {}
  try {
    const config = readJson(file) as DesktopEnvironment & { schema?: unknown }
    // The optional access covers a file that holds just null. The other fields are not checked,
    // and one failed check drops the whole file, not single values.
    if (config?.schema !== 1 || typeof config.robotics_cloud_base_url !== 'string') {
      throw new Error('invalid desktop environment config')
    }
    return config
  } catch (error) {
    log(`desktop environment config ignored: ${(error as Error).message}`)
    return {}
  }
}

function armControlPackageRoot(payloadRoot: string, { manifest, runtimePython }: PreparedRuntime) {
  const pythonFolder = dirname(runtimePython)
  // An interpreter in bin or Scripts has its root one level up: /rt/bin/python gives /rt.
  // Otherwise its own folder is the root, as with D:\rt\python.exe.
  const runtimeRoot = /^(?:scripts|bin)$/i.test(basename(pythonFolder)) ? dirname(pythonFolder) : pythonFolder
  // The payload's copy comes first and so wins over the one in the runtime. The inner package
  // folder has to exist, so an empty outer folder does not count. Without a match the result is
  // undefined and the variable is not set.
  return [
    join(payloadRoot, manifest.polvoarm_control_py?.relative_path || 'polvoarm-control-py'),
    join(runtimeRoot, 'share', 'polvoarm-control-py'),
  ].find((folder) => existsSync(join(folder, 'polvoArm_control_py')))
}

/**
 * The functions are called again for each build and may answer differently each time, while the
 * plain values are fixed at creation.
 */
interface Dependencies {
  packaged: boolean
  backendPort: number
  shellVersion: string
  shellContract: number
  /** The installed payload folder, which also holds the desktop environment file. */
  packagedPayloadRoot: () => string | null
  /** May fail on a broken distribution profile. */
  distributionSources: () => DistributionUpdateSources
  releaseTrustedKeysJson: () => string
  crashReports: () => { backendDsn: string; environment: string; release: string; tracesSampleRate: number }
  log: (message: string) => void
  env?: NodeJS.ProcessEnv
  platform?: NodeJS.Platform
}

/** Builds the backend's environment, anew for every spawn. */
export function createManagedSidecarEnv({
  packaged,
  backendPort,
  shellVersion,
  shellContract,
  packagedPayloadRoot,
  distributionSources,
  releaseTrustedKeysJson,
  crashReports,
  log,
  env = process.env,
  platform = process.platform,
}: Dependencies) {
  // The empty object makes each source field undefined, and the builder turns that into an empty
  // string.
  function resolveSources(): Partial<DistributionUpdateSources> {
    try {
      return distributionSources()
    } catch (error) {
      log(`distribution profile resolve failed: ${(error as Error).message}`)
      return {}
    }
  }

  function buildManagedSidecarEnv({
    payloadRoot,
    runtime,
    storageRoot,
    robotClientWorkdir,
    productVersion = shellVersion,
  }: {
    payloadRoot: string
    runtime: PreparedRuntime
    storageRoot: string
    robotClientWorkdir: string
    productVersion?: string
  }): NodeJS.ProcessEnv {
    // Read from the installed payload, which may be a different folder from the payloadRoot whose
    // code is about to run.
    const desktop = readDesktopEnvironment(packagedPayloadRoot(), log)
    const sources = resolveSources()
    const crash = crashReports()
    const armControlRoot = armControlPackageRoot(payloadRoot, runtime)
    // Values in extraEnv replace inherited ones of the same name. Most choices use ||, so an empty
    // variable falls through to the next source. The cloud environment, if nothing names it, is
    // "production" when packaged, "test" in development with a namespace, and empty otherwise. The
    // arm-control and crash report entries are left out when there is nothing to say, in which
    // case an inherited value of that name stays.
    return buildHermeticRuntimeEnv({
      baseEnv: env,
      runtimeRoot: runtime.runtimeRoot,
      platform,
      extraEnv: {
        WEBUI_APP_MODE: 'desktop',
        PYTHONPATH: payloadRoot,
        WEBUI_BACKEND_REPO_ROOT: payloadRoot,
        WEBUI_BACKEND_STORAGE_ROOT: storageRoot,
        WEBUI_BACKEND_HOST: '127.0.0.1',
        WEBUI_BACKEND_PORT: String(backendPort),
        WEBUI_BACKEND_LOG_LEVEL: env.WEBUI_BACKEND_LOG_LEVEL || 'debug',
        WEBUI_BACKEND_ROBOT_CLIENT_WORKDIR: robotClientWorkdir,
        WEBUI_BACKEND_RUNTIME_PYTHON: runtime.runtimePython,
        // Set but empty is a choice: no cloud. The two older names are only asked when nothing newer says anything.
        WEBUI_ROBOTICS_CLOUD_BASE_URL:
          env.WEBUI_ROBOTICS_CLOUD_BASE_URL ??
          (desktop.robotics_cloud_base_url ||
            env.WEBUI_BILLING_BFF_BASE_URL ||
            env.WEBUI_CLOUD_TRAINING_BFF_BASE_URL ||
            ''),
        DESKTOP_ENVIRONMENT: env.DESKTOP_ENVIRONMENT || desktop.desktop_environment || (packaged ? 'prod' : 'dev'),
        WEBUI_CLOUD_TRAINING_BFF_PATH_PREFIX: env.WEBUI_CLOUD_TRAINING_BFF_PATH_PREFIX || '/v1/cloud',
        WEBUI_PRODUCT_VERSION: productVersion,
        WEBUI_SHELL_VERSION: shellVersion,
        WEBUI_SHELL_CONTRACT: String(shellContract),
        WEBUI_PRODUCT_CHANNEL_URL: sources.productPointerUrl ?? '',
        WEBUI_DESKTOP_UPDATE_MANIFEST_URL: sources.desktopUpdateManifestUrl ?? '',
        WEBUI_DISTRIBUTION_NAMESPACE: sources.namespace ?? '',
        WEBUI_CLOUD_ENVIRONMENT:
          env.WEBUI_CLOUD_ENVIRONMENT ||
          desktop.cloud_environment ||
          (packaged ? 'production' : sources.namespace ? 'test' : ''),
        VANTOREL_USER_CENTER_BASE_URL: env.VANTOREL_USER_CENTER_BASE_URL || desktop.user_center_base_url || '',
        WEBUI_RELEASE_TRUSTED_KEYS_JSON: releaseTrustedKeysJson(),
        ...(armControlRoot && { WEBUI_BACKEND_POLVOARM_CONTROL_PY_ROOT: armControlRoot }),
        ...(crash.backendDsn && {
          SENTRY_BACKEND_DSN: crash.backendDsn,
          SENTRY_ENVIRONMENT: crash.environment,
          SENTRY_RELEASE: crash.release,
          SENTRY_TRACES_SAMPLE_RATE: String(crash.tracesSampleRate),
        }),
      },
    })
  }

  return { buildManagedSidecarEnv }
}
