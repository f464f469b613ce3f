/*
 * Follows one policy run from its start in the cloud to the release of the arm, while the
 * simulator disturbs the connection on the way. Two views are compared throughout: what the page
 * says, and the run as the backend reports it. Faults are set just before the step they should
 * hit, and the simulator's list of requests settles at the end how often a stop was sent.
 */
import { expect, test } from 'vitest'
import { createApplication, reloadBesideArms, untilReady } from './application.fixture'

test('a policy moves the arm: its channel is cut, it is stopped over a dialog and released, and not stopped twice', async () => {
  await using application = await createApplication({ scenario: 'signed-in' })
  const ask = async (method: string, path: string, body?: unknown) =>
    JSON.parse((await application.backend(method, path, body)).body).result
  const fault = (operation: string, effect: object) =>
    ask('POST', '/simulator/faults', { operation, times: 0, ...effect })
  // Takes the first run in the list, read anew at each call.
  const run = async () => (await ask('GET', '/api/runs'))[0]
  const page = await application.start().window()
  await untilReady(page)
  await ask('PATCH', '/api/preferences', { language: 'en' })
  await page.evaluate('location.hash = "#/run"')
  await page.reload()
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const state = (text: string) => page.locator('.readout').getByText(text, { exact: true }).waitFor()

  await state('Ready to run')
  // What was trained on this computer is offered to run on it.
  await button('Cloud inference').click()
  await button('Start cloud inference').click()
  await button('Confirm start').click()
  await state('Running')
  expect(await run()).toMatchObject({ run_backend: 'cloud_inference', inference_deployment_status: 'RUNNING' })

  // Losing the live channel says nothing about the arm, so the page must report the trouble and
  // still show the run as running.
  await fault('GET /ws/runs/{id}', { effect: 'drop' })
  await page.getByText('The local backend is unavailable', { exact: false }).first().waitFor()
  await state('Running')
  // The answer comes long after the arm has stopped.
  await fault('POST /api/runs/{runId}/stop', { effect: 'delay', ms: 2000 })
  await page.getByRole('link', { name: 'Home' }).click()
  await page.getByRole('heading', { name: 'Leave this page?' }).waitFor()
  await button('Stop').click()
  const release = button('Arm is home, confirm release')
  await release.waitFor()
  // Stopping and releasing are two steps: after the stop the run is held with released false, and
  // only the operator's confirmation turns it into 'stopped'.
  expect(await run()).toMatchObject({ status: 'damped_hold', released: false })
  // count does not wait, so this looks at the page as it is now, with the release button already
  // showing.
  expect(await button('Stop').count()).toBe(0)
  // A page that was loaded anew finds the arm as it is.
  await reloadBesideArms(page)
  await release.click()
  await state('Stopped')
  expect(await run()).toMatchObject({ status: 'stopped', released: true, inference_deployment_status: 'STOPPED' })
  expect(await button('Stop').count()).toBe(0)
  const requests: { operation: string }[] = await ask('GET', '/simulator/requests')
  const stops = requests.filter(({ operation }) => operation === 'POST /api/runs/{runId}/stop')
  // One entry for the whole test: neither the slow answer, the reload nor the release may have
  // sent a second stop.
  expect(stops).toHaveLength(1)
})
