/*
 * Puts arm work under way, takes the page away by reload, sign-out or crash, and checks that a
 * stop is there again. `open` starts an application and hands out helpers bound to it, while the
 * test that called it disposes of the application. In the first two tests the work is started
 * straight at the backend, so the page has not seen it begin. `crash` returns the page that
 * follows, and the old `page` is of no use after it.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { createApplication, eventually, lengthenEpisodes, untilReady } from './application.fixture'

const stop = (page: Page) => page.locator('.stop-button')

async function open(scenario: string) {
  const application = await createApplication({ scenario })
  const ask = async (operation: string, body?: unknown) => {
    const [method, path] = operation.split(' ') as [string, string]
    const { code, result, detail } = JSON.parse((await application.backend(method, path, body)).body)
    // A refused request ends the test here with its operation and detail, instead of failing later
    // on a missing result.
    if (code !== 200) throw new Error(`${operation}: ${JSON.stringify(detail)}`)
    return result
  }
  const shell = application.start()
  const page = await shell.window()
  await untilReady(page)
  await ask('PATCH /api/preferences', { language: 'en' })
  const startRun = async () => {
    const [{ model_id }] = await ask('GET /api/models')
    return ask('POST /api/runs', { model_id, task_text: 'Stack', run_backend: 'local_inference' })
  }
  // Counts the pages loaded so far from the log. Without a match this would throw, so it may be
  // called only once a first page has loaded.
  const pages = () => application.mainLog().match(/finished loading frontend/g)!.length
  /** Gives the page that takes its place. */
  const crash = async () => {
    // The count is taken before the crash. With one page loaded so far, the wait ends when the log
    // shows a second.
    const pagesBefore = pages()
    const session = await page.context().newCDPSession(page)
    session.send('Page.crash').catch(() => {}) // Nobody is left to answer.
    await eventually('another page', () => pages() > pagesBefore)
    return shell.window()
  }
  return { application, ask, page, startRun, crash }
}

test('whatever has the arms, a page that is loaded shows its stop', async () => {
  const { application, ask, page, startRun } = await open('established')
  await using _ = application
  await lengthenEpisodes(application)
  const [{ dataset_id }] = await ask('GET /api/datasets')
  const [{ action_id }] = await ask('GET /api/actions')
  // Two episodes of 600 seconds keep the recording going far longer than the page needs to reload
  // and show its stop.
  const recording = { dataset_name: 'Noon', task_text: 'Stack', num_episodes: 2, episode_duration_s: 600 }
  /** Only these are asked for their zero positions, and can carry their own weight. */
  const changeToDmArms = async () => {
    // These two types are laid over each setup, and its other fields stay as they were.
    const dmArms = { robot_type: 'halvek_k330_dm_follower', leader_type: 'polvo_arm_q57_leader' }
    const { setups } = await ask('GET /simulator/world')
    await ask('PATCH /simulator/world', { setups: setups.map((setup: object) => ({ ...setup, ...dmArms })) })
  }
  // The order matters for the last two entries: session zero changes the arms first, and gravity
  // compensation relies on that change.
  const work = [
    { screen: '#/device', start: () => ask('POST /api/calibration/start', {}) },
    { screen: '#/device', start: () => ask('POST /api/setup/verify-motion/start', { fps: 30 }) },
    { screen: '#/collection', start: () => ask('POST /api/recordings/start', recording) },
    { screen: '#/data', start: () => ask(`POST /api/datasets/${dataset_id}/replay/0`) },
    { screen: '#/run', start: startRun },
    { screen: '#/activity', start: () => ask(`POST /api/actions/${action_id}/playback/start`, { mode: 'continuous' }) },
    {
      screen: '#/device',
      start: async () => {
        await changeToDmArms()
        await ask('POST /api/setup/session-zero/start', { scope: 'verify_motion' })
      },
    },
    { screen: '#/device', start: () => ask('POST /api/setup/gravity-compensation/start', {}) },
  ]
  for (const { screen, start } of work) {
    // Settings is none of the expected screens, so being on the right one after the reload proves
    // that the page went there by itself.
    await page.evaluate('location.hash = "#/settings"')
    await page.getByRole('heading', { name: 'Settings', level: 1 }).waitFor()
    await start()
    await page.reload()
    await untilReady(page)
    await eventually(`the screen ${screen}`, () => page.evaluate(`location.hash === "${screen}"`))
    await stop(page).waitFor()
    await stop(page).click()
    const release = page.getByRole('alertdialog').getByRole('button')
    // The work is over when the page has dropped its note of it. Until then a release button is
    // pressed whenever one is enabled, and a missing one only means another round.
    await eventually(`the end of the work at ${screen}`, async () => {
      if (await release.isEnabled({ timeout: 100 }).catch(() => false)) await release.click()
      return !(await page.evaluate('sessionStorage.getItem("vantorel.robotics.arms.atWork")'))
    })
  }
})

