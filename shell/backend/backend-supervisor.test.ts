/*
 * Runs the supervisor against real child processes, with a small Node web server in the place of
 * the Python backend. openStage builds a temporary folder, a free port and a supervisor whose
 * other dependencies only note their calls. A file in that folder tells the next process how to
 * behave, and another collects the process ids in the order of their starts. A test therefore sets
 * the behaviour first, then starts, and finally compares the result, the status record, the living
 * processes and the notes. The createStage fixture ends the stages of a test when it is over.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { chmodSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { generate } from 'selfsigned'
import { test as base, beforeAll, describe, expect, vi } from 'vitest'
import type { ProductRelease } from '../installation/product-store'
import { resolveStorageLayout } from '../installation/storage-layout'
import { STANDARD_MANIFEST } from '../python/prepared-runtime'
import { freePort } from '../system/free-port.fixture'
import { spawnForOutput } from '../system/spawn-for-output'
import { waitForServer } from './backend-health'
import { createBackendStatus } from './backend-startup-status'
import { type BackendSettings, createBackendSupervisor, readBackendSettings } from './backend-supervisor'
import { createPortOwnership, isProcessAlive } from './port-ownership'

// Starting real processes takes its time on a busy machine.
vi.setConfig({ testTimeout: 30_000 })

/** How the next backend behaves. */
interface Behaviour {
  /**
   * Until then the process lives but its port refuses connections. Without a value it listens at
   * once.
   */
  listenAfterMs?: number
  /** Accepts connections and answers nothing. */
  silent?: boolean
  /**
   * An empty handler replaces the default reaction to SIGTERM, so only SIGKILL ends the process.
   */
  ignoresSigterm?: boolean
  /**
   * Ends with exit code 3 after one line on the error output. Zero counts as a value, because the
   * script compares with undefined.
   */
  exitAfterMs?: number
  /**
   * Writes blocks of 5000 lines with 200 characters, a million characters each, and starts the
   * next block when the last one is written.
   */
  floods?: boolean
  /** Written after so many milliseconds. */
  lines?: [number, string][]
}

/**
 * Saved under the name of the Python program and run through its first line, so the script ignores
 * its arguments, which still show on the command line. It reads the behaviour once, at its start.
 * Its process id is noted before anything else, so even a process that never listens is counted.
 * Backslashes are doubled because this is a template string.
 */
const BACKEND = `#!/usr/bin/env node
const { appendFileSync, readFileSync } = require('node:fs')
const { join } = require('node:path')
const folder = process.env.TEST_FOLDER
const behaviour = JSON.parse(readFileSync(join(folder, 'behaviour.json'), 'utf8'))
appendFileSync(join(folder, 'pids'), process.pid + '\\n')
if (behaviour.ignoresSigterm) process.on('SIGTERM', () => {})
for (const [afterMs, line] of behaviour.lines ?? []) setTimeout(() => console.log(line), afterMs)
if (behaviour.exitAfterMs !== undefined) {
  setTimeout(() => {
    console.error('ImportError: no arm driver')
    process.exitCode = 3
    process.exit()
  }, behaviour.exitAfterMs)
}
if (behaviour.floods) {
  const line = 'x'.repeat(199) + '\\n'
  const flood = () => process.stdout.write(line.repeat(5000), flood)
  flood()
}
setTimeout(() => {
  require('node:https')
    .createServer({ key: process.env.TEST_KEY, cert: process.env.TEST_CERT }, (request, response) => {
      if (behaviour.silent) return
      response.end(JSON.stringify({ version: process.env.TEST_VERSION }))
    })
    .listen(Number(process.env.WEBUI_BACKEND_PORT), '127.0.0.1')
}, behaviour.listenAfterMs ?? 0)
`

/**
 * A progress line as the backend prints it. Step 1 of 4 arrives in the status record as 25
 * percent.
 */
const PROGRESS = (current: number) =>
  `WEBUI_BACKEND_STARTUP_PROGRESS ${JSON.stringify({ phase: 'runtime-imports', current, total: 4, module: 'torch', component: 'ai-runtime' })}`

/**
 * The backend process serves HTTPS and needs a key pair. One pair is made for all stages and
 * handed over in the environment.
 */
let certificate: { private: string; cert: string }
beforeAll(async () => {
  certificate = await generate([{ name: 'commonName', value: 'localhost' }])
})

