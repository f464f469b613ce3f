/*
 * Checks that what is changed in the settings lasts on disk, across an orderly restart and across
 * a killed shell. openSoftwareSettings starts a new shell on the same application folder each
 * time, so a second call sees what the first one left. The cleanup tests look past the page, at
 * the folders and processes themselves, because a button alone does not prove that files were
 * moved or a worker has ended.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createApplication, eventually, untilReady } from './application.fixture'

async function openSoftwareSettings(application: Awaited<ReturnType<typeof createApplication>>) {
  const shell = application.start()
  const page = await shell.window()
  await untilReady(page)
  await page.evaluate('window.webuiDebug.showAdvancedSettings()')
  await page.getByRole('link', { name: 'Settings', exact: true }).click()
  await page.getByRole('button', { name: 'Software settings' }).click()
  return { shell, page }
}

test('a preference outlives a restart, and a cleanup frees what it said and can be taken back', async () => {
  await using application = await createApplication({ scenario: 'signed-in' })
  const place = (...path: string[]) => join(application.folder, 'd', 'Vantorel Robotics', ...path)

  const first = await openSoftwareSettings(application)
  await first.page.getByText('Advanced software & accessory settings').click()
  const autoDownload = first.page.getByRole('switch')
  expect(await autoDownload.isChecked()).toBe(true)
  await autoDownload.click()
  // The switch changes before the backend has necessarily stored it. Without this wait the shell
  // could be ended too early, and the restart would show the old value.
  await eventually('the saved preference', async () =>
    (await application.backend('GET', '/api/preferences')).body.includes('"auto_download_cloud_assets":false'),
  )
  first.shell.kill('SIGTERM')
  await first.shell.exited

  const { page } = await openSoftwareSettings(application)
  await page.getByText('Advanced software & accessory settings').click()
  expect(await page.getByRole('switch').isChecked()).toBe(false)

  // Reads the folder at each call, so the same function serves before the cleanup, after it and
  // after the restore.
  const reports = () => readdirSync(place('diagnostics')).filter((name) => name.startsWith('simulated-report'))
  const before = reports()
  expect(before).toHaveLength(3)
  await page.getByRole('button', { name: 'Storage', exact: true }).click()
  await page.getByRole('button', { name: 'Preview cleanup' }).click()
  await page.getByText('10 MiB ·').first().waitFor()
  // A preview only counts: the reports must still be there, name by name.
  expect(reports()).toEqual(before)
  await page.getByRole('button', { name: 'Review and execute' }).click()
  await page.getByRole('button', { name: 'Confirm and execute' }).click()

  // The backend ends and returns twice; the screen shows how far the cleanup is each time.
  const restore = page.getByRole('button', { name: 'Restore', exact: true })
  await restore.waitFor({ timeout: 60_000 })
  expect(reports()).toEqual([])
  const [record] = readdirSync(place('state', 'storage-transactions'))
  const transaction = readFileSync(place('state', 'storage-transactions', record!, 'transaction.json'), 'utf8')
  // 10 * 1024 ** 2 is 10485760 bytes, the 10 MiB that the preview announced.
  expect(JSON.parse(transaction).copied_bytes).toBeGreaterThanOrEqual(10 * 1024 ** 2)

  // The restore button can be there before the cleanup has let go of its last lease, so the click
  // waits for an empty lease folder and a page that is ready again.
  await eventually('the end of the cleanup', () => readdirSync(place('state', 'storage-leases')).length === 0)
  await untilReady(page)
  await restore.click()
  await eventually('the restored files', () => reports().length === 3)
  // The count was awaited above; this also makes sure that a file came back under its old name.
  expect(existsSync(place('diagnostics', before[0]!))).toBe(true)
}, 180_000)

test('a cleanup ends with a killed shell, and the next one can go on with it', async () => {
  // Slow steps keep the cleanup in its copying phase long enough to be seen and killed there.
  await using application = await createApplication({ environment: { SIMULATED_STORAGE_STEP_MS: '3000' } })
  const workers = () => application.processes().filter(({ command }) => command.includes('backend.storage.worker'))
  const { shell, page } = await openSoftwareSettings(application)
  await page.getByRole('button', { name: 'Storage', exact: true }).click()
  await page.getByRole('button', { name: 'Preview cleanup' }).click()
  await page.getByRole('button', { name: 'Review and execute' }).click()
  await page.getByRole('button', { name: 'Confirm and execute' }).click()
  await page.getByText('copying', { exact: true }).waitFor()
  // Without a worker seen alive here, the wait for none below would pass even if none had ever
  // started.
  expect(workers()).not.toEqual([])
  shell.kill('SIGKILL')
  // The worker has to notice the death of its shell by itself, within 3000 ms.
  await eventually('its end', () => workers().length === 0, 3000)

  const next = await openSoftwareSettings(application)
  await next.page.getByRole('button', { name: 'Storage', exact: true }).click()
  await next.page.getByText('The cleanup was interrupted.').waitFor()
  // The restore button appears after a finished cleanup, so waiting for it shows that the resumed
  // one got to its end.
  await next.page.getByRole('button', { name: 'Resume', exact: true }).click()
  await next.page.getByRole('button', { name: 'Restore', exact: true }).waitFor({ timeout: 60_000 })
}, 180_000)
