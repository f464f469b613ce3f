/*
 * Brings a new workbench through the collection form to a running recording, for tests that need
 * one under way, and returns the shell, the page and a way to wait for a readout.
 */
import { type createApplication, untilReady } from './application.fixture'

/** The workbench with a recording of long episodes under way. */
export async function startRecording(application: Awaited<ReturnType<typeof createApplication>>) {
  const shell = application.start()
  const page = await shell.window()
  await untilReady(page)
  await application.backend('PATCH', '/api/preferences', { language: 'en' })
  await page.evaluate(() => {
    window.location.hash = '#/collection'
  })
  await page.reload()
  await page.getByLabel('Dataset name').fill('Noon light')
  await page.getByLabel('Task description').fill('Put the red block into the tray')
  await page.getByLabel('Episode duration').fill('600')
  await page.getByLabel('Rest duration').fill('600')
  await page.getByRole('button', { name: 'Start recording' }).click()
  // The anchors demand the whole text, so 'Recording' does not match 'Recording paused'. The state
  // goes into the pattern unescaped.
  const reads = (state: string) => page.locator('.readout', { hasText: new RegExp(`^${state}$`) }).waitFor()
  await reads('Recording')
  return { shell, page, reads }
}
