/*
 * Starts arm work through the page while the simulator disturbs that start, and checks that the
 * stop still works. Each row of `WORK` names a screen, the buttons to press there and the backend
 * operation to disturb. The loop runs each row twice, with the stop pressed first before and then
 * after the work has begun, and `untilAtRest` clears the arms and the page between passes. A last
 * part leaves the screen before the late run is awaited.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { createApplication, eventually, untilReady } from './application.fixture'

/**
 * `exact` has no effect on a pattern, which therefore carries its own anchors where it needs them.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).first()

/**
 * The labels in `start` are pressed in order. The trial accepts two labels for its second button,
 * since its row is pressed twice and the text may differ once a trial has been made.
 */
const WORK = [
  {
    name: 'a run',
    screen: '#/run',
    operation: 'POST /api/runs',
    start: ['Start local inference', 'Confirm start'],
  },
  {
    name: 'a recording',
    screen: '#/collection',
    operation: 'POST /api/recordings/start',
    async prepare(page: Page) {
      await page.getByLabel('Dataset name').fill('Noon')
      await page.getByLabel('Task description').fill('Stack')
    },
    start: ['Start recording'],
  },
  {
    name: 'a replay',
    screen: '#/data?dataset_id=dataset_blocks_1',
    operation: 'POST /api/datasets/{datasetId}/replay/{episodeIndex}',
    start: ['Replay on robot', 'Confirm and start'],
  },
  {
    name: 'a trial',
    screen: '#/device',
    operation: 'POST /api/setup/verify-motion/start',
    start: [/^Teleop check/, /^(Start teleop|Teleop again)$/],
  },
  {
    name: 'a playback',
    project: 'project_wave',
    screen: '#/activity',
    operation: 'POST /api/actions/{actionId}/playback/start',
    start: ['Playback', 'Start playback'],
  },
]

test('a start that got no answer, or an error, has its stop when it takes effect, and is stopped if that was asked for', async () => {
  await using application = await createApplication()
  const ask = async (operation: string, body?: unknown) => {
    const [method, path] = operation.split(' ') as [string, string]
    return JSON.parse((await application.backend(method, path, body)).body).result
  }
  const isBusy = async () => (await ask('GET /api/actions/runtime')).busy
  const page = await application.start().window()
  await untilReady(page)
  await ask('PATCH /api/preferences', { language: 'en' })
  const stop = page.locator('.stop-button').first()

  // Rest means that the backend is idle and the page has dropped its own note of the work. A
  // missing release button counts as false after 100 ms, so the polling also ends for work that
  // asks for no release.
  async function untilAtRest(name: string) {
    const release = page.getByRole('alertdialog').getByRole('button')
    await eventually(`the end of ${name}`, async () => {
      if (await release.isEnabled({ timeout: 100 }).catch(() => false)) await release.click()
      return !(await isBusy()) && !(await page.evaluate('sessionStorage.getItem("vantorel.robotics.arms.atWork")'))
    })
  }

  async function goTo(screen: string) {
    await page.evaluate((address) => {
      window.location.hash = address
    }, screen)
  }

  for (const { name, project = 'project_blocks', screen, operation, prepare, start } of WORK) {
    await ask(`POST /api/projects/${project}/open`, {})
    async function press(fault: object) {
      // The reload drops what the page knew of the pass before. The fault is set after it and
      // before the buttons are pressed, so that it meets this start.
      await page.reload()
      await untilReady(page)
      await goTo(screen)
      await prepare?.(page)
      await ask('POST /simulator/faults', { operation, effect: 'after', ...fault })
      for (const label of start) await button(page, label).click()
    }

    await press({ ms: 4000 })
    // This is the only press of the stop in this pass. Once the work is seen to begin, it must end
    // or show its release dialog within 6 seconds without another press.
    await stop.click()
    await eventually(`${name} to begin`, isBusy, 15_000)
    const began = performance.now()
    await eventually(
      `the stop of ${name}`,
      async () => !(await isBusy()) || (await page.getByRole('alertdialog').isVisible()),
    )
    expect(performance.now() - began, name).toBeLessThan(6000)
    await untilAtRest(name)
    // What was tried wants to be judged.
    if (operation.includes('verify-motion')) await button(page, /Confirm teleop is normal/).click()

    // This time the fault carries an error name, and the stop is pressed only when the work has
    // begun and the button has appeared.
    await press({ ms: 2000, name: 'system.unknown' })
    await eventually(`${name} to begin`, isBusy, 15_000)
    await stop.waitFor({ timeout: 5000 })
    await stop.click()
    await untilAtRest(name)
  }

  // Nobody is held for a start of which nothing is heard, and whoever has gone Home is no less safe.
  await ask('POST /api/projects/project_blocks/open', {})
  await page.reload()
  await untilReady(page)
  await goTo('#/run')
  await ask('POST /simulator/faults', { operation: 'POST /api/runs', effect: 'after', ms: 14_000 })
  await button(page, 'Start local inference').click()
  await button(page, 'Confirm start').click()
  await page.getByRole('link', { name: 'Home' }).click()
  await button(page, 'Stop and leave').click()
  // The page has to reach Home first. The run is awaited after that, and its dialog must appear
  // there within 6 seconds.
  await eventually('the way Home', () => page.evaluate('location.hash === "#/overview"'))
  await eventually('a late run', isBusy)
  await page.getByRole('alertdialog').waitFor({ timeout: 6000 })
  await untilAtRest('a late run')
}, 300_000)
