/*
 * Runs the shell with its browser and backend, ends them in different ways and checks what
 * survives. `pressClose` asks for a close that the page may refuse, while signals go straight to
 * the processes. During a recording or a local training the first close is answered with a notice
 * and a later one goes through. The exit code and the list of remaining processes then tell
 * whether the shut-down was complete.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { createApplication, eventually, untilReady } from './application.fixture'
import { startRecording } from './start-recording.fixture'

/** As the button in the window's frame does. */
const pressClose = (page: Page) => page.close({ runBeforeUnload: true }).catch(() => {})
/**
 * Sets the guard straight from the page, so a test can have it active without any recording.
 */
const armGuard = (page: Page) => page.evaluate('webui.setQuitGuard({ active: true, reason: "recording" })')

test('while a recording has the arm the page stays: no reload, no first close, and a lost window opens again', async () => {
  await using application = await createApplication()
  const { shell, page } = await startRecording(application)
  const stop = (window: Page) => window.locator('.stop-button').waitFor()
  // The mark lives on the `window` object and would be gone in a new document. Finding it again
  // below proves that the reload did not happen.
  await page.evaluate('window.first = true, location.reload()')
  // Whoever drove the page waits for the new document for ever.
  const same = await shell.window()
  await same.locator('.toast', { hasText: 'The page is not reloaded' }).waitFor()
  expect(await same.evaluate('window.first')).toBe(true)
  await pressClose(same)
  await same.locator('.toast', { hasText: '(collection task). Quit again' }).waitFor()

  const browser = () => application.processes().find(({ command }) => command.includes('--app='))?.pid
  const lost = browser()!
  const [backend] = application.backends()
  // The backend is frozen before the browser is killed, so the next window opens while nothing
  // answers and has to show its warning. Only after SIGCONT can it learn of the recording and
  // offer the stop.
  process.kill(backend!.pid, 'SIGSTOP')
  process.kill(lost, 'SIGKILL')
  // Between the two browsers there is no process and `browser()` gives undefined. Falling back to
  // `lost` makes that count as not yet, so only a different process id ends the wait.
  await eventually('another browser', () => (browser() ?? lost) !== lost)
  const again = await shell.window()
  await again.locator('.arms-notice[data-tone=bad]').waitFor()
  process.kill(backend!.pid, 'SIGCONT')
  await stop(again)
  // The recording went on in the same backend; no second one was started beside it.
  expect(application.backends()).toHaveLength(1)

  // The notice shown in the lost window does not count for this one, which has to warn again
  // before it closes.
  await pressClose(again)
  await again.locator('.toast', { hasText: 'Quit again' }).waitFor()
  await again.waitForTimeout(700) // To be read.
  await pressClose(again)
  expect(await shell.exited).toBe(0)
  expect(application.processes()).toEqual([])
})

test('a killed shell takes along what moves the arm', async () => {
  await using application = await createApplication()
  const { shell } = await startRecording(application)
  // SIGKILL cannot be caught, so the shell gets no chance to clean up. The other processes have to
  // end without its help.
  shell.kill('SIGKILL')
  await eventually('the end of backend and browser', () => application.processes().length === 0)
})

test('a backend that will not stop, a late guard and every other way to quit end in one shut-down', async () => {
  await using application = await createApplication({
    environment: { SIMULATOR_START_FAULTS: JSON.stringify({ ignoresStop: true }) },
  })
  const shell = application.start()
  const page = await shell.window()
  await untilReady(page)
  await pressClose(page)
  // The guard and the two further requests to quit must come after the shut-down has begun, so its
  // first signal is awaited in the log.
  await application.logged('sending SIGTERM to backend')
  await page.locator('.mask').waitFor()
  await armGuard(page)
  await pressClose(page)
  shell.kill('SIGTERM')
  expect(await shell.exited).toBe(0)
  expect(application.processes()).toEqual([])
  const log = application.mainLog()
  // Three requests to quit were made, two closes and one SIGTERM, yet each step may be logged once
  // only.
  expect(log.match(/sending SIGTERM to backend/g)).toHaveLength(1)
  expect(log.match(/proceeding with app quit/g)).toHaveLength(1)
  expect(log).not.toContain('quit blocked')
})

test('a training on this computer, which ends with its backend, is lost only to whoever insists', async () => {
  await using application = await createApplication()
  const shell = application.start()
  const page = await shell.window()
  await untilReady(page)
  await application.backend('PATCH', '/api/preferences', { language: 'en' })
  await page.reload()
  const training = { dataset_id: 'dataset_blocks_1', policy_type: 'act', train_steps: 100_000 }
  await application.backend('POST', '/api/local/train-jobs', training)
  await page.getByRole('link', { name: 'Settings' }).waitFor()
  const trainings = async () => JSON.parse((await application.backend('GET', '/api/local/train-jobs')).body).result
  // The training may still be preparing or already running when it is asked for, and both count as
  // under way.
  const underWay = expect.stringMatching(/^(preparing|running)$/)

  await pressClose(page)
  await page.locator('.toast', { hasText: 'A training on this computer is still running' }).waitFor()
  expect(await trainings()).toContainEqual(expect.objectContaining({ train_steps: 100_000, status: underWay }))
  await page.waitForTimeout(700) // To be read.
  await pressClose(page)
  expect(await shell.exited).toBe(0)

  // The second start uses the same application, so its backend finds the training left by the
  // first and has to list it as stopped.
  await untilReady(await application.start().window())
  const lost = expect.objectContaining({ train_steps: 100_000, status: 'stopped' })
  await expect.poll(trainings, { timeout: 5000 }).toContainEqual(lost)
})