interface StageOptions extends Partial<BackendSettings> {
  /**
   * Gives the supervisor an active release, so that commits, rollbacks and pages come into play.
   * Otherwise there is no release.
   */
  packaged?: boolean
  /**
   * False leaves the supervisor without a backend of its own to start.
   */
  payload?: boolean
  /**
   * What the supervisor itself reads. The child process gets `childEnv` instead.
   */
  env?: Record<string, string | undefined>
}

/** A shell without a window around real backend processes. */
async function openStage({ packaged = false, payload = true, env = {}, ...changes }: StageOptions = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'supervisor-'))
  const port = await freePort()
  // Later entries win: the defaults of an empty environment, then short limits for tests, then
  // what the test asks for.
  const settings: BackendSettings = {
    ...readBackendSettings({}),
    port,
    startTimeoutMs: 20_000,
    runtimeImportTimeoutMs: 20_000,
    shutdownGraceMs: 500,
    ...changes,
  }
  const layout = resolveStorageLayout({ appDataRoot: folder, localDataRoot: folder })
  // These folders exist before the first start because tests put a sidecar record, or a folder in
  // the place of the log, into them.
  for (const path of [layout.stateRoot, layout.logsRoot]) mkdirSync(path, { recursive: true })
  const payloadRoot = join(folder, 'payload')
  const runtimePython = join(payloadRoot, 'bin', 'python')
  mkdirSync(join(payloadRoot, 'backend'), { recursive: true })
  mkdirSync(join(payloadRoot, 'bin'))
  writeFileSync(runtimePython, BACKEND)
  // The script can be run only with this permission; one test takes it away to make the spawn
  // fail.
  chmodSync(runtimePython, 0o755)
  // occupyPort starts its processes with this environment too. They share the port and the list of
  // process ids with the backend of the supervisor.
  const childEnv = {
    ...process.env,
    TEST_FOLDER: folder,
    TEST_KEY: certificate.private,
    TEST_CERT: certificate.cert,
    TEST_VERSION: '1.0.0',
    WEBUI_BACKEND_PORT: String(port),
    WEBUI_BACKEND_STORAGE_ROOT: layout.dataRoot,
  }

  // These four lists collect what the supervisor logs, reports as errors, loads as a page and asks
  // of the updater.
  const logged: string[] = []
  const reported: string[] = []
  const pages: unknown[] = []
  const updates: string[] = []
  const status = createBackendStatus({ windows: () => [] })
  status.replaceBackendStartupStatus({ ready: false, starting: true, phase: 'bootstrap', managed: true })
  // The digest repeats the one-letter name 64 times, so its first letter is enough to tell in
  // `updates` which release was committed. Releases share one payload and differ in digest and
  // page only.
  const release = (name: string): ProductRelease => ({
    digest: name.repeat(64),
    release: { product_version: '1.0.0' },
    frontendRoot: '',
    frontendEntry: `page of ${name}`,
    backendRoot: payloadRoot,
    backendPackageRoot: '',
    runtimeRoot: payloadRoot,
    runtimeSha256: '',
  })
  // The callbacks below read this object at the moment they are called. A test can therefore
  // change `quitting`, `activeRelease`, `prepare` or `commit` while a start is under way.
  const stage = {
    folder,
    port,
    layout,
    status,
    logged,
    reported,
    pages,
    updates,
    childEnv,
    runtimePython,
    quitting: false,
    /** Started by hand, beside the shell. */
    others: [] as ChildProcess[],
    activeRelease: 'b',
    /** Runs in place of the preparation. */
    prepare: async (_signal: AbortSignal) => {},
    /** Runs while the updater commits. */
    commit: async () => {},
    // Reaches only processes that start afterwards, since a running one has already read the file.
    behave: (behaviour: Behaviour) => writeFileSync(join(folder, 'behaviour.json'), JSON.stringify(behaviour)),
    // Lists ended processes as well, and those from occupyPort. The order is that of the starts,
    // and without a file the list is empty.
    started: () => {
      const path = join(folder, 'pids')
      return existsSync(path) ? readFileSync(path, 'utf8').trim().split('\n').map(Number) : []
    },
    alive: () => stage.started().filter(isProcessAlive),
    async end() {
      // The order matters: quitting is set before the stop, the processes started by hand follow,
      // then whatever survived. The folder goes last because the list of process ids lies in it.
      stage.quitting = true
      await supervisor.terminateSidecarGracefully()
      for (const other of stage.others) other.kill('SIGKILL')
      for (const pid of stage.alive()) process.kill(pid, 'SIGKILL')
      rmSync(folder, { recursive: true, force: true })
    },
  }
  // Both ways of preparing a runtime pass through here. The hook gets the signal, so a test can
  // check that a stop interrupts the preparation.
  const prepareRuntime = async (signal: AbortSignal) => {
    await stage.prepare(signal)
    return { manifest: STANDARD_MANIFEST, runtimeRoot: payloadRoot, runtimePython, logPath: 'preparation' }
  }
  const supervisor = createBackendSupervisor({
    packaged,
    settings,
    shellVersion: '1.0.0',
    layout: () => layout,
    status,
    isQuitting: () => stage.quitting,
    resolvePackagedSidecarPath: () => (payload ? payloadRoot : null),
    activeProductRelease: () => (packaged ? release(stage.activeRelease) : null),
    productUpdateService: () => ({
      async commit(digest) {
        updates.push(`commit ${digest[0]}`)
        await stage.commit()
      },
      // Switches the active release, so the next question for it is answered with the previous
      // one.
      async rollback() {
        updates.push('rollback')
        stage.activeRelease = 'a'
      },
    }),
    ensureRuntime: (_root, _logs, signal) => prepareRuntime(signal),
    ensureProductReleaseRuntime: (_release, _logs, signal) => prepareRuntime(signal),
    buildManagedSidecarEnv: () => childEnv,
    ports: createPortOwnership({ shutdownGraceMs: 500 }),
    closeRemoteControl: async () => {},
    // Normal pages land here as text and recovery pages below as an object, in one list that keeps
    // their order.
    loadFrontendEntry: async (entry) => void pages.push(entry),
    recordStartupNotice: () => {},
    loadProductRecovery: async (errors) => void pages.push(errors),
    captureSidecarSentryEvent: (reason) => reported.push(reason),
    log: (message) => logged.push(message),
    env,
  })
  // The script parses this file at its start, so it has to exist before any backend runs.
  stage.behave({})
  // Adds to the same object and makes no copy. With a copy, a test that sets `quitting` would not
  // reach the callbacks.
  return Object.assign(stage, { supervisor })
}

