/*
 * Runs the preparation of a runtime on real temporary folders, with a shell script in place of
 * Python. The script writes its arguments to a file, so the tests can tell which steps ran, in
 * which order, and whether a second start repeated them. It can also be told to hang in one step,
 * which lets a test abort the work at a known point. The setup needs a POSIX shell and tar.
 * Smaller tests cover version and architecture names, the zip command and the choice of files to
 * sign.
 */
import { execFileSync } from 'node:child_process'
import {
  chmodSync,
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { resolveStorageLayout, type StorageLayout } from '../installation/storage-layout'
import { normalizeRuntimeArchitecture, parseRuntimeVersionFromArchiveName } from './bundled-runtime'
import { collectRuntimeCodePaths } from './mac-runtime-signing'
import { createRuntimePreparation, zipExtractionCommand } from './runtime-preparation'

/**
 * Everything a test writes lies below this folder, including the interpreter's record and the
 * hangs-at file, so removing it resets all state.
 */
let folder: string
let payload: string
let layout: StorageLayout
let phases: (string | undefined)[]

/** An interpreter that notes what it runs, and hangs in a step that the test names. */
const python = () => `#!/bin/sh
echo "$*" >> '${folder}/runs'
case "$*" in *"$(cat '${folder}/hangs-at' 2>/dev/null || echo nowhere)"*) exec sleep 60 ;; esac
if [ "$2" = venv ]; then mkdir -p "$3/bin" && cp "$0" "$3/bin/python"; fi
`

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'runtime-'))
  payload = join(folder, 'payload')
  layout = resolveStorageLayout({ appDataRoot: join(folder, 'roaming'), localDataRoot: join(folder, 'local') })
  // Filled by the status callback in prepare, in the order of the reports.
  phases = []
  for (const path of [payload, layout.shellRoot, layout.logsRoot]) mkdirSync(path, { recursive: true })
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

function write(path: string, content: string, mode = 0o644) {
  mkdirSync(join(path, '..'), { recursive: true })
  writeFileSync(path, content)
  // Sets the exact mode, which would otherwise depend on the umask, and also applies to a file
  // that already existed. The fake interpreter needs its executable bit.
  chmodSync(path, mode)
}

/**
 * One line per call of the interpreter, oldest first. The file is missing until the first call,
 * hence the empty list.
 */
const runs = () =>
  existsSync(join(folder, 'runs')) ? readFileSync(join(folder, 'runs'), 'utf8').trim().split('\n') : []
const log = () => readFileSync(join(layout.logsRoot, 'runtime-bootstrap.log'), 'utf8')

/**
 * Each call creates a new preparation, like a new start of the app, so whatever the second call
 * knows must come from the disk. The host's PATH is passed on to find tar and the shell tools, but
 * no other host variable.
 */
function prepare({ env = {}, signal }: { env?: Record<string, string>; signal?: AbortSignal } = {}) {
  const status = { updateBackendStartupStatus: ({ phase }: { phase?: string }) => void phases.push(phase) }
  const preparation = createRuntimePreparation({
    layout: () => layout,
    status,
    env: { PATH: process.env.PATH, ...env },
  })
  return preparation.ensureRuntime(payload, layout.logsRoot, signal)
}

/**
 * conda-unpack can stay empty because the interpreter merely records its path. The last file shows
 * whether an unpacking went through to the end.
 */
function writeRuntime(root: string) {
  write(join(root, 'bin/python'), python(), 0o755)
  write(join(root, 'bin/conda-unpack'), '')
  write(join(root, 'runtime-manifest.json'), JSON.stringify({ version: '2.0', platform: 'linux-x64' }))
  write(join(root, 'lib/last-file'), '')
}

function writeManifest(manifest: object) {
  write(join(payload, 'manifest.json'), JSON.stringify(manifest))
}

