/*
 * Loads the two static pages from disk in a browser and reads back what a person would see. One
 * browser and one page are opened before the tests and shared by both. The start-up page is driven
 * by calling its global status function, the recovery page by its query string and by a fake
 * bridge object on window.
 */
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { type Browser, chromium, type Page } from 'playwright'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { findBrowser } from '../scripts/find-browser.mjs'

let browser: Browser
let page: Page
beforeAll(async () => {
  browser = await chromium.launch({ executablePath: findBrowser()!, chromiumSandbox: false })
  page = await browser.newPage()
}, 30_000)
afterAll(() => browser.close())

const address = (name: string) => pathToFileURL(join(import.meta.dirname, 'pages', name)).href
const text = (selector: string) => page.locator(selector).textContent()

test('the start-up page shows what it is told, and keeps what it is not', async () => {
  // Fake time makes the elapsed display exact: 65 minutes and 7 seconds are run in one step below,
  // and the minutes go past 59 instead of turning into hours.
  await page.clock.install({ time: 0 })
  await page.clock.pauseAt(1000)
  await page.goto(address('startup.html'))
  const tell = (record: object) => page.evaluate(`setShellStartupStatus(${JSON.stringify(record)})`)
  const shown = async () => [await text('#message'), await text('#counter'), await text('#detail')]
  const first = ['正在检查本地版本…', '启动进度 8%', '首次启动可能需要几分钟，请勿关闭应用。']
  expect(await shown()).toEqual(first)
  // None of these three values fits its field, so the first texts must remain.
  await tell({ message: '', progress: null, detail: 5 })
  expect(await shown()).toEqual(first)
  await tell({ message: '<b>', progress: 150, detail: '' })
  expect(await shown()).toEqual(['<b>', '启动进度 100%', ''])
  await page.clock.runFor(65 * 60_000 + 7_000)
  expect(await text('#elapsed')).toBe('已耗时 65:07')
})

test('the recovery page explains the failure, and its self-check points at the steps that help', async () => {
  await page.goto(address('recovery.html'))
  expect(await text('#details')).toBe('Product Release state is unavailable.')
  expect(await page.locator('button:visible').count()).toBe(0)
  const warning = page.getByText('Stop it at the device itself.')
  expect(await warning.isVisible()).toBe(false)
  // The mere presence of arms counts, even with no value.
  await page.goto(`${address('recovery.html')}?error=crashed&arms=`)
  expect(await warning.isVisible()).toBe(true)

  // Takes effect at the next load, before the page's own script looks for the bridge. The fourth
  // self-check finds no answer left and is rejected.
  await page.addInitScript(`
    const answers = [{ verdict: 'binary_blocked' }, { verdict: 'binary_missing' }, {}]
    window.webui = {
      diagnoseProductRecovery: async () => answers.shift() ?? Promise.reject(new Error('gone')),
      revealDesktopLog: async () => ({ ok: false }),
    }`)
  await page.goto(`${address('recovery.html')}?${new URLSearchParams({ error: 'first\n\n<i>second</i>' })}`)
  expect(await text('#details')).toBe('first\n\n<i>second</i>')

  const steps = [['step-reinstall', 'step-antivirus'], ['step-reinstall'], [], []]
  const results = ['cannot execute', 'file is missing', 'Self-check could not run: unknown error', 'not run: gone']
  for (const [index, result] of results.entries()) {
    await page.locator('#self-check').click()
    // The page sets the highlights before the result text, so once the text shows they are
    // settled.
    await page.locator('#result', { hasText: result }).waitFor()
    expect(await page.locator('[data-highlighted]').evaluateAll((items) => items.map(({ id }) => id))).toEqual(
      steps[index],
    )
  }
  await page.locator('#open-log').click()
  await page.locator('#result', { hasText: 'The log file is not available yet.' }).waitFor()
})
