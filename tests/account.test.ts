/*
 * Goes through a new user's first session in one test, from the choice of language to signing out.
 * Before several steps it makes a backend operation fail, checks that the user is told, and then
 * repeats the step or lets it go on. The steps build on each other: the account menu needs the
 * sign-in, which needs the approval given in a simulated browser. Addresses the application opens
 * are caught and read back through a growing list.
 */
import { expect, test } from 'vitest'
import { createApplication, eventually } from './application.fixture'
import { catchOpenedAddresses, pressInBrowser } from './operator-browser.fixture'

test('first start: language, sign-in, welcome benefit and sign-out, with a cloud that fails in between', async () => {
  await using application = await createApplication({ scenario: 'first-run' })
  const { path, opened } = catchOpenedAddresses(application.folder)
  const portal = `https://127.0.0.1:${application.port}`
  const page = await application.start({ PATH: path, WEBUI_ACCOUNT_PORTAL: portal }).window()
  // Arranges a failure for one operation, under the error name given. It has to be awaited before
  // the click that triggers the operation; the same click made again then goes through.
  const failNext = (operation: string, name: string) =>
    application.backend('POST', '/simulator/faults', { operation, effect: 'error', name })
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const told = (text: string) => page.getByText(text).first().waitFor()

  await page.getByRole('heading', { name: 'Choose your language' }).waitFor()
  await failNext('PATCH /api/preferences', 'system.request.timeout')
  await button('Continue').click()
  await page.getByRole('dialog').getByRole('alert').waitFor()
  await button('Continue').click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  expect(await page.getByRole('link', { name: 'Home' }).getAttribute('aria-current')).toBe('page')

  await button('Log in').click()
  await failNext('POST /api/cloud/auth/device/start', 'cloud.auth.device.server_error')
  await button('Open User Center').click()
  await told('User Center is temporarily unavailable.')
  // A sign-in that could not start must not send the user to the browser.
  expect(opened()).toEqual([])
  await button('Open User Center').click()
  const address = await eventually('the approval page', () => opened()[0] ?? null)
  expect(await page.getByLabel('Sign-in URL').inputValue()).toBe(address)
  // Hits the question whether the sign-in is approved while the dialog waits. The alert must not
  // end the waiting, since the approval that follows still has to arrive.
  await failNext('GET /api/cloud/auth/device/{flowId}', 'system.cloud.network_unavailable')
  await page.getByRole('dialog').getByRole('alert').waitFor()
  await pressInBrowser(address, 'Approve', 'You are signed in')
  await told('Signed in to your Vantorel account')
  const account = button('Account menu operator@simulated.example')
  await account.waitFor()

  await failNext('POST /api/account/welcome-benefit/claim', 'account.billing.unavailable')
  await button('Claim now').click()
  await told('The billing service is temporarily unavailable.')
  await button('Claim now').click()
  await told('500 credits have been added to your account.')
  await page.getByRole('dialog').waitFor({ state: 'detached' })

  for (const [menu, item] of [
    [button('Help'), 'Hardware Setup'],
    [account, 'Contact us'],
    [account, 'Visit website'],
  ] as const) {
    // The list already holds the approval page and earlier items, so a new page shows only as
    // growth, such as from 1 to 2.
    const before = opened().length
    await menu.click()
    await page.getByText(item, { exact: true }).click()
    await eventually(`the page behind "${item}"`, () => opened().length > before)
  }

  await account.click()
  await page.getByRole('menuitem', { name: 'Log out' }).click()
  // Looked up inside the dialog, as the menu has an entry of the same name.
  const logOut = page.getByRole('dialog').getByRole('button', { name: 'Log out' })
  await failNext('POST /api/cloud/auth/logout', 'system.cloud.network_unavailable')
  await logOut.click()
  await page.locator('.toast[data-tone="error"]').waitFor()
  // After the failed attempt the user is still signed in, and the dialog stays open for the second
  // click.
  expect(await account.count()).toBe(1)
  // This time the request for the current user fails, not the sign-out itself, and the sign-out
  // must succeed all the same.
  await failNext('GET /api/cloud/auth/me', 'system.cloud.network_unavailable')
  await logOut.click()
  await told('Logged out')
  await button('Log in').waitFor()
})