/** Each payload that the shell can prepare, with a late step in which the preparation can be cut short. */
const PAYLOADS = {
  archive() {
    const source = join(folder, 'source')
    writeRuntime(source)
    const archive = join(payload, 'runtime-linux-x64-1.2.0-rc1.tar.gz')
    execFileSync('tar', ['-czf', archive, '-C', source, '.'])
    // The version in this name becomes part of the prepared folder's name, as the expected root
    // shows.
    const archive_name = 'runtime-linux-x64-1.2.0-rc1.tar.gz'
    writeManifest({ bundled_runtime: { type: 'archive', archive_name, format: 'tar.gz', requires_conda_unpack: true } })
    return { root: join(layout.runtimesRoot, '.runtime-1.2.0-rc1'), lateStep: 'conda-unpack', env: {} }
  },
  folder() {
    writeRuntime(join(payload, 'runtime'))
    // A payload folder has no archive name to take a version from, so the prepared folder is plain
    // ".runtime" and the runtime's own manifest tells versions apart.
    writeManifest({ bundled_runtime: { type: 'directory', requires_conda_unpack: true } })
    return { root: join(layout.runtimesRoot, '.runtime'), lateStep: 'conda-unpack', env: {} }
  },
  'list of packages'() {
    // When asked to create a virtual environment, the script copies itself into it, so the calls
    // of the new interpreter are recorded too.
    write(join(folder, 'host-python'), python(), 0o755)
    // No bundled runtime is named, and any strategy other than "bundled-runtime-only" allows
    // building from packages.
    writeManifest({ bootstrap_strategy: 'any', backend_dependencies: ['arms==1'], runtime_dependencies: ['numpy'] })
    const env = { WEBUI_DESKTOP_BOOTSTRAP_PYTHON: join(folder, 'host-python') }
    return { root: join(layout.runtimesRoot, '.runtime'), lateStep: 'pip install arms==1 numpy', env }
  },
}

describe.each(Object.entries(PAYLOADS))('a runtime from the %s', (_name, createPayload) => {
  test('is prepared once', async () => {
    // Called inside the test, not while the table is built, because the temporary folder exists
    // only after beforeEach.
    const { root, lateStep, env } = createPayload()
    const runtime = { runtimeRoot: root, runtimePython: join(root, 'bin/python') }
    expect(await prepare({ env })).toMatchObject(runtime)
    expect(runs().at(-1)).toContain(lateStep)
    const done = runs().length
    expect(await prepare({ env })).toMatchObject({
      ...runtime,
      manifest: { backend_entry_module: 'backend.desktop_entry' },
    })
    // An unchanged count proves that the second start ran no interpreter at all, neither to unpack
    // nor to install.
    expect(runs()).toHaveLength(done)
    expect(log()).toContain(`runtime already present: ${runtime.runtimePython}`)
  })

  test('is prepared anew after a preparation that was cut short', async () => {
    const { root, lateStep, env } = createPayload()
    const stop = new AbortController()
    // The interpreter compares its arguments with this text and then turns into a sleep of 60
    // seconds.
    write(join(folder, 'hangs-at'), lateStep)
    const cutShort = prepare({ env, signal: stop.signal })
    // Waits for the record of the late step, since an earlier abort would cut off a different one.
    await vi.waitFor(() => expect(runs().at(-1)).toContain(lateStep), { timeout: 5000 })
    // Left in the half-finished folder as a trace. Its absence at the end shows that the folder
    // was replaced and not merely completed.
    write(join(root, 'remains'), '')
    stop.abort()
    await expect(cutShort).rejects.toThrow('aborted')

    // Otherwise the second preparation would hang in the same step.
    rmSync(join(folder, 'hangs-at'))
    const before = runs().length
    await prepare({ env })
    expect(runs().slice(before).at(-1)).toContain(lateStep)
    expect(existsSync(join(root, 'remains'))).toBe(false)
  })
})

test('an archive that was unpacked only in part is unpacked again', async () => {
  const { root } = PAYLOADS.archive()
  const archive = join(payload, 'runtime-linux-x64-1.2.0-rc1.tar.gz')
  const whole = readFileSync(archive)
  // The interpreter comes first, then something too large for what is left of the file.
  const source = join(folder, 'source')
  // Random digits compress badly, so 100,000 bytes end in the middle of this file, after the
  // interpreter has been unpacked.
  write(join(source, 'large'), Array.from({ length: 50_000 }, () => Math.random()).join())
  execFileSync('tar', ['-czf', archive, '-C', source, 'bin/python', 'large'])
  writeFileSync(archive, readFileSync(archive).subarray(0, 100_000))
  await expect(prepare()).rejects.toThrow('exited with code')
  // This is the dangerous state: the interpreter is there, yet the rest of the runtime is not.
  expect(existsSync(join(root, 'bin/python'))).toBe(true)

  writeFileSync(archive, whole)
  await prepare()
  expect(existsSync(join(root, 'lib/last-file'))).toBe(true)
  // Reusing a folder reports no phases, so this pair shows that the extraction really ran again.
  expect(phases.slice(-2)).toEqual(['extract-runtime', 'conda-unpack'])
})

