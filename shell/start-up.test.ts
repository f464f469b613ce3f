import { chmodSync, mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { generate } from 'selfsigned'
import { afterEach, beforeAll, describe, expect, test, vi } from 'vitest'
import { createApplication } from './application'
import { createFakeRuntime, FakeWindow } from './desktop-runtime/fake-runtime'
import { isProcessAlive, probePort } from './port-ownership'
import { createStartUp } from './start-up'

/** Plays the runtime and the backend in one process, which notes that it was started. */
const BACKEND = `#!/usr/bin/env node
const { appendFileSync, readFileSync } = require('node:fs')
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
  createServer({ key, cert }, (request, response) => response.end('{}')).listen(Number(WEBUI_BACKEND_PORT), '127.0.0.1')
}, Number(BACKEND_DELAY_MS))
`

let certificate: { private: string; cert: string }
beforeAll(async () => {
  certificate = await generate([{ name: 'commonName', value: 'localhost' }], { keyType: 'ec' })
})

const cleanUps: (() => unknown)[] = []
afterEach(async () => {
  for (const cleanUp of cleanUps.splice(0).reverse()) await cleanUp()
})

async function startShell({
  knobs = {},
  packaged = false,
  prepare = () => {},
}: {
  knobs?: NodeJS.ProcessEnv
  packaged?: boolean
  prepare?: (localRoot: string) => void
} = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'shell-'))
  cleanUps.push(() => rmSync(folder, { recursive: true, force: true }))
  const python = join(folder, 'runtime/bin/python')
  const payload = join(folder, 'payload')
  for (const path of ['runtime/bin', 'payload/backend', 'application'])
    mkdirSync(join(folder, path), { recursive: true })
  writeFileSync(join(folder, 'application/package.json'), '{ "version": "1.2.3", "shellContract": 2 }')
  writeFileSync(join(folder, 'key.pem'), certificate.private)
  writeFileSync(join(folder, 'cert.pem'), certificate.cert)
  writeFileSync(python, BACKEND)
  chmodSync(python, 0o755)

  const localRoot = join(folder, 'local', 'Vantorel Robotics')
  prepare(localRoot)
  const env: NodeJS.ProcessEnv = {
    PATH: process.env.PATH,
    XDG_DATA_HOME: join(folder, 'local'),
    WEBUI_DESKTOP_RUNTIME_PYTHON: python,
    WEBUI_DESKTOP_BACKEND_REPO_ROOT: payload,
    WEBUI_DESKTOP_BACKEND_PORT: String(await probePort('127.0.0.1', 0)),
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
  })
  const pidsIn = (name: string) => {
    try {
      return readFileSync(join(folder, name), 'utf8').trim().split('\n').map(Number)
    } catch {
      return []
    }
  }
  const backends = () => pidsIn('started')
  cleanUps.push(() => {
    for (const pid of backends().filter(isProcessAlive)) process.kill(pid, 'SIGKILL')
  })
  const startUp = createStartUp(application)
  return {
    runtime,
    application,
    startUp,
    shown: startUp.run(),
    backends,
    signalled: () => pidsIn('signalled'),
    window: () => runtime.windows()[0] as FakeWindow,
    log: () => readFileSync(join(localRoot, 'logs/electron-main.log'), 'utf8'),
    hasEnded: () => vi.waitFor(() => expect(runtime.record.exitCode).toBe(0), 12_000),
  }
}

type Shell = Awaited<ReturnType<typeof startShell>>
const isReady = ({ application }: Shell) =>
  vi.waitFor(
    () => expect(application.status.rendererBackendStatus()).toMatchObject({ ready: true, managed: true }),
    10_000,
  )
const isSpawned = ({ backends }: Shell) => vi.waitFor(() => expect(backends()).toHaveLength(1), 5000)

test('the window shows the start-up page, then the product, and the backend comes up behind it', async () => {
  const shell = await startShell()
  expect(await shell.shown).toBe(true)
  const window = shell.window()
  expect(window.loads.map(({ value }) => value.split('/').at(-1))).toEqual(['startup.html', 'index.html'])
  expect(window.pageCalls.map(({ record }) => (record as { progress: number }).progress)).toEqual([8, 20, 68, 82])
  expect(shell.application.status.rendererBackendStatus()).toMatchObject({ ready: false, starting: true })
  await isReady(shell)
  expect(window.pushes.at(-1)).toMatchObject({ value: { ready: true, starting: false } })
  expect(window.options.bridgeValues()).toMatchObject({ backendBaseUrl: shell.application.backend.sidecarBaseUrl })

  shell.runtime.quit()
  await shell.hasEnded()
  expect(shell.backends().filter(isProcessAlive)).toEqual([])
})

