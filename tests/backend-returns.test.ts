/*
 * Kills the backend under a loaded page, restarts it through the failure screen's button, and
 * checks that the screen is built anew and that no request is sent twice.
 */
import { expect, test } from 'vitest'
import { createApplication, untilReady } from './application.fixture'

test('the backend dies under an open screen: the operator restarts it and gets one fresh screen', async () => {
  await using application = await createApplication()
  const page = await application.start().window()
  await untilReady(page)
  const screen = page.locator('.page__screen')
  await screen.waitFor()
  // A mark on the element itself: if it is still found after the restart, the old screen was kept.
  await screen.evaluate((element) => element.setAttribute('data-stale', ''))

  for (const { pid } of application.backends()) process.kill(pid, 'SIGKILL')
  const restart = page.locator('.backend-failure [data-variant="primary"]')
  await restart.waitFor()
  expect(await screen.count()).toBe(0)

  // Listening starts before the click, so that the first requests of the new screen are counted
  // too.
  const requests: string[] = []
  page.on('request', (request) => {
    // Whether an arm has begun to move is asked again and again.
    if (!request.url().endsWith('/api/actions/runtime')) requests.push(`${request.method()} ${request.url()}`)
  })
  await restart.click()
  await screen.waitFor()
  expect(await page.locator('[data-stale], .mask').count()).toBe(0)
  expect(application.backends()).toHaveLength(1)
  await page.waitForLoadState('networkidle')
  // The set drops repeats, so a method and address that occur twice make the lists differ in
  // length.
  expect(requests).toEqual([...new Set(requests)])
})
