/*
 * Checks how the environment of a bundled Python is put together: the cleaned search path, the
 * removal of inherited settings, the detection of a foreign Python, the working folder and the
 * backend's variables. Windows and macOS rules run on any host, because the platform is passed in
 * as an argument. Tests that touch the disk share one temporary folder, made before each test and
 * removed after it. In the backend tests that folder is both the runtime root and the place of the
 * desktop configuration file, while the code payload lies below it.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import {
  buildHermeticRuntimeEnv,
  createManagedSidecarEnv,
  looksLikeExternalPythonPollution,
  resolveWritableProcessCwd,
  sanitizePathForRuntime,
} from './runtime-env'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'runtime-env-'))
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

test('a Windows search path keeps the runtime and loses foreign Python installations', () => {
  // Python311, miniconda3 and the outer site-packages folder are foreign. The second System32
  // spelling equals the first after trimming and resolving, and D:\rt\bin is already among the
  // runtime's own folders. C:\Python\Scripts stays because its folder name carries no version
  // digits.
  const inherited = [
    'C:\\Python311',
    'C:\\Windows\\System32',
    'C:\\Users\\u\\miniconda3\\Scripts',
    ' c:/windows/system32/ ',
    'C:\\Python\\Scripts',
    'C:\\tools\\site-packages\\bin',
    'D:\\rt\\Lib\\site-packages',
    'D:\\rt\\bin',
  ]
  // The runtime's four folders come first whether they exist or not, since nothing here looks at
  // the disk. The runtime's own site-packages survives because it lies inside the root.
  expect(sanitizePathForRuntime(inherited.join(';'), 'D:\\rt', 'win32').split(';')).toEqual([
    'D:\\rt\\Scripts',
    'D:\\rt\\bin',
    'D:\\rt\\Library\\bin',
    'D:\\rt',
    'C:\\Windows\\System32',
    'C:\\Python\\Scripts',
    'D:\\rt\\Lib\\site-packages',
  ])
})

test('inherited Python and library settings do not reach the runtime, whatever their spelling on Windows', () => {
  // The mixed case matters: PythonPath and Path have to become PYTHONPATH and PATH before the
  // removal and the cleaning can find them.
  const baseEnv = {
    PythonPath: 'C:\\site',
    Path: 'C:\\Python311',
    CONDA_PREFIX: 'x',
    DYLD_LIBRARY_PATH: '/lib',
    Other: '1',
  }
  expect(buildHermeticRuntimeEnv({ baseEnv, runtimeRoot: 'D:\\rt', platform: 'win32' })).toEqual({
    PATH: 'D:\\rt\\Scripts;D:\\rt\\bin;D:\\rt\\Library\\bin;D:\\rt',
    PYTHONNOUSERSITE: '1',
    DYLD_LIBRARY_PATH: '/lib',
    OTHER: '1',
  })
  // The macOS loader variables go on darwin alone, so the same input kept DYLD_LIBRARY_PATH in the
  // Windows result above.
  expect(buildHermeticRuntimeEnv({ baseEnv, platform: 'darwin' })).not.toHaveProperty('DYLD_LIBRARY_PATH')
})

// The first row shows that a path ends before the closing bracket. In the second, C:\RT counts as
// the runtime C:\rt despite its case, so the search moves on to Python311. The last two give null:
// one path lies inside the runtime, the other has nothing of Python in its name.
test.each([
  { text: 'in (D:\\Anaconda3\\Lib\\site-packages\\numpy) failed', culprit: 'D:\\Anaconda3\\Lib\\site-packages\\numpy' },
  { text: 'C:\\RT\\Lib\\site-packages\\numpy, then C:\\Python311\\x.dll', culprit: 'C:\\Python311\\x.dll' },
  { text: 'C:\\rt\\Lib\\site-packages\\numpy failed', culprit: null },
  { text: 'C:\\Windows\\x.dll failed', culprit: null },
])('the foreign Python in "$text" is $culprit', ({ text, culprit }) => {
  expect(looksLikeExternalPythonPollution(text, 'C:\\rt')).toBe(culprit)
})

test('the working folder is the first that can be created', () => {
  // A plain file used as a parent makes the folder creation fail, which pushes the search on to
  // the next candidate.
  writeFileSync(join(folder, 'file'), '')
  const usable = join(folder, 'new', 'folder')
  expect(resolveWritableProcessCwd([undefined, ' ', join(folder, 'file', 'below'), usable, folder])).toBe(usable)
})

describe('the environment of the backend', () => {
  // Shared by all tests of this group and not emptied between them. The broken configuration test
  // compares the whole list, so the builds before it must log nothing.
  const logged: string[] = []
  // The environment is passed explicitly, so variables of the computer that runs the tests do not
  // leak in. The changes are spread last and can replace any default.
  const build = (env: Record<string, string>, changes: Partial<Parameters<typeof createManagedSidecarEnv>[0]> = {}) =>
    createManagedSidecarEnv({
      packaged: false,
      backendPort: 18100,
      shellVersion: '2.0.10',
      shellContract: 2,
      packagedPayloadRoot: () => folder,
      distributionSources: () => ({ namespace: null, productPointerUrl: '', desktopUpdateManifestUrl: '' }),
      releaseTrustedKeysJson: () => '',
      crashReports: () => ({ backendDsn: '', environment: '', release: '', tracesSampleRate: 0 }),
      log: (message) => logged.push(message),
      env,
      platform: 'linux',
      ...changes,
    }).buildManagedSidecarEnv({
      payloadRoot: join(folder, 'payload'),
      runtime: {
        runtimeRoot: folder,
        runtimePython: join(folder, 'bin', 'python'),
        manifest: { backend_entry_module: 'backend.desktop_entry' },
        logPath: '',
      },
      storageRoot: '/data',
      robotClientWorkdir: '/data/work',
    })
  const configure = (config: object) => writeFileSync(join(folder, 'desktop-environment.json'), JSON.stringify(config))

  test('names its own code and data, and passes the rest of the shell environment on', () => {
    // The inherited PYTHONPATH is removed before the payload's own is set, and the old storage
    // root is overwritten. LANG has no counterpart and passes through.
    expect(build({ PYTHONPATH: '/user/site', LANG: 'de', WEBUI_BACKEND_STORAGE_ROOT: '/old' })).toMatchObject({
      PYTHONPATH: join(folder, 'payload'),
      WEBUI_BACKEND_STORAGE_ROOT: '/data',
      WEBUI_BACKEND_PORT: '18100',
      WEBUI_PRODUCT_VERSION: '2.0.10',
      WEBUI_BACKEND_LOG_LEVEL: 'debug',
      DESKTOP_ENVIRONMENT: 'dev',
      LANG: 'de',
    })
  })

  test('an empty cloud address in the shell environment wins over the file', () => {
    configure({ schema: 1, robotics_cloud_base_url: 'https://cloud', desktop_environment: 'stage' })
    const older = { WEBUI_BILLING_BFF_BASE_URL: 'https://older' }
    // The file's address beats the older variable name, which is asked only after the file.
    expect(build(older)).toMatchObject({
      WEBUI_ROBOTICS_CLOUD_BASE_URL: 'https://cloud',
      DESKTOP_ENVIRONMENT: 'stage',
    })
    // An empty string is neither null nor undefined, so the ?? operator stops at it and the file
    // is not asked.
    expect(build({ ...older, WEBUI_ROBOTICS_CLOUD_BASE_URL: '' }).WEBUI_ROBOTICS_CLOUD_BASE_URL).toBe('')
  })

  test('broken configuration is logged and stops nothing', () => {
    // Schema 2 discards the whole file, so "stage" is lost together with the address and the
    // packaged default "prod" applies.
    configure({ schema: 2, robotics_cloud_base_url: 'https://cloud', desktop_environment: 'stage' })
    const distributionSources = () => {
      throw new Error('no profile')
    }
    expect(build({}, { distributionSources, packaged: true })).toMatchObject({
      WEBUI_ROBOTICS_CLOUD_BASE_URL: '',
      DESKTOP_ENVIRONMENT: 'prod',
      WEBUI_CLOUD_ENVIRONMENT: 'production',
      WEBUI_DISTRIBUTION_NAMESPACE: '',
    })
    // The order is fixed too: the configuration file is read before the distribution sources are
    // resolved.
    expect(logged).toEqual([
      'desktop environment config ignored: invalid desktop environment config',
      'distribution profile resolve failed: no profile',
    ])
  })

  test('finds the arm-control package beside the code first, then in the runtime', () => {
    // The interpreter is folder/bin/python, so dropping bin gives the runtime root that holds
    // share. The inner package folder must exist as well, as it is what the lookup tests for.
    const inRuntime = join(folder, 'share', 'polvoarm-control-py')
    mkdirSync(join(inRuntime, 'polvoArm_control_py'), { recursive: true })
    expect(build({}).WEBUI_BACKEND_POLVOARM_CONTROL_PY_ROOT).toBe(inRuntime)
    const inPayload = join(folder, 'payload', 'polvoarm-control-py')
    mkdirSync(join(inPayload, 'polvoArm_control_py'), { recursive: true })
    expect(build({}).WEBUI_BACKEND_POLVOARM_CONTROL_PY_ROOT).toBe(inPayload)
  })
})