describe('leaving', () => {
  const restart = (shell: Shell) => {
    const [pid] = shell.backends()
    process.kill(pid!, 'SIGKILL')
    return vi.waitFor(() => expect(shell.application.status.record.phase).toBe('backend-exited'), 5000)
  }

  test.each<{ moment: string; knobs?: NodeJS.ProcessEnv; reach: (shell: Shell) => Promise<unknown> }>([
    { moment: 'before the page is shown', reach: async () => {} },
    { moment: 'as the backend is about to start', reach: ({ shown }) => shown },
    { moment: 'while the backend is starting', knobs: { BACKEND_DELAY_MS: '60000' }, reach: isSpawned },
    {
      moment: 'while the backend restarts',
      async reach(shell) {
        await isReady(shell)
        await restart(shell)
        void shell.application.backend.restartBackendFromRenderer()
      },
    },
    { moment: 'while the backend works', reach: isReady },
  ])('$moment, by quit, quit and close at once: one chain, and nothing left running', async ({ knobs, reach }) => {
    const shell = await startShell({ knobs })
    await reach(shell)
    shell.runtime.quit()
    shell.runtime.quit()
    shell.window()?.close()
    await shell.window()?.options.onRequest('setQuitGuard', { active: true, reason: 'recording' })
    shell.runtime.quit()
    await shell.hasEnded()
    await shell.shown
    const { backends, signalled, window, runtime, log } = shell
    expect(backends().filter(isProcessAlive)).toEqual([])
    expect(new Set(signalled()).size).toBe(signalled().length)
    expect(window()).toBeUndefined()
    expect(runtime.record.errorBoxes).toEqual([])
    expect(log().match(/proceeding with app quit/g)).toHaveLength(1)
  })
})

test.runIf(process.platform === 'linux')('a full disk takes neither the start nor the quit', async () => {
  const shell = await startShell({
    prepare(localRoot) {
      const files = ['logs/electron-main.log', 'logs/webui-backend.log', 'logs/runtime-bootstrap.log']
      for (const folder of ['logs', 'temp', 'state']) mkdirSync(join(localRoot, folder), { recursive: true })
      for (const file of [...files, 'temp/vantorel-robotics-electron.log', 'state/backend-sidecar.json']) {
        symlinkSync('/dev/full', join(localRoot, file))
      }
    },
  })
  await isReady(shell)
  shell.runtime.quit()
  await shell.hasEnded()
  expect(shell.backends().filter(isProcessAlive)).toEqual([])
})

test('a page that loads only later finds a backend that can be started', async () => {
  const load = FakeWindow.prototype.load
  const loading = vi.spyOn(FakeWindow.prototype, 'load').mockImplementation(function (this: FakeWindow, target) {
    const missing = { code: -6, description: 'ERR_FILE_NOT_FOUND', url: target.value }
    this.loadFailure = target.value.endsWith('index.html') ? missing : null
    return load.call(this, target)
  })
  cleanUps.push(() => loading.mockRestore())
  const shell = await startShell()
  await shell.shown
  expect(shell.window().loads.at(-1)?.value).toContain('recovery.html')
  expect(shell.backends()).toEqual([])
  const ask = shell.window().options.onRequest
  expect(await ask('getBackendStartupStatus', undefined)).toMatchObject({
    starting: false,
    actions: { restartBackend: true },
  })
  expect(await ask('restartBackendSidecar', undefined)).toMatchObject({ ok: true })
})

test('without its product release a packaged build shows why, and starts no backend', async () => {
  const shell = await startShell({ packaged: true })
  expect(await shell.shown).toBe(true)
  const { application, runtime, backends } = shell
  const message = expect.stringContaining('Product Release baseline is missing')
  expect(application.status.rendererBackendStatus()).toMatchObject({
    ready: false,
    phase: 'product-recovery',
    error: message,
  })
  const recoveryPage = () => new URL(shell.window().loads.at(-1)!.value)
  expect(recoveryPage().pathname).toMatch(/recovery\.html$/)
  expect(recoveryPage().searchParams.get('error')).toEqual(message)

  const loads = shell.window().loads.length
  runtime.record.secondLaunch?.([])
  await vi.waitFor(() => expect(shell.window().loads).toHaveLength(loads + 1))
  expect(shell.window().focused).toBe(1)
  expect(recoveryPage().pathname).toMatch(/recovery\.html$/)
  expect(backends()).toEqual([])
})