test('a runtime folder of another version is replaced', async () => {
  const { root } = PAYLOADS.folder()
  await prepare()
  // Both versions share the folder ".runtime", so the changed identity alone has to trigger the
  // replacement.
  write(join(payload, 'runtime/runtime-manifest.json'), JSON.stringify({ version: '2.1', platform: 'linux-x64' }))
  await prepare()
  expect(JSON.parse(readFileSync(join(root, 'runtime-manifest.json'), 'utf8')).version).toBe('2.1')
})

test('a copied runtime folder holds files in place of links, and a link to an outer folder ends the copy', async () => {
  const { root } = PAYLOADS.folder()
  write(join(folder, 'elsewhere'), 'shared')
  symlinkSync(join(folder, 'elsewhere'), join(payload, 'runtime/lib/link'))
  await prepare()
  expect(lstatSync(join(root, 'lib/link')).isFile()).toBe(true)

  // The link points from lib to the runtime folder itself, so following it would never end.
  symlinkSync('..', join(payload, 'runtime/lib/circle'))
  // Without this the finished copy would be reused and the new link never reached.
  rmSync(root, { recursive: true })
  await expect(prepare()).rejects.toThrow('Runtime directory contains a symlink cycle')
})

test('a Python that the developer names is used as it is', async () => {
  const named = join(folder, 'mine/bin/python')
  const env = { WEBUI_DESKTOP_RUNTIME_PYTHON: named }
  await expect(prepare({ env })).rejects.toThrow(`Development runtime Python does not exist: ${named}`)
  // An empty file is enough, because a named Python is checked for existence and not run. Its root
  // is two levels up: mine/bin/python gives mine.
  write(named, '')
  expect(await prepare({ env })).toMatchObject({ runtimeRoot: join(folder, 'mine'), runtimePython: named })
})

test.each([
  ['runtime-linux-x64-1.4.0-rc1.tar.gz', '1.4.0-rc1'],
  ['runtime-win-x64-2.0.zip', ''],
  ['runtime-2.0.tar.gz', ''],
])('the archive %s has the version "%s"', (name, version) => {
  expect(parseRuntimeVersionFromArchiveName(name)).toBe(version)
})

// The first row shows that an architecture in the platform name beats the separate value. The
// second ignores case, and an unsupported one gives an empty string.
test.each([
  ['linux-aarch64', 'ia32', 'arm64'],
  ['linux', 'AMD64', 'x64'],
  ['linux', 'ia32', ''],
])('platform %s with architecture %s is "%s"', (platform, architecture, expected) => {
  expect(normalizeRuntimeArchitecture(platform, architecture)).toBe(expected)
})

test('no path becomes part of the script that unpacks a zip archive', () => {
  const { args, env } = zipExtractionCommand('C:\\a $(evil).zip', 'C:\\Vantorel Robotics; b')
  // Both paths hold characters that PowerShell would treat as code, so they must appear in the
  // environment and not in the arguments.
  expect(args.join(' ')).not.toMatch(/evil|Vantorel/)
  expect(Object.values(env)).toEqual(['C:\\a $(evil).zip', 'C:\\Vantorel Robotics; b'])
})

test('macOS signs libraries and programs, not what only links to them', () => {
  const root = join(folder, 'signed')
  // The files are written out of order to show that the result is sorted. Left out are an
  // executable outside bin, a file in bin without the executable bit, and the link to python3.
  write(join(root, 'lib/z.so'), '')
  write(join(root, 'lib/a.dylib'), '')
  write(join(root, 'lib/tool'), '', 0o755)
  write(join(root, 'bin/python3'), '', 0o755)
  write(join(root, 'bin/readme'), '')
  symlinkSync('python3', join(root, 'bin/python'))
  expect(collectRuntimeCodePaths(root)).toEqual(
    ['bin/python3', 'lib/a.dylib', 'lib/z.so'].map((path) => join(root, path)),
  )
})
