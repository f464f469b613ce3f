/*
 * Builds a complete shell in a temporary folder for tests: a fake window, the real application,
 * and a Node script that stands where the Python runtime would be. startShell lays out the files,
 * composes the environment, creates the application and begins the start at once. The script and
 * the tests talk through files in that folder: the script appends its pid to started and
 * signalled, and reads the certificate and a list of tasks. Clean-up is registered with the
 * running test, so these functions must be called inside one.
 */
import { chmodSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { generate } from 'selfsigned'
import { expect, onTestFinished, vi } from 'vitest'
import { createApplication } from './application'
import { isProcessAlive } from './backend/port-ownership'
import { createFakeRuntime, type FakeWindow } from './desktop-runtime/fake-runtime.fixture'
import { createStartUp } from './start-up'
import { freePort } from './system/free-port.fixture'

const LAUNCHER = pathToFileURL(join(import.meta.dirname, '../simulator/runtime/bin/python')).href

/** Plays the runtime and the backend in one process, which notes that it was started. */
export const BACKEND = `#!/usr/bin/env node
if (process.argv[2] === '-m' && process.argv[3] !== 'backend.desktop_entry') return import('${LAUNCHER}')
const { appendFileSync, existsSync, readFileSync } = require('node:fs')
const { createServer } = require('node:https')
const { BACKEND_FOLDER: folder, BACKEND_DELAY_MS = '0', WEBUI_BACKEND_PORT } = process.env
if (process.argv[2] !== '-m') process.exit(0)
appendFileSync(folder + '/started', process.pid + '\\n')
process.on('SIGTERM', () => {
  appendFileSync(folder + '/signalled', process.pid + '\\n')
  process.exit(0)
})
const [key, cert] = ['key.pem', 'cert.pem'].map((name) => readFileSync(folder + '/' + name))
setTimeout(() => {
  createServer({ key, cert }, (request, response) => {
    // What a test has it busy with.
    const tasks = existsSync(folder + '/tasks') ? JSON.parse(readFileSync(folder + '/tasks', 'utf8')) : []
    response.end(JSON.stringify({ code: 200, msg: 'success', result: { tasks }, detail: null }))
  }).listen(Number(WEBUI_BACKEND_PORT), '127.0.0.1')
}, Number(BACKEND_DELAY_MS))
`

/**
 * A promise made once when the module loads and shared by all shells, which saves making a key for
 * each test.
 */
const certificate = generate([{ name: 'commonName', value: 'localhost' }], { keyType: 'ec' })

/** Gone when the test ends. */
export function temporaryFolder() {
  const folder = mkdtempSync(join(tmpdir(), 'shell-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  return folder
}

/** The whole shell around a fake window and real processes. A folder that is handed in has been used by an earlier start. */
export async function startShell({
  folder = temporaryFolder(),
  knobs = {},
  packaged = false,
  prepare = () => {},
  dataLocationManaged,
}: {
  folder?: string
  dataLocationManaged?: boolean
  knobs?: NodeJS.ProcessEnv
  packaged?: boolean
  prepare?: (localRoot: string) => void
} = {}) {
  const python = join(folder, 'runtime/bin/python')
  const payload = join(folder, 'payload')
  for (const path of ['runtime/bin', 'payload/backend', 'application'])
    mkdirSync(join(folder, path), { recursive: true })
  writeFileSync(join(folder, 'application/package.json'), '{ "version": "1.2.3", "shellContract": 2 }')
  // Written into the folder because the script reads both files from BACKEND_FOLDER when it
  // starts.
  const { private: key, cert } = await certificate
  writeFileSync(join(folder, 'key.pem'), key)
  writeFileSync(join(folder, 'cert.pem'), cert)
  writeFileSync(python, BACKEND)
  // The shell runs this file as a program, which needs the executable bit; the first line of the
  // script then hands it to Node.
  chmodSync(python, 0o755)

  const localRoot = join(folder, 'local', 'Vantorel Robotics')
  // Called before the application is created, so a test can lay out files that the start will
  // find.
  prepare(localRoot)
  // Built from nothing except PATH, so settings of the developer's machine do not leak in. The
  // knobs come last and can override each entry.
  const env: NodeJS.ProcessEnv = {
    PATH: process.env.PATH,
    XDG_DATA_HOME: join(folder, 'local'),
    WEBUI_DESKTOP_RUNTIME_PYTHON: python,
    WEBUI_DESKTOP_BACKEND_REPO_ROOT: payload,
    WEBUI_DESKTOP_BACKEND_PORT: String(await freePort()),
    WEBUI_EDGE_AGENT_DISABLE: '1',
    BACKEND_FOLDER: folder,
    ...knobs,
  }
  const runtime = createFakeRuntime({ packaged, resourcesPath: folder, folders: { appData: join(folder, 'roaming') } })
  const application = createApplication({
    runtime,
    applicationFolder: join(folder, 'application'),
    scriptsFolder: import.meta.dirname,
    env,
    dataLocationManaged,
  })
  const pidsIn = (name: string) => {
    try {
      return readFileSync(join(folder, name), 'utf8').trim().split('\n').map(Number)
    } catch {
      return []
    }
  }
  const backends = () => pidsIn('started')
  // Vitest runs these hooks in reverse order, so the processes end before the hook of
  // temporaryFolder removes the folder.
  onTestFinished(async () => {
    // Its end is logged, and would bring a removed folder back.
    await application.backend.terminateSidecarGracefully()
    // Catches backends that the graceful end did not reach, such as one left over from an earlier
    // start.
    for (const pid of backends().filter(isProcessAlive)) process.kill(pid, 'SIGKILL')
  })
  const startUp = createStartUp(application)
  // The start begins while this object is built. shown is its pending promise, so a test can act
  // before the page appears or await it first.
  return {
    runtime,
    application,
    localRoot,
    startUp,
    shown: startUp.run(),
    backends,
    signalled: () => pidsIn('signalled'),
    // Undefined before the window is created and after it has closed, in spite of the cast.
    window: () => runtime.windows()[0] as FakeWindow,
    log: () => readFileSync(join(localRoot, 'logs/electron-main.log'), 'utf8'),
    // The limit is generous because a quit waits for real processes to end.
    hasEnded: () => vi.waitFor(() => expect(runtime.record.exitCode).toBe(0), 30_000),
  }
}

export type StartedShell = Awaited<ReturnType<typeof startShell>>

/**
 * Waits for a backend that is both ready and managed by the shell, so an external one would not
 * satisfy it.
 */
export async function isReady({ application, log }: StartedShell) {
  const status = () => application.status.rendererBackendStatus()
  try {
    await vi.waitFor(() => expect(status()).toMatchObject({ ready: true, managed: true }), 30_000)
  } catch (error) {
    // A bare timeout would say little, so the last status and the whole main log go into the
    // message.
    throw new Error(`No backend became ready: ${JSON.stringify(status())}\n${log()}`, { cause: error })
  }
}
