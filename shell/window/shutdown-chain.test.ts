import { expect, onTestFinished, test, vi } from 'vitest'
import { createFakeRuntime } from '../desktop-runtime/fake-runtime.fixture'
import { createQuitGuard } from './quit-guard'
import { createShutdownChain } from './shutdown-chain'

const windowOptions = {} as Parameters<ReturnType<typeof createFakeRuntime>['openWindow']>[0]

async function openWorkbench({ failing = '', remoteHangs = false, training = false } = {}) {
  const runtime = createFakeRuntime()
  const window = await runtime.openWindow(windowOptions)
  const steps: string[] = []
  const log: string[] = []
  const mainWindow = () => runtime.windows()[0] ?? null
  const quitGuard = createQuitGuard({ mainWindow, log: (line) => log.push(line) })
  let stopBackend = () => {}
  const backendStopped = new Promise<void>((resolve) => {
    stopBackend = resolve
  })
  const step = (name: string) => {
    steps.push(name)
    if (name === failing) throw new Error(`${name} failed`)
  }
  const chain = createShutdownChain({
    quitGuard,
    mainWindow,
    windowOpened: async () => {},
    blockedByDataMove: () => false,
    workThatWouldBeLost: async () => (training ? 'local_training' : null),
    requestQuit: runtime.quit,
    cancelRelaunch: () => runtime.relaunch(null),
    stopUpdates: () => step('updates'),
    releaseKeepAwake: () => step('keep-awake'),
    async closeRemoteControl() {
      step('remote control')
      if (remoteHangs) await new Promise(() => {})
    },
    async stopBackend() {
      step('backend')
      await backendStopped
    },
    stopEdgeAgent: async () => step('edge agent'),
    flushAnalytics: async () => step('analytics'),
    log: (line) => log.push(line),
  })
  runtime.on('before-quit', chain.handleBeforeQuit)
  window.on('close', chain.handleWindowClose)
  const pushes = () => runtime.windows()[0]?.pushes.map(({ subscription, value }) => [subscription, value]) ?? []
  return { runtime, window, quitGuard, chain, steps, log, pushes, stopBackend }
}

/** From here on only the test moves the clock. */
function holdClock() {
  let now = performance.now()
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => now)
  onTestFinished(() => clock.mockRestore())
  return (ms: number) => {
    now += ms
  }
}

const EVERY_STEP = ['updates', 'keep-awake', 'remote control', 'backend', 'edge agent', 'analytics']
const ended = (runtime: ReturnType<typeof createFakeRuntime>) =>
  vi.waitFor(() => expect(runtime.record.exitCode).toBe(0), 5000)

test('whatever is asked while the children are stopping, they are stopped once and the application ends', async () => {
  const { runtime, window, quitGuard, steps, pushes, stopBackend } = await openWorkbench()
  runtime.quit()
  runtime.quit()
  window.close()
  quitGuard.setQuitGuardState({ active: true, reason: 'recording' })
  runtime.quit()
  window.close()
  await vi.waitFor(() => expect(steps).toEqual(['updates', 'keep-awake', 'remote control', 'backend']), 5000)
  expect(pushes()).toEqual([['onShutdownStarted', undefined]])
  expect(runtime.record.exitCode).toBeNull()

  stopBackend()
  await ended(runtime)
  expect(steps).toEqual(EVERY_STEP)
  expect(runtime.windows()).toEqual([])
})

test.each([
  { first: 'quit', second: 'quit' },
  { first: 'close', second: 'quit' },
  { first: 'quit', second: 'close' },
  { first: 'close', second: 'close' },
] as const)('a $first while hardware works is refused once; a $second goes through', async ({ first, second }) => {
  const passTime = holdClock()
  const { runtime, window, quitGuard, steps, pushes, stopBackend } = await openWorkbench()
  const leave = { quit: runtime.quit, close: () => window.close() }
  quitGuard.setQuitGuardState({ active: true, reason: ' run ' })
  leave[first]()
  expect(steps).toEqual([])
  expect(pushes()).toEqual([['onQuitBlocked', { reason: 'run', attempt: 1, forceNext: true }]])

  passTime(1_000)
  leave[second]()
  stopBackend()
  await ended(runtime)
  expect(steps).toEqual(EVERY_STEP)
})

test('a training that would be lost with the backend is asked about once, and never called work with the arms', async () => {
  const passTime = holdClock()
  const { runtime, window, quitGuard, chain, steps, pushes, stopBackend } = await openWorkbench({ training: true })
  window.close()
  await vi.waitFor(() =>
    expect(pushes()).toEqual([['onQuitBlocked', { reason: 'local_training', attempt: 1, forceNext: true }]]),
  )
  expect(steps).toEqual([])
  expect(chain.isQuitting()).toBe(false)
  expect(quitGuard.isActive()).toBe(false)

  quitGuard.setQuitGuardState({ active: false }) // The page has just learned that the arms rest.
  passTime(1_000)
  runtime.quit()
  stopBackend()
  await ended(runtime)
  expect(steps).toEqual(EVERY_STEP)
})

