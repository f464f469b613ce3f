/*
 * Buys credits from the settings screen, pays on the page whose address the shell opened, and
 * downloads the invoice. The balance is checked before and after the payment, so that credits do
 * not appear while it is still open. The account portal is set to the simulated backend's own
 * port, and opened addresses are caught through a changed PATH.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createApplication, eventually, untilReady } from './application.fixture'
import { catchOpenedAddresses, pressInBrowser } from './operator-browser.fixture'

test('credits are bought, paid in the browser, and there, with their invoice', async () => {
  await using application = await createApplication({ scenario: 'signed-in' })
  const { path, opened } = catchOpenedAddresses(application.folder)
  const portal = `https://127.0.0.1:${application.port}`
  const page = await application.start({ PATH: path, WEBUI_ACCOUNT_PORTAL: portal }).window()
  await untilReady(page)
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const balance = (credits: string) => page.locator('.billing-balance').getByText(credits)

  await page.getByRole('link', { name: 'Settings' }).click()
  await balance('2,000 credits').waitFor()
  await button('Buy · Starter').click()
  await page.getByRole('checkbox').check()
  await button('Continue to secure payment').click()
  await page.getByText('Waiting for payment…').waitFor()
  const address = await eventually('the payment page', () => opened()[0] ?? null)
  // Counted without waiting, because the old balance must still be there at this moment.
  expect(await balance('2,000 credits').count()).toBe(1)

  await pressInBrowser(address, 'Pay (simulated)', 'Paid (simulated)')
  await balance('3,000 credits').waitFor()
  await page.getByRole('dialog').waitFor({ state: 'detached' })

  const downloads = join(application.folder, 'downloads')
  const browser = await page.context().newCDPSession(page)
  await browser.send('Browser.setDownloadBehavior', { behavior: 'allow', downloadPath: downloads })
  await page.getByRole('tab', { name: 'Transaction history' }).click()
  await button('Download invoice').first().click()
  await page.getByText('Invoice download opened').waitFor()
  const [invoice] = await eventually('the invoice', () => {
    // The folder may not exist before the first download, and listing it would then throw, so its
    // parent is asked first.
    const files = readdirSync(application.folder).includes('downloads') ? readdirSync(downloads) : []
    // Gives false until a finished text file is there, which makes the helper look again; a
    // download under way can carry another ending.
    return files.some((file) => file.endsWith('.txt')) && files
  })
  // The s flag lets the dot cross line breaks, as the heading and the amount may be on different
  // lines.
  expect(readFileSync(join(downloads, invoice!), 'utf8')).toMatch(/SIMULATED INVOICE.*USD 1\.49/s)
  // Read at the end, so that the log covers the payment as well as the invoice.
  expect(application.mainLog()).not.toMatch(/simulated-checkout|SR20/)
})