base.each([
  { text: 'soon', startTimeoutMs: 45_000, runtimeImportTimeoutMs: 180_000 },
  { text: '300000', startTimeoutMs: 300_000, runtimeImportTimeoutMs: 300_000 },
])('a start time-out of "$text" gives $startTimeoutMs ms', ({ text, ...expected }) => {
  // A text that is no number falls back to the defaults, 45 and 180 seconds, while 300000 is taken
  // for both limits. The recovery delay of 7 ms is below the least allowed value and becomes 250.
  const settings = readBackendSettings({
    WEBUI_DESKTOP_BACKEND_START_TIMEOUT_MS: text,
    WEBUI_DESKTOP_RUNTIME_IMPORT_TIMEOUT_MS: text,
    WEBUI_EXTERNAL_BACKEND_RECOVERY_DELAY_MS: '7',
  })
  expect(settings).toMatchObject({ ...expected, externalRecoveryDelayMs: 250 })
})

type Stage = Awaited<ReturnType<typeof openStage>>

const test = base.extend<{ createStage: typeof openStage }>({
  // biome-ignore lint/correctness/noEmptyPattern: the runner reads the fixtures in use from this pattern.
  createStage: async ({}, use) => {
    // A test may open several stages. The part after `use` runs once the test is over, also when
    // it failed, so its processes do not outlive it.
    const stages: Stage[] = []
    await use(async (options) => {
      const stage = await openStage(options)
      stages.push(stage)
      return stage
    })
    for (const stage of stages) await stage.end()
  },
})

/**
 * Polls the record, so the phase has to last until the next look. A phase that is replaced at once
 * could be missed.
 */
const phase = ({ status }: Stage, expected: string) =>
  vi.waitFor(() => expect(status.record.phase).toBe(expected), { timeout: 10_000 })

