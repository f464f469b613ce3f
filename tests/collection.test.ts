/*
 * Records through the real page with the keyboard and checks the outcome at the simulated backend,
 * not only on the screen. Both tests begin with startRecording, which leaves the page in a running
 * recording, and then disturb the connection with faults. Each key press is followed by a wait for
 * the state it leads to, since the next key means something else in another state.
 */
import { expect, test } from 'vitest'
import { createApplication, eventually, reloadBesideArms } from './application.fixture'
import { startRecording } from './start-recording.fixture'

test('two episodes, one of them recorded again, become a dataset, though the live channel breaks off', async () => {
  await using application = await createApplication()
  const { page, reads } = await startRecording(application)
  const press = (key: string) => page.keyboard.press(key)

  await press('ArrowRight')
  await reads('Resting')
  await press('Space')
  await reads('Recording')
  await application.backend('POST', '/simulator/faults', { operation: 'GET /ws/recordings/{id}', effect: 'drop' })
  // Throws away the second take, so the count stays at one. The next two presses record it again
  // and end it, which makes 2 of 10 and not 3.
  await press('ArrowLeft')
  await reads('Resting')
  await press('ArrowRight')
  await reads('Recording')
  await press('ArrowRight')
  await reads('Resting')
  await page.getByText('2 / 10').waitFor()

  await press('Escape')
  await page.getByRole('button', { name: 'Arm is home, confirm release' }).click()
  await page.getByRole('button', { name: 'Start recording' }).waitFor()
  await page.getByRole('button', { name: 'Back' }).click()
  await page.getByText('Noon light').first().waitFor()
  const { result } = JSON.parse((await application.backend('GET', '/api/datasets')).body)
  expect(result[0]).toMatchObject({ dataset_name: 'Noon light', episode_count: 2 })
})

test('the stop of a reloaded page gets through although every other request hangs', async () => {
  await using application = await createApplication()
  const { page } = await startRecording(application)
  const { result: requests } = JSON.parse((await application.backend('GET', '/simulator/requests')).body)
  // The operations that the page has used so far, each once, so that one fault is set for each.
  const reads = new Set<string>(requests.map(({ operation }: { operation: string }) => operation))
  for (const operation of reads) {
    // The list of recordings stays answerable because the check below reads it to see whether the
    // arm is held.
    if (!operation.startsWith('GET /api/') || operation === 'GET /api/recordings') continue
    await application.backend('POST', '/simulator/faults', { operation, effect: 'hang', times: 0 })
  }
  // Only now, with the faults in place, so that the new page has to offer its stop while its other
  // reads hang.
  await reloadBesideArms(page)
  await page.locator('.stop-button').click()
  const held = async () => (await application.backend('GET', '/api/recordings')).body.includes('"damped_hold"')
  await eventually('the stop', held)
  await page.getByRole('alertdialog').waitFor()
})
