/*
 * Starts the whole shell with a fake window and real backend processes, then follows it through
 * start, failure and quit. Tests steer it through environment knobs, signals to the backend and a
 * replaced load method on the fake window. They judge it by loaded pages, status, log text and the
 * processes left alive. A quit is complete once hasEnded resolves, so checks for leftover
 * processes come after it.
 */
import { mkdirSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { isProcessAlive } from './backend/port-ownership'
import { FakeWindow } from './desktop-runtime/fake-runtime.fixture'
import { isReady, type StartedShell, startShell } from './started-shell.fixture'

/**
 * Holds as soon as the process has noted its pid, which it does before it listens, so the backend
 * is running but not yet answering.
 */
const isSpawned = ({ backends }: StartedShell) => vi.waitFor(() => expect(backends()).toHaveLength(1), 5000)

test('the window shows the start-up page, then the product, and the backend comes up behind it', async () => {
  const shell = await startShell()
  expect(await shell.shown).toBe(true)
  const window = shell.window()
  expect(window.loads.map(({ value }) => value.split('/').at(-1))).toEqual(['startup.html', 'index.html'])
  // These are the progress values of the four stages in start-up.ts: the local check, the product
  // baseline, the finished baseline and the backend start.
  expect(window.pageCalls.map(({ record }) => (record as { progress: number }).progress)).toEqual([8, 20, 68, 82])
  // run resolves without waiting for the backend, so the page is up while the status still says
  // starting.
  expect(shell.application.status.rendererBackendStatus()).toMatchObject({ ready: false, starting: true })
  await isReady(shell)
  expect(window.pushes.at(-1)).toMatchObject({ value: { ready: true, starting: false } })
  expect(window.options.bridgeValues()).toMatchObject({ backendBaseUrl: shell.application.backend.sidecarBaseUrl })

  shell.runtime.quit()
  await shell.hasEnded()
  expect(shell.backends().filter(isProcessAlive)).toEqual([])
})

test('the page reaches its backend only while that lives, whoever takes the port then', async () => {
  const shell = await startShell()
  await shell.shown
  const { acceptCertificate } = shell.window().options
  const address = new URL(shell.application.backend.sidecarBaseUrl)
  // The address is already the right one here, but nothing answers at it yet, so the certificate
  // is refused.
  expect(acceptCertificate(address)).toBe(false)
  await isReady(shell)
  expect(acceptCertificate(address)).toBe(true)
  // SIGKILL gives the backend no chance to say goodbye; the shell has to notice the exit by itself
  // before it withdraws its acceptance.
  process.kill(shell.backends()[0]!, 'SIGKILL')
  await vi.waitFor(() => expect(acceptCertificate(address)).toBe(false), 5000)
})

describe('leaving', () => {
  // Kills the running backend and waits until the shell has noticed. The new start itself is
  // requested by the caller.
  const restart = (shell: StartedShell) => {
    const [pid] = shell.backends()
    process.kill(pid!, 'SIGKILL')
    return vi.waitFor(() => expect(shell.application.status.record.phase).toBe('backend-exited'), 5000)
  }

  test.each<{ moment: string; knobs?: NodeJS.ProcessEnv; reach: (shell: StartedShell) => Promise<unknown> }>([
    { moment: 'before the page is shown', reach: async () => {} },
    { moment: 'as the backend is about to start', reach: ({ shown }) => shown },
    { moment: 'while the backend is starting', knobs: { BACKEND_DELAY_MS: '60000' }, reach: isSpawned },
    {
      moment: 'while the backend restarts',
      async reach(shell) {
        await isReady(shell)
        await restart(shell)
        // Not awaited, so that the quit below arrives while the restart is still under way.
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
    // A guard that is set after the quit has begun must not stop the chain or start a second one.
    await shell.window()?.options.onRequest('setQuitGuard', { active: true, reason: 'recording' })
    shell.runtime.quit()
    await shell.hasEnded()
    // A rejection of run would surface here and fail the test.
    await shell.shown
    const { backends, signalled, window, runtime, log } = shell
    expect(backends().filter(isProcessAlive)).toEqual([])
    // Each backend notes its pid for every SIGTERM it handles, so a pid that appears twice would
    // mean that it was signalled twice.
    expect(new Set(signalled()).size).toBe(signalled().length)
    expect(window()).toBeUndefined()
    expect(runtime.record.errorBoxes).toEqual([])
    expect(log().match(/proceeding with app quit/g)).toHaveLength(1)
  })
})

test('a window that closes while its page loads ends the start without an error', async () => {
  // Kept before the spy replaces it, so that the mock can still run the real fake load; calling
  // through the prototype would recurse.
  const load = FakeWindow.prototype.load
  const loading = vi.spyOn(FakeWindow.prototype, 'load').mockImplementation(function (this: FakeWindow, target) {
    // The browser breaks off the load first, and asks about the close a moment later.
    this.loadFailure = { code: -3, description: 'ERR_ABORTED', url: target.value }
    setTimeout(() => this.close(), 50)
    return load.call(this, target)
  })
  onTestFinished(() => loading.mockRestore())
  const shell = await startShell()
  await shell.hasEnded()
  await shell.shown
  // The broken load rejects inside the start, but by then the shell is quitting, and the failure
  // has to be logged as the end of a quit.
  expect(shell.log()).not.toContain('startup failed')
  expect(shell.runtime.record.errorBoxes).toEqual([])
  expect(shell.backends().filter(isProcessAlive)).toEqual([])
})

// Linux only, because /dev/full exists there: it can be opened, but each write to it fails as if
// no space were left.
test.runIf(process.platform === 'linux')('a full disk takes neither the start nor the quit', async () => {
  const shell = await startShell({
    prepare(localRoot) {
      const files = ['logs/electron-main.log', 'logs/webui-backend.log', 'logs/runtime-bootstrap.log']
      // The folders must exist before the links, since symlinkSync creates no parent folders.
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
    // Only the product page fails, so the start-up page and the recovery page still load.
    this.loadFailure = target.value.endsWith('index.html') ? missing : null
    return load.call(this, target)
  })
  onTestFinished(() => loading.mockRestore())
  const shell = await startShell()
  await shell.shown
  expect(shell.window().loads.at(-1)?.value).toContain('recovery.html')
  // The failed load leaves the start sequence before its last step, the one that starts the
  // backend.
  expect(shell.backends()).toEqual([])
  const ask = shell.window().options.onRequest
  // Starting must be false here. Otherwise the page would wait for a backend that was not started,
  // and could not offer the restart.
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

  // Counted first, so that the page loaded for the second launch can be told from the earlier
  // ones.
  const loads = shell.window().loads.length
  runtime.record.secondLaunch?.([])
  await vi.waitFor(() => expect(shell.window().loads).toHaveLength(loads + 1), 5000)
  expect(shell.window().focused).toBe(1)
  expect(recoveryPage().pathname).toMatch(/recovery\.html$/)
  expect(backends()).toEqual([])
})