// These tests run side by side, which works because each stage has a folder, a port and processes
// of its own.
describe.concurrent('one backend', () => {
  test('is started with its command line, named in the record, and gone after the stop', async ({ createStage }) => {
    const stage = await createStage()
    const { supervisor, layout, logged } = stage
    expect(await supervisor.ensureBackend()).toEqual({
      ready: true,
      error: null,
      detail: null,
      logPath: join(layout.logsRoot, 'webui-backend.log'),
      managed: true,
    })
    const [pid] = stage.started()
    const recordPath = join(layout.stateRoot, 'backend-sidecar.json')
    expect(JSON.parse(readFileSync(recordPath, 'utf8'))).toMatchObject({ pid, port: stage.port, host: '127.0.0.1' })
    expect(readFileSync(join(layout.logsRoot, 'webui-backend.log'), 'utf8')).toContain(
      `spawn: ${stage.runtimePython} -m backend.desktop_entry serve`,
    )
    expect(supervisor.lastManagedSidecarContext?.runtime.runtimePython).toBe(stage.runtimePython)

    await supervisor.terminateSidecarGracefully()
    expect(isProcessAlive(pid!)).toBe(false)
    expect(existsSync(recordPath)).toBe(false)
    // An end that was asked for is not reported as a failure.
    expect(stage.reported).toEqual([])
    // A second stop finds nothing to do, and an unchanged number of log lines shows that it did
    // nothing.
    const lines = logged.length
    await supervisor.terminateSidecarGracefully()
    expect(logged).toHaveLength(lines)
  })

  test('that ignores the request to end is killed', async ({ createStage }) => {
    const stage = await createStage()
    stage.behave({ ignoresSigterm: true })
    await stage.supervisor.ensureBackend()
    await stage.supervisor.terminateSidecarGracefully()
    expect(stage.alive()).toEqual([])
    expect(stage.logged.join('\n')).toContain('did not exit; sending SIGKILL')
  })

  test('that exits early shows so at once, and the start fails long before its deadline', async ({ createStage }) => {
    // Both limits are ten minutes, far beyond the 30 seconds a test may take. The test can pass
    // only if the exit itself ends the wait.
    const stage = await createStage({ startTimeoutMs: 600_000, runtimeImportTimeoutMs: 600_000 })
    // The excerpt of the output begins within the token, where nothing tells any more what it is.
    const lines: [number, string][] = [[0, `token=${'S'.repeat(1000)}\n${'-'.repeat(600)}`]]
    stage.behave({ listenAfterMs: 60_000, exitAfterMs: 0, lines })
    const start = stage.supervisor.ensureBackend()
    // The record is looked at before the start is awaited, because the page should offer a restart
    // as soon as the process has ended.
    await phase(stage, 'backend-exited')
    expect(stage.status.record.detail?.debug_message).not.toContain('SSS')
    expect(stage.status.backendReadyStatus()).toMatchObject({
      starting: false,
      actions: { restartBackend: true },
      detail: { context: { exit_code: 3 }, debug_message: expect.stringContaining('ImportError: no arm driver') },
    })
    expect(await start).toMatchObject({ ready: false, managed: true, detail: { code: 1039 } })
    // One report is for the exit and one for the start that failed because of it. The single
    // process shows that nothing was started again unasked.
    expect(stage.reported).toEqual(['process-exit', 'health-check-failed'])
    expect(stage.started()).toHaveLength(1)
  })

  test('that answers late is waited for while its imports go on', async ({ createStage }) => {
    // The backend listens after 3500 ms, past the start limit of 2500. Its progress line about
    // imports puts the limit of 20 seconds in force, so the start still succeeds.
    const stage = await createStage({ startTimeoutMs: 2500, runtimeImportTimeoutMs: 20_000 })
    stage.behave({ listenAfterMs: 3500, lines: [[0, PROGRESS(1)]] })
    const start = stage.supervisor.ensureBackend()
    await phase(stage, 'runtime-imports')
    expect(stage.status.record).toMatchObject({ starting: true, progress: 25, module: 'torch' })
    expect(await start).toMatchObject({ ready: true })
  })

  test('that never answers fails its start and does not stay, even when it ignores the request to end', async ({
    createStage,
  }) => {
    const stage = await createStage({ startTimeoutMs: 4000, runtimeImportTimeoutMs: 4000 })
    stage.behave({ silent: true, ignoresSigterm: true })
    expect(await stage.supervisor.ensureBackend()).toMatchObject({ ready: false, detail: { code: 1040 } })
    // The failed start returns while the process is still alive, since it ignores SIGTERM. The
    // kill follows in the background, and the next line waits for it.
    expect(stage.alive()).toHaveLength(1)
    await vi.waitFor(() => expect(stage.alive()).toEqual([]), { timeout: 15_000 })
    expect(stage.reported).toEqual(['health-check-failed'])
  })

  test('that floods its output is not held back by a log that cannot be written', async ({ createStage }) => {
    const stage = await createStage()
    // A folder in the place of the log file makes it impossible to write there. The output must
    // still be read, or the pipe would fill up and could stall the backend.
    mkdirSync(join(stage.layout.logsRoot, 'webui-backend.log'))
    stage.behave({ floods: true })
    expect(await stage.supervisor.ensureBackend()).toMatchObject({ ready: true })
    await stage.supervisor.terminateSidecarGracefully()
    expect(stage.alive()).toEqual([])
  })

  test('that reports progress after it was ready does not bring the start-up mask back', async ({ createStage }) => {
    const stage = await createStage()
    stage.behave({ lines: [[1000, PROGRESS(4)]] })
    const result = await stage.supervisor.ensureBackend()
    // Records the result as the caller of a start would, so the late progress line meets a
    // finished state.
    stage.status.replaceBackendStartupStatus({ ...result, starting: false })
    const logPath = join(stage.layout.logsRoot, 'webui-backend.log')
    // An unchanged record proves something only after the line has arrived, and the log shows that
    // it has.
    await vi.waitFor(() => expect(readFileSync(logPath, 'utf8')).toContain('STARTUP_PROGRESS'), { timeout: 15_000 })
    expect(stage.status.record).toMatchObject({ ready: true, starting: false })
  })

  test('that cannot be started is reported, and leaves nothing to stop', async ({ createStage }) => {
    const stage = await createStage({ startTimeoutMs: 300, runtimeImportTimeoutMs: 300 })
    // Without the permission to execute, the spawn fails and there is never a process. The stop at
    // the end must cope with that.
    chmodSync(stage.runtimePython, 0o644)
    expect(await stage.supervisor.ensureBackend()).toMatchObject({ ready: false, detail: { code: 1039 } })
    expect(stage.reported).toEqual(['spawn-error', 'health-check-failed'])
    await stage.supervisor.terminateSidecarGracefully()
  })
})

