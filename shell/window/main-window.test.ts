/*
 * Drives the main window through a fake runtime: tests fire window events or make loads fail, then
 * look at the recorded loads, reloads and log lines. The real page chooser is used, so recovery
 * addresses are checked as they would be loaded. Timers are faked because retries and crash
 * reloads wait for seconds. The mutable state object stands for the rest of the application and is
 * read afresh at each decision.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { createFakeRuntime, type FakeWindow } from '../desktop-runtime/fake-runtime.fixture'
import { createFrontendPage } from './frontend-page'
import { createMainWindow } from './main-window'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

/**
 * Refused connections are among the failures that are retried for a served page; a missing file
 * goes straight to recovery.
 */
const REFUSED = { code: -102, description: 'ERR_CONNECTION_REFUSED', url: 'http://127.0.0.1:5173/index.html' }
const MISSING = { code: -6, description: 'ERR_FILE_NOT_FOUND', url: 'file:///app/index.html' }

/**
 * The first load is deferred, so a test starts with an empty list of loads and can set a failure
 * or fire an event before anything is loaded.
 */
async function openWindow({ entry = '/app/index.html', namespace = '' } = {}) {
  const runtime = createFakeRuntime()
  // Handed over through functions, so changing a field later in a test takes effect without
  // building a new window.
  const state = { quitting: false, holdsArms: false }
  const log: string[] = []
  const mainWindow = createMainWindow({
    runtime,
    page: createFrontendPage({
      packaged: false,
      env: { WEBUI_FRONTEND_ENTRY_URL: entry },
      pagesFolder: '/shell/pages',
      builtPage: '/app/index.html',
      productRelease: () => null,
      startupRecoveryError: () => '',
      log: (line) => log.push(line),
    }),
    pagesFolder: '/shell/pages',
    icon: '/icon.png',
    distributionNamespace: () => namespace,
    bridge: {} as never,
    onClose: () => {},
    onReload: () => {},
    onLoaded: () => {},
    holdsArms: () => state.holdsArms,
    isMovingData: () => false,
    isQuitting: () => state.quitting,
    log: (line) => log.push(line),
  })
  const window = (await mainWindow.createWindow({ deferFrontendLoad: true })) as FakeWindow
  /** The page's explanation when the recovery page was loaded last. */
  const recoveryError = () => {
    // There must have been at least one load, or this throws.
    const { value } = window.loads.at(-1)!
    return value.includes('recovery.html') ? new URL(value).searchParams.get('error') : null
  }
  return { runtime, state, log, mainWindow, window, recoveryError }
}

describe('a page that does not load', () => {
  test('gives way to the recovery page at once when it is a file', async () => {
    const { mainWindow, window, recoveryError } = await openWindow()
    window.loadFailure = MISSING
    // The caller still gets the original failure, although the recovery page is loaded by the
    // load-failed handler in the meantime.
    await expect(mainWindow.loadFrontendIntoWindow(window)).rejects.toMatchObject(MISSING)
    expect(recoveryError()).toBe('The application frontend could not be loaded (code=-6, ERR_FILE_NOT_FOUND).')
    // The page and then the recovery page. The failure stays set, so the recovery page fails too,
    // and the loadFailureRouted flag keeps that from starting a third load.
    expect(window.loads).toHaveLength(2)
  })

  test('is tried ten times more when its server is down', async () => {
    // A data address counts as a served page but skips the wait for an HTTP server, so no real
    // request mixes with the fake timers.
    const { log, window, recoveryError } = await openWindow({ entry: 'data:text/html,served' })
    window.loadFailure = REFUSED
    // Only this first failure is fired by hand; each retry then fails by itself and schedules the
    // next.
    window.fire('load-failed', { ...REFUSED, mainFrame: true })
    await vi.advanceTimersByTimeAsync(60_000)
    const delays = log.flatMap((line) => /delayMs=(\d+)/.exec(line)?.[1] ?? []).map(Number)
    // Each wait is 400 ms longer than the last, up to 4000. Together they take 22 seconds, well
    // within the 60 that the test lets pass.
    expect(delays).toEqual([400, 800, 1200, 1600, 2000, 2400, 2800, 3200, 3600, 4000])
    // Ten retries and the recovery page; the failure fired by hand was not a load.
    expect(window.loads).toHaveLength(11)
    expect(recoveryError()).toContain('code=-102')
  })

  test.each([
    { what: 'an aborted load', failure: { code: -3 } },
    { what: 'a load while quitting', quitting: true },
    { what: 'a frame inside the page', failure: { mainFrame: false } },
    { what: 'another failure of a served page', entry: 'data:text/html,served', failure: { code: -105 } },
  ])('$what is left alone', async ({ entry, failure, quitting = false }) => {
    const { state, window } = await openWindow({ entry })
    state.quitting = quitting
    // The case's own fields come last and override the missing file, which would otherwise bring
    // up the recovery page.
    window.fire('load-failed', { ...MISSING, mainFrame: true, ...failure })
    // Long enough to show that no retry was left waiting, not just that nothing was loaded at
    // once.
    await vi.advanceTimersByTimeAsync(60_000)
    expect(window.loads).toEqual([])
  })
})