test('neither a sign-out nor a crash of the page takes the stop away, and a dead backend is said to be one', async () => {
  const { application, ask, page, startRun, crash } = await open('signed-in')
  await using _ = application
  await startRun()
  await page.reload()
  await stop(page).waitFor()
  // Marks this very element. A stop that was removed and drawn again during the sign-out would
  // lack the attribute, and the check below would fail.
  await stop(page).evaluate((element) => element.setAttribute('data-first', ''))
  await page.getByRole('button', { name: /^Account/ }).click()
  await page.getByRole('menuitem', { name: 'Log out' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Log out' }).click()
  await page.getByRole('button', { name: 'Log in' }).waitFor()
  expect(await page.locator('[data-first]').isVisible()).toBe(true)

  const again = await crash()
  await stop(again).waitFor()

  // Without a backend nobody can tell whether the arm has stopped, so the warning must appear and
  // the last entry of the quit guard must still be active.
  for (const { pid } of application.backends()) process.kill(pid, 'SIGKILL')
  const warning = again.getByText('An arm was at work and may still move. Stop it at the device itself.')
  await warning.waitFor()
  expect(
    application
      .mainLog()
      .match(/quit guard updated active=\w+/g)
      ?.at(-1),
  ).toContain('true')
  again.close({ runBeforeUnload: true }).catch(() => {}) // As the button in the window's frame does.
  await again.locator('.toast', { hasText: 'An arm was at work and may still move. Quit again' }).waitFor()
  await again.getByRole('button', { name: 'Restart local service' }).click()
  await again.locator('.page__screen').waitFor()
  await warning.waitFor({ state: 'detached' })
  // The run was cut off with its backend, so the restarted one has to report it as failed.
  const [{ status }] = await ask('GET /api/runs')
  expect(status).toBe('failed')
  // Only the newest guard entry counts, as older ones with `active=false` may stand before it. An
  // empty text stands in when there is none and does not match.
  await eventually('a window that may close', () =>
    /active=false[^\n]*\n*$/.test(
      application
        .mainLog()
        .match(/quit guard updated.*/g)
        ?.at(-1) ?? '',
    ),
  )
})

test('a start that takes effect only after its page has crashed has its stop', async () => {
  const { application, ask, page, crash } = await open('established')
  await using _ = application
  await page.evaluate('location.hash = "#/device"')
  await page.getByRole('button', { name: /^Teleop check/ }).click()
  await ask('POST /simulator/faults', { operation: 'POST /api/setup/verify-motion/start', effect: 'delay', ms: 5000 })
  // The wait is set up before the click so that the request cannot be missed. The page may crash
  // only after sending it, or there would be no start to take effect.
  const sent = page.waitForRequest((request) => request.url().endsWith('/verify-motion/start'))
  await page.getByRole('button', { name: 'Teleop again' }).click()
  await sent
  const again = await crash()
  // The new page shows its ordinary screen first. The stop has to follow when the start, held back
  // for 5 seconds, takes effect.
  await again.getByRole('button', { name: /^Teleop check/ }).waitFor()
  await stop(again).waitFor()
})