/** Leaves a process on the port, as an earlier shell would. */
async function occupyPort(
  stage: Stage,
  { version = '1.0.0', args = ['-m', 'backend.desktop_entry', 'serve'], by = '' } = {},
) {
  // The version is what the process answers with, and by it the supervisor tells its own kind of
  // backend from another.
  const env = { ...stage.childEnv, TEST_VERSION: version }
  // Turns the arguments of `spawn` into source text: the JSON list without its outer brackets,
  // such as "/x/python",["serve"],{"stdio":"ignore"}.
  const command = JSON.stringify([stage.runtimePython, args, { stdio: 'ignore' }]).slice(1, -1)
  const start = `require('node:child_process').spawn(${command}); setInterval(() => {}, 1000)`
  // With `by`, a second Node process becomes the parent and carries that path on its command line,
  // as an open workbench would. Its interval keeps it alive. Otherwise the test process is the
  // parent.
  const program = by ? spawn(process.execPath, ['-e', start, by], { env }) : spawn(stage.runtimePython, args, { env })
  stage.others.push(program)
  // The port counts as taken only when the server answers, so the supervisor cannot get there
  // first.
  await waitForServer(`https://127.0.0.1:${stage.port}`, 15_000)
  // The parent does not write to the list, so the last entry is the backend itself.
  return stage.started().at(-1)!
}

