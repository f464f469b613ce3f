/*
 * Walks through the device screen from calibration to a passed teleop trial, pressing what an
 * operator would press. Before several steps `answersLate` delays one backend operation, so the
 * page has to bear the time in which it knows no outcome. After important steps the backend is
 * asked as well, which shows that the page and the arms agree.
 */
import { expect, test } from 'vitest'
import { createApplication, reloadBesideArms, untilReady } from './application.fixture'

test('arms are calibrated, tried, stopped above a dialog and released, with a backend that answers late', async () => {
  await using application = await createApplication({ scenario: 'k330-on-can' })
  const ask = async (method: string, path: string, body?: unknown) =>
    JSON.parse((await application.backend(method, path, body)).body).result
  // Call it just before the click that sends the operation, so the delay meets that request.
  const answersLate = (operation: string, ms = 800) =>
    ask('POST', '/simulator/faults', { operation, effect: 'delay', ms })
  const shell = application.start()
  const page = await shell.window()
  await untilReady(page)
  await ask('PATCH', '/api/preferences', { language: 'en' })
  await page.evaluate('location.hash = "#/device"')
  await page.reload()
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
  // Reads the state from the readout only, since the same words may stand elsewhere on the page.
  const state = (text: string) => page.locator('.readout').getByText(text, { exact: true }).waitFor()

  await button(/^Calibration/).click()
  await button('Recalibrate').click()
  // The stop reaches a job whose start the backend has not answered yet.
  await answersLate('POST /api/calibration/start')
  await button('Start calibration').click()
  await state('Preparing')
  await button('Stop').click()
  await page.getByText('Calibration was stopped. Check the arm pose before starting again.').waitFor()
  // The page's message is not enough: the backend must have no calibration left, or the next start
  // would meet the old one.
  expect((await ask('GET', '/api/calibration/active')).job).toBeNull()

  await button('Start calibration').click()
  await answersLate('POST /api/calibration/{jobId}/next')
  await button('Confirm and continue').click()
  await page.getByText('Move the follower arm to the mechanical-zero pose').waitFor()
  await button('Confirm and continue').click()
  await state('Calibration complete')
  await button('Next').click()

  await answersLate('POST /api/setup/verify-motion/start')
  await button('Start teleop').click()
  await button('Confirm zero and start teleop').click()
  await state('Teleop running')
  // A page that was loaded anew finds the arms as they are.
  await reloadBesideArms(page)
  await state('Teleop running')
  // Trying to leave opens a dialog while the arm moves, and the stop has to be reachable above it.
  await page.getByRole('link', { name: 'Home' }).click()
  await page.getByRole('heading', { name: 'Leave this page?' }).waitFor()
  await answersLate('POST /api/setup/verify-motion/{verificationId}/stop')
  await button('Stop teleop').click()
  const release = button('Arm is home, confirm release')
  await release.waitFor()
  // Stopping does not let go of the arm. It is held until the operator confirms that it is home,
  // so `released` is still false here.
  expect(await ask('GET', '/api/setup/verify-motion/active')).toMatchObject({ status: 'damped_hold', released: false })
  await answersLate('POST /api/setup/verify-motion/{verificationId}/confirm-release')
  await release.click()

  await button(/Confirm teleop is normal/).click()
  await state('Teleop verification passed')
  expect((await ask('GET', '/api/setup')).readiness.teleop).toBe(true)
  await button('Next').click()
  // Waits for an enabled button, as the next step opens only once teleop counts as ready.
  await page.getByRole('button', { name: /Bind cameras/, disabled: false }).waitFor()
}, 120_000) // It waits for what real arms take their time for.