describe('a page that crashes', () => {
  test('is reloaded after one second, then after two, and then explained', async () => {
    const { window, recoveryError } = await openWindow()
    // An aborted load neither finishes, which would reset the crash count, nor leads to recovery
    // as a load failure. The crashes therefore add up.
    window.loadFailure = { ...MISSING, code: -3 }
    for (const reloads of [1, 2]) {
      window.fire('renderer-gone', 'crashed', 11)
      // Stops one millisecond short of the delay to prove that the reload does not come early.
      await vi.advanceTimersByTimeAsync(1000 * reloads - 1)
      expect(window.reloads).toBe(reloads - 1)
      await vi.advanceTimersByTimeAsync(1)
      expect(window.reloads).toBe(reloads)
    }
    // The third crash exceeds the two allowed reloads, and recovery starts at once without a
    // timer.
    window.fire('renderer-gone', 'crashed', 11)
    expect(recoveryError()).toBe('The application window crashed repeatedly (reason=crashed, exitCode=11).')
  })

  test('says how to stop an arm that it leaves at work', async () => {
    const { state, window } = await openWindow()
    state.holdsArms = true
    window.loadFailure = { ...MISSING, code: -3 }
    // No time passes between the crashes, so the two reloads are still pending when the third
    // crash brings up the recovery page.
    for (let crash = 0; crash < 3; crash += 1) window.fire('renderer-gone', 'crashed', 11)
    // The parameter has an empty value, so its presence is what counts.
    expect(new URL(window.loads.at(-1)!.value).searchParams.has('arms')).toBe(true)
  })

  test('starts counting again once it has loaded', async () => {
    const { mainWindow, window } = await openWindow()
    await mainWindow.loadFrontendIntoWindow(window)
    // A finished reload sets the count back to zero, so each of the five crashes is a first one
    // and waits only 1000 ms.
    for (let crash = 0; crash < 5; crash += 1) {
      window.fire('renderer-gone', 'oom', 1)
      await vi.advanceTimersByTimeAsync(1000)
    }
    expect(window.reloads).toBe(5)
    // A clean exit is not a crash: it schedules no reload, and the five seconds after it leave the
    // totals unchanged.
    window.fire('renderer-gone', 'clean-exit', 0)
    await vi.advanceTimersByTimeAsync(5000)
    expect([window.reloads, window.loads.length]).toEqual([5, 1])
  })
})

test('a second start brings the window forward, and reloads it only when nothing starts or works in it', async () => {
  const { runtime, state, mainWindow, window } = await openWindow({ namespace: 'blue' })
  expect(window.options.title).toBe('Vantorel Robotics [TEST · blue]')
  // Before the start is complete the window is only focused, since a load would replace the
  // start-up page.
  await mainWindow.showAgain({ started: false })
  expect([window.focused, window.loads.length]).toEqual([1, 0])
  state.holdsArms = true
  await mainWindow.showAgain({ started: true })
  expect([window.focused, window.loads.length]).toEqual([2, 0])
  state.holdsArms = false
  await mainWindow.showAgain({ started: true })
  expect([window.focused, window.loads.length]).toEqual([3, 1])
  // With no window left, a second start opens a new one instead of focusing.
  window.close()
  await mainWindow.showAgain({ started: true })
  expect(runtime.windows()).toHaveLength(1)
})

test('a start-up failure is shown in a native box when the window cannot show it', async () => {
  const { runtime, mainWindow, window, recoveryError } = await openWindow()
  // An empty detail is replaced by a general message. True means that a window is still there, not
  // that the recovery page loaded.
  expect(await mainWindow.showStartupFailureSurface('')).toBe(true)
  expect(recoveryError()).toBe('Startup failed.')
  window.close()
  // Without a window the recovery load throws, and that is what leads to the native box.
  expect(await mainWindow.showStartupFailureSurface('No browser was found.')).toBe(false)
  expect(runtime.record.errorBoxes).toEqual([{ title: 'Vantorel Robotics', text: 'No browser was found.' }])
})

test('what the page writes to its console is logged without secrets', async () => {
  const { log, window } = await openWindow()
  // The message holds a token and the source a user name; both must be gone from the log line,
  // while level and line number stay.
  window.fire('console', 'error', 'sign-in failed token=abc123', 'file:///home/ada/index.html', 7)
  expect(log).toContain(
    'renderer console level=error source=file:///home/<user>/index.html line=7 message=sign-in failed token=<redacted>',
  )
})