describe.concurrent('a port that is taken', () => {
  test('by the backend of the record is freed', async ({ createStage }) => {
    const stage = await createStage()
    const pid = await occupyPort(stage)
    const recordPath = join(stage.layout.stateRoot, 'backend-sidecar.json')
    // The record names the process and its port. No living workbench stands behind it here, so the
    // supervisor ends it and starts its own.
    writeFileSync(recordPath, JSON.stringify({ pid, port: stage.port }))
    expect(await stage.supervisor.ensureBackend()).toMatchObject({ ready: true, managed: true })
    expect(stage.alive()).toHaveLength(1)
    expect(isProcessAlive(pid)).toBe(false)
  })

  test('by the backend of another open workbench is left to it', async ({ createStage }) => {
    const stage = await createStage()
    // The record is like that of the test before; only the parent process differs, and it decides
    // that the backend stays.
    const pid = await occupyPort(stage, { by: '/opt/dist/shell/main.js' })
    writeFileSync(join(stage.layout.stateRoot, 'backend-sidecar.json'), JSON.stringify({ pid, port: stage.port }))
    expect(await stage.supervisor.ensureBackend()).toMatchObject({
      ready: false,
      detail: { name: 'desktop.data_folder.in_use' },
    })
    expect(stage.alive()).toEqual([pid])
  })

  test('or free, there is no second backend on the data of another open workbench', async ({ createStage }) => {
    // The backend runs on the port of the second stage, so the port of the first is free. Only the
    // record can keep the first supervisor from starting, and it does so before any process is
    // spawned.
    const [stage, other] = [await createStage(), await createStage()]
    const pid = await occupyPort(other, { by: '/opt/vantorel/dist/shell/main.js' })
    writeFileSync(join(stage.layout.stateRoot, 'backend-sidecar.json'), JSON.stringify({ pid, port: other.port }))
    expect(await stage.supervisor.ensureBackend()).toMatchObject({
      ready: false,
      detail: { name: 'desktop.data_folder.in_use' },
    })
    expect([stage.started(), other.alive()]).toEqual([[], [pid]])
  })

  test('while the backend loads ends the start, and nothing is said to whoever was faster', async ({
    createStage,
    onTestFinished,
  }) => {
    const stage = await createStage({ packaged: true })
    // Leaves three seconds between the spawn and the moment the backend wants its port. The server
    // below takes the port in that gap.
    stage.behave({ listenAfterMs: 3000 })
    const start = stage.supervisor.ensureBackend()
    await vi.waitFor(() => expect(stage.started()).toHaveLength(1), { timeout: 15_000 })
    const heard: string[] = []
    // A plain TCP server notes each byte it is sent, so even the opening of a TLS connection would
    // show up.
    const server = createServer((socket) => socket.on('data', (text) => heard.push(String(text))))
    await new Promise<void>((resolve) => server.listen(stage.port, '127.0.0.1', resolve))
    onTestFinished(() => void server.close())

    const conflict = { ready: false, detail: { code: 1020 } }
    const result = await start
    expect(result).toMatchObject(conflict)
    // A restart looks at the record, so the result has to be in it first. The restart then meets
    // the same conflict.
    stage.status.replaceBackendStartupStatus({ ...result, starting: false })
    expect(await stage.supervisor.restartBackendFromRenderer()).toMatchObject({ ok: false, ...conflict })
    await vi.waitFor(() => expect(stage.alive()).toEqual([]), { timeout: 5000 })
    expect(stage.status.record).toMatchObject(conflict)
    expect(stage.supervisor.answeringBaseUrl).toBe('')
    // It is no fault of the release.
    expect([heard, stage.updates]).toEqual([[], []])
  })

  test('by a backend of this version is left to it, also when that is started again', async ({ createStage }) => {
    const stage = await createStage()
    const pid = await occupyPort(stage)
    expect(await stage.supervisor.ensureBackend()).toMatchObject({ ready: true, managed: false })
    expect(stage.alive()).toEqual([pid])

    process.kill(pid, 'SIGKILL')
    // The supervisor goes on watching a backend that it does not manage: the address empties when
    // that ends, and returns with the next one.
    await vi.waitFor(() => expect(stage.supervisor.answeringBaseUrl).toBe(''))
    await occupyPort(stage)
    // Whose it is takes a look at all processes.
    await vi.waitFor(() => expect(stage.supervisor.answeringBaseUrl).not.toBe(''), { timeout: 10_000 })
  })

  test('by a backend of another version is freed', async ({ createStage }) => {
    const stage = await createStage()
    // The command line is that of a backend but the version differs from the shell's 1.0.0, so it
    // is ended and replaced.
    const pid = await occupyPort(stage, { version: '0.9.0' })
    expect(await stage.supervisor.ensureBackend()).toMatchObject({ ready: true, managed: true })
    expect(isProcessAlive(pid)).toBe(false)
  })

  test('by a foreign program ends the start, and a restart as well', async ({ createStage }) => {
    const stage = await createStage()
    // Here the command line does not name the backend module. The process counts as foreign and
    // must survive both attempts.
    const pid = await occupyPort(stage, { version: '0.9.0', args: ['another web server'] })
    const conflict = { ready: false, detail: { code: 1020 } }
    const result = await stage.supervisor.ensureBackend()
    expect(result).toMatchObject(conflict)
    stage.status.replaceBackendStartupStatus({ ...result, starting: false })
    expect(await stage.supervisor.restartBackendFromRenderer()).toMatchObject({ ok: false, ...conflict })
    expect(stage.started()).toEqual([pid])
    expect(stage.alive()).toEqual([pid])
    // The log names the process and its command line, which tells a user what holds the port.
    expect(readFileSync(join(stage.layout.logsRoot, 'runtime-bootstrap.log'), 'utf8')).toMatch(
      new RegExp(`pid=${pid} command=.*another web server`),
    )
  })
})