test('a signal of the system is not held up by the question about a training', async () => {
  const { chain, runtime, stopBackend } = await openWorkbench({ training: true })
  runtime.quit()
  chain.handleBeforeQuit({ certain: true, prevent: () => {} })
  stopBackend()
  await ended(runtime)
})

test('a window that is lost beside a moving arm opens again, however often the operator was warned', async () => {
  const { window, chain, quitGuard, steps } = await openWorkbench()
  quitGuard.setQuitGuardState({ active: true, reason: 'run' })
  window.close()
  const prevent = vi.fn()
  chain.handleWindowClose({ lost: true, prevent })
  expect(prevent).toHaveBeenCalled()
  expect(steps).toEqual([])
})

test('the warning counts anew for each piece of work, not for each reason', async () => {
  const passTime = holdClock()
  const { runtime, quitGuard, steps, stopBackend } = await openWorkbench()
  quitGuard.setQuitGuardState({ active: true, reason: 'device-calibration' })
  runtime.quit()
  quitGuard.setQuitGuardState({ active: false, reason: 'ignored' })
  expect(quitGuard.setQuitGuardState({ active: true, reason: ' ' })).toEqual({ active: true, reason: 'session' })
  runtime.quit()
  expect(steps).toEqual([])
  quitGuard.setQuitGuardState({ active: true, reason: 'device-teleop' })
  passTime(1_000)
  runtime.quit()
  stopBackend()
  await ended(runtime)
})

test.each(['backend', 'edge agent'])('a failed stop of the %s holds up nothing', async (failing) => {
  const { runtime, steps, log, stopBackend } = await openWorkbench({ failing })
  stopBackend()
  runtime.quit()
  await ended(runtime)
  expect(steps).toEqual(EVERY_STEP)
  expect(log.some((line) => line.includes(`${failing} failed`))).toBe(true)
})

test('a chain that breaks before anything was stopped leaves the application open, and a later quit runs again', async () => {
  const { runtime, chain, steps, stopBackend } = await openWorkbench({ failing: 'keep-awake' })
  runtime.quit()
  await vi.waitFor(() => expect(steps).toEqual(['updates', 'keep-awake']))
  expect(chain.isQuitting()).toBe(false)
  runtime.quit()
  await vi.waitFor(() => expect(steps).toEqual(['updates', 'keep-awake', 'updates', 'keep-awake']))
  stopBackend()
})

test('a remote service that never closes holds up no stop and no quit', async () => {
  const { runtime, steps, stopBackend } = await openWorkbench({ remoteHangs: true })
  stopBackend()
  runtime.quit()
  await vi.waitFor(() => expect(steps).toContain('backend'), 2000)
  await vi.waitFor(() => expect(runtime.record.exitCode).toBe(0), 8000)
}, 15_000)

test('a restart that was refused is not made up for at a later quit', async () => {
  const { runtime, quitGuard, stopBackend } = await openWorkbench()
  quitGuard.setQuitGuardState({ active: true, reason: 'run' })
  runtime.relaunch()
  runtime.quit()
  quitGuard.setQuitGuardState({ active: false })
  stopBackend()
  runtime.quit()
  await ended(runtime)
  expect(runtime.record.relaunch).toBeNull()
})

test('a double click and a held shortcut are one press, a press counts only while its warning is up, and a refused reload is none', async () => {
  const passTime = holdClock()
  const { runtime, quitGuard, steps, pushes, stopBackend } = await openWorkbench()
  quitGuard.setQuitGuardState({ active: true, reason: 'run' })
  const prevent = vi.fn()
  for (let reload = 0; reload < 3; reload += 1) quitGuard.handleReload({ prevent })
  expect(prevent).toHaveBeenCalledTimes(3)
  runtime.quit()
  passTime(60_000)
  runtime.quit()
  passTime(2_000)
  quitGuard.quitWarningClosed()
  runtime.quit()
  expect(steps).toEqual([])
  expect(pushes().map(([, value]) => (value as { attempt: number }).attempt)).toEqual([0, 0, 0, 1, 1, 1])
  for (let repeats = 0; repeats < 20; repeats += 1) {
    passTime(50)
    runtime.quit()
  }
  expect(steps).toEqual([])
  passTime(6_000)
  runtime.quit()
  stopBackend()
  await ended(runtime)
})
