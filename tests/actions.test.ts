/*
 * Drives the built workbench through the life of a recorded action while the simulated backend
 * delays its answers. Language, project and delays are set straight at the backend, and after that
 * the page is operated mostly through its own controls. Each wait for a state of the arm is also
 * an assertion, since it fails if the text does not appear in time. Both stops end in the same
 * release step.
 */
import { expect, test } from 'vitest'
import { createApplication, reloadBesideArms, untilReady } from './application.fixture'

test('an action is recorded, played in a loop over a reload, stopped and let go, though the backend answers late', async () => {
  // This arm holds itself after a stop.
  await using application = await createApplication({ scenario: 'k330-on-can' })
  const shell = application.start()
  const page = await shell.window()
  await untilReady(page)
  const { backend } = application
  await backend('PATCH', '/api/preferences', { language: 'en' })
  await backend('POST', '/api/projects/project_wave/open', {})
  await page.evaluate('location.hash = "#/activity"')
  // The page was loaded before the language and the project changed, and the lookups below go by
  // English labels.
  await page.reload()
  const delay = (operation: string, ms: number, times = 0) =>
    backend('POST', '/simulator/faults', { operation, effect: 'delay', ms, times })
  await delay('GET /api/actions/runtime', 300)
  await delay('POST /api/actions/recordings/start', 1000)
  await delay('POST /api/actions/{actionId}/playback/start', 1000)
  await delay('POST /api/actions/playbacks/{jobId}/stop', 4000, 1)

  const arm = page.getByRole('region', { name: 'Action runtime' })
  // Exact, because a loose match ignores case and accepts parts: "Recording" would already be
  // found in "Preparing action recording".
  const armIs = (state: string) => arm.getByText(state, { exact: true }).waitFor()
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const armHolds = async () => JSON.parse((await backend('GET', '/api/actions/runtime')).body).result.busy
  // The backend has to report the arm as busy until the operator confirms, and as free afterwards.
  const release = async () => {
    await button('Arm is home, confirm release').waitFor()
    expect(await armHolds()).toBe(true)
    await button('Arm is home, confirm release').click()
    await armIs('Arm ready')
    expect(await armHolds()).toBe(false)
  }

  await armIs('Arm connection not confirmed')
  await button('Re-check').click()
  await armIs('Arm ready')
  await button('Record new action').click()
  await page.getByLabel('Action name').fill('Pour')
  await button('Start').click()
  await armIs('Preparing action recording')
  await armIs('Recording')
  await page.getByRole('img', { name: 'Action joint curves' }).waitFor()
  await button('Stop recording').click()
  await release()

  const row = page.getByRole('row').filter({ hasText: 'Pour' })
  await row.getByRole('button', { name: 'Playback' }).click()
  await page.getByLabel('Continuous').check()
  await button('Start playback').click()
  await armIs('Playing back')
  await reloadBesideArms(page)
  await armIs('Playing「Pour」')
  // Moves the simulated time on by 30 s instead of waiting for it. The pattern below wants a first
  // digit from 1 to 9, so a count of 0 does not pass.
  await backend('POST', '/simulator/clock', { advance_ms: 30_000 })
  await page.getByText(/^Rounds completed [1-9]/).waitFor()
  await arm.getByRole('button', { name: 'Stop' }).click()
  await release()
}, 120_000)