describe.concurrent('starts that meet', () => {
  test('a restart after an early exit decides for the start as well', async ({ createStage }) => {
    const stage = await createStage({ packaged: true })
    stage.behave({ listenAfterMs: 60_000, exitAfterMs: 0 })
    const start = stage.supervisor.ensureBackend()
    await phase(stage, 'backend-exited')
    // The first process has already read its behaviour and ended. Only the one from the restart
    // comes up normally.
    stage.behave({})
    const restart = stage.supervisor.restartBackendFromRenderer()
    // The very same promise is expected: a second click joins the running restart.
    expect(stage.supervisor.restartBackendFromRenderer()).toBe(restart)
    expect(await restart).toMatchObject({ ok: true, status: { ready: true, phase: 'ready' } })
    // The first start has not returned yet and takes over the outcome of the restart. The release
    // is therefore committed once, although two calls wait for it.
    expect(await start).toMatchObject({ ready: true, error: null })
    expect(stage.updates).toEqual(['commit b'])
    expect(stage.started()).toHaveLength(2)
    expect(stage.alive()).toHaveLength(1)
  })

  test('a restart is refused while a start is under way, whatever the status says', async ({ createStage }) => {
    const stage = await createStage()
    stage.behave({ listenAfterMs: 500 })
    const start = stage.supervisor.ensureBackend()
    expect(await stage.supervisor.restartBackendFromRenderer()).toMatchObject({ ok: false, error: 'backend_starting' })
    // This record looks like a failed backend that may be restarted. The refusal has to come from
    // the supervisor's own knowledge of the running start.
    stage.status.replaceBackendStartupStatus({ ready: false, managed: true })
    expect(await stage.supervisor.restartBackendFromRenderer()).toMatchObject({ ok: false, error: 'backend_starting' })
    stage.status.replaceBackendStartupStatus(await start)
    expect(await stage.supervisor.restartBackendFromRenderer()).toMatchObject({
      ok: false,
      error: 'backend_already_ready',
    })
    expect(stage.started()).toHaveLength(1)
  })

  test('restarts wait for each other, and one backend remains', async ({ createStage }) => {
    const stage = await createStage()
    await stage.supervisor.ensureBackend()
    const restart = () => stage.supervisor.restartManagedSidecarForProductRelease(null)
    expect(await Promise.all([restart(), restart()])).toMatchObject([{ ready: true }, { ready: true }])
    // One process from the start and one from each restart. Unlike restarts from the page, these
    // do not join but run one after the other, and only the last process remains.
    expect(stage.started()).toHaveLength(3)
    expect(stage.alive()).toEqual([stage.started()[2]])
    expect(stage.status.record).toMatchObject({ ready: true, phase: 'ready', progress: 100 })
  })
})

