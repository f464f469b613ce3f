/*
 * Lets axe-core examine the interface in the states a user can bring it to, and expects no
 * violations. The first test looks at the kit page, the second walks through the screens of three
 * projects, and the others press their way through device setup, a recording and a run. Each of
 * those gathers its findings in a list and compares it with an empty one at the end, so a single
 * failure names the broken places of all the states visited.
 */
import axe from 'axe-core'
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { createApplication, untilReady } from './application.fixture'
import { openKit } from './kit/open-kit.fixture'
import { startRecording } from './start-recording.fixture'

const { browser, address } = await openKit()

/** What axe-core finds wrong on the page: the rule, and where it is broken. */
async function violations(page: Page) {
  // The source defines axe on the page's window, which is lost with each page load, so it is put
  // in again before each examination.
  await page.evaluate(axe.source)
  return page.evaluate(async () => {
    const { violations } = await (window as unknown as { axe: typeof axe }).axe.run()
    // Only text leaves the browser, one line per rule, such as "color-contrast: .title, .hint" for
    // two places.
    return violations.map(({ id, nodes }) => `${id}: ${nodes.map(({ target }) => target.join(' ')).join(', ')}`)
  })
}

test('every piece of the interface has its name, role and contrast', async () => {
  const page = await browser.newPage({ reducedMotion: 'reduce' })
  for (const query of ['', '?dialog=delete']) {
    await page.goto(`${address}${query}`)
    await page.getByRole('heading').first().waitFor()
    // The query stands on both sides so that a failure shows which variant of the page it belongs
    // to.
    expect({ query, found: await violations(page) }).toEqual({ query, found: [] })
  }
})

test.each([
  // With the screens that have no tab of their own.
  { project: 'project_blocks', others: ['#/overview', '#/project', '#/settings', '#/collection'] },
  { project: 'project_wave', others: [] },
  { project: 'project_sorting', others: [] },
])('every screen of $project does, too', async ({ project, others }) => {
  await using application = await createApplication()
  const page = await application.start().window()
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await untilReady(page)
  await application.backend('POST', `/api/projects/${project}/open`, {})
  await page.evaluate(() => {
    window.location.hash = '#/workspace'
  })
  // Changing the hash loads nothing by itself; the reload makes the page start anew with the
  // project that the backend has just opened.
  await page.reload()
  await page.locator('.workflow-tabs[aria-busy="false"]').waitFor()
  const tabs = page.locator('.workflow-tabs a')
  const found: string[] = []
  // The addresses of the tabs are read once, before the first change of screen, so the loop does
  // not depend on tabs being drawn again.
  for (const screen of [
    ...(await tabs.evaluateAll((links) => links.map((link) => link.getAttribute('href')!))),
    ...others,
  ]) {
    await page.evaluate((hash) => {
      window.location.hash = hash
    }, screen)
    await page.locator('.page:not([inert]) h1').waitFor()
    await page.waitForTimeout(1000) // Its records come a moment later.
    // Shows that the application stayed on the screen asked for; otherwise another one would be
    // examined under its name.
    expect(page.url()).toContain(screen)
    found.push(...(await violations(page)).map((violation) => `${screen}: ${violation}`))
  }
  expect(found).toEqual([])
})

/** The screen with its texts in English, for somebody who presses its buttons and looks at what stands there then. */
async function openScreen(application: Awaited<ReturnType<typeof createApplication>>, screen: string) {
  const page = await application.start().window()
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await untilReady(page)
  await application.backend('PATCH', '/api/preferences', { language: 'en' })
  await page.evaluate((hash) => {
    window.location.hash = hash
  }, screen)
  // Needed for both the language and the hash set above: the page starts again with them.
  await page.reload()
  return { page, ...lookingAt(page) }
}

/**
 * The list is shared: look adds to the same array that the caller holds as found, so it is to be
 * compared after the last look.
 */
function lookingAt(page: Page) {
  const found: string[] = []
  return {
    found,
    // Matches enabled buttons only, so a press waits until the step before has made its button
    // usable.
    press: (name: string | RegExp) => page.getByRole('button', { name, disabled: false }).click(),
    async look(at: string) {
      // The text marks the state to be examined; without this wait the previous one could be
      // measured under the new name.
      await page.getByText(at, { exact: true }).first().waitFor()
      found.push(...(await violations(page)).map((violation) => `${at}: ${violation}`))
    },
  }
}

test('so does the device setup while the arms move', async () => {
  await using application = await createApplication()
  const { page, found, press, look } = await openScreen(application, '#/device')
  await press(/^Teleop check/)
  await press('Teleop again')
  await look('Teleop running')
  await press('Stop teleop')
  await press('Arm is home, confirm release')
  await look('Confirm teleop is normal')
  await press(/^Normal/)
  await press(/^Calibration/)
  await press('Recalibrate')
  await page.getByRole('checkbox').check()
  await press('Start calibration')
  await look('Scanning')
  await press('Stop')
  expect(found).toEqual([])
})

test('so does a recording', async () => {
  await using application = await createApplication()
  const { page } = await startRecording(application)
  // The page comes from the recording fixture, already in the state wanted, so openScreen with its
  // change of screen and reload is left out.
  const { found, look } = lookingAt(page)
  await look('Recording')
  expect(found).toEqual([])
})

test('so does a run, and its question for the release of the arm', async () => {
  await using application = await createApplication({ scenario: 'signed-in' })
  const { found, press, look } = await openScreen(application, '#/run')
  await press('Cloud inference')
  await press('Start cloud inference')
  await look('Confirm start')
  await press('Confirm start')
  await look('Running')
  await press('Stop')
  await look('Arm is home, confirm release')
  expect(found).toEqual([])
})