describe.concurrent('a stop', () => {
  const preparing = (stage: Stage) =>
    new Promise<void>((resolve) => {
      stage.prepare = async (signal) => {
        // Sleeps longer than a test may last, so only the signal can end it. The promise resolves
        // once the command has been started, and the stop then falls into the middle of it.
        const command = spawnForOutput('sleep', ['60'], { signal })
        resolve()
        await command
      }
    })

  test.for(['quit', 'stop'])('by a %s during the preparation ends it', async (kind, { createStage }) => {
    const stage = await createStage({ packaged: true })
    const prepared = preparing(stage)
    const start = stage.supervisor.ensureBackend()
    await prepared
    // Only the quit sets this flag. A plain stop has to end the preparation without its help.
    stage.quitting = kind === 'quit'
    await stage.supervisor.terminateSidecarGracefully()
    expect(await start).toMatchObject({ ready: false, detail: null })
    // A stop is no failure: nothing was spawned, reported, committed, rolled back or shown.
    expect([stage.started(), stage.reported, stage.updates, stage.pages]).toEqual([[], [], [], []])
  })

  test('between the end of the old backend and the next spawn leaves none', async ({ createStage }) => {
    const stage = await createStage()
    // Ignoring SIGTERM stretches the end of the old backend to the 500 ms of grace. That gives the
    // test time to stop the supervisor before the next spawn.
    stage.behave({ ignoresSigterm: true })
    await stage.supervisor.ensureBackend()
    const restart = stage.supervisor.restartManagedSidecarForProductRelease(null)
    await vi.waitFor(() => expect(stage.logged.join('\n')).toContain('graceful shutdown: sending SIGTERM'), 5000)
    stage.quitting = true
    await stage.supervisor.terminateSidecarGracefully()
    expect(await restart).toMatchObject({ ready: false })
    // One process in all means that the restart gave up its spawn after the stop.
    expect(stage.started()).toHaveLength(1)
    expect(stage.alive()).toEqual([])
  })

  test('while the backend is awaited ends the wait without a verdict on the release', async ({ createStage }) => {
    const stage = await createStage({ packaged: true })
    // The port is open but no request is answered, so the start is surely still waiting when the
    // stop comes.
    stage.behave({ silent: true })
    const start = stage.supervisor.ensureBackend()
    await vi.waitFor(() => expect(stage.started()).toHaveLength(1), { timeout: 15_000 })
    await stage.supervisor.terminateSidecarGracefully()
    expect(await start).toMatchObject({ ready: false, detail: null })
    expect([stage.alive(), stage.reported, stage.updates]).toEqual([[], [], []])
  })

  test('keeps nobody from starting again', async ({ createStage }) => {
    const stage = await createStage()
    await stage.supervisor.ensureBackend()
    await stage.supervisor.terminateSidecarGracefully()
    // The stop must leave no mark that would end a later start.
    expect(await stage.supervisor.ensureBackend()).toMatchObject({ ready: true })
    await stage.supervisor.terminateSidecarGracefully()
    expect(stage.alive()).toEqual([])
  })
})

describe.concurrent('a release whose backend does not come up', () => {
  const options = { packaged: true, startTimeoutMs: 4000, runtimeImportTimeoutMs: 4000 }

  test('gives way to the previous one, with its page', async ({ createStage }) => {
    const stage = await createStage(options)
    stage.behave({ listenAfterMs: 60_000 })
    // The preparation runs again for the previous release. By then the rollback has made `a`
    // active, so only its backend gets the normal behaviour.
    stage.prepare = async () => {
      if (stage.activeRelease === 'a') stage.behave({})
    }
    const result = await stage.supervisor.ensureBackend()
    // The start succeeded, yet `error` still tells why the newer release was given up.
    expect(result).toMatchObject({ ready: true, product_rolled_back: true, error: expect.stringContaining('backend') })
    expect(stage.updates).toEqual(['rollback', 'commit a'])
    expect(stage.pages).toEqual(['page of a'])
    expect(stage.alive()).toHaveLength(1)
  })

  test('leads to the recovery page when the previous one fails too', async ({ createStage }) => {
    const stage = await createStage(options)
    stage.behave({ listenAfterMs: 60_000 })
    const result = await stage.supervisor.ensureBackend()
    expect(result).toMatchObject({ ready: false, managed: true })
    expect(stage.updates).toEqual(['rollback'])
    // Both releases fail in the same way, hence the same text twice. After one rollback there is
    // no further attempt and no commit.
    expect(stage.pages).toEqual([{ primary_error: result.error, fallback_error: result.error }])
  })
})

test('a backend that ends while its release is committed is not called ready', async ({ createStage }) => {
  const stage = await createStage({ packaged: true })
  // The backend has already answered when the commit begins. The hook kills it and waits until the
  // exit is in the record, so the supervisor has to look again after the commit.
  stage.commit = async () => {
    process.kill(stage.started()[0]!, 'SIGKILL')
    await phase(stage, 'backend-exited')
  }
  expect(await stage.supervisor.ensureBackend()).toMatchObject({
    ready: false,
    detail: { context: { signal: 'SIGKILL' } },
  })
})

test.for([
  { name: 'is switched off', payload: true, env: { WEBUI_BACKEND_DISABLE_SIDECAR: '1' } },
  { name: 'has no payload', payload: false, env: {} },
])('a backend that $name is only watched', async ({ payload, env }, { createStage }) => {
  const stage = await createStage({ payload, env })
  // The version matches nothing, and still the backend is accepted: one that is only watched is
  // neither judged by its version nor ended by the stop below.
  const pid = await occupyPort(stage, { version: 'any' })
  expect(await stage.supervisor.ensureBackend()).toMatchObject({ ready: true, managed: false, logPath: null })
  await stage.supervisor.terminateSidecarGracefully()
  expect(stage.alive()).toEqual([pid])
})
