/*
 * Checks that an arm in motion can be stopped from the page when starts, stops and reloads go
 * wrong, and when the backend is busy. The first test runs the same course for each entry of a
 * table, the second a single replay with slow previews. Both lengthen the episodes first, so that
 * the work does not end by itself before the stop. Faults are set at the simulator right before
 * the click that is to meet them.
 */
import { expect, test } from 'vitest'
import { createApplication, eventually, lengthenEpisodes, reloadBesideArms, untilReady } from './application.fixture'

/**
 * One entry for each way of moving the arm: where it is started, the button texts on the way, the
 * two operations that faults are set on, and the readout while it moves. The texts must match the
 * English page exactly, because the buttons are found by their whole name.
 */
const WORK = [
  {
    name: 'a run',
    project: 'project_blocks',
    screen: '#/run',
    open: 'Start local inference',
    start: 'Confirm start',
    startOperation: 'POST /api/runs',
    stopOperation: 'POST /api/runs/{runId}/stop',
    state: 'Running',
  },
  {
    name: 'a replay',
    project: 'project_blocks',
    screen: '#/data?dataset_id=dataset_blocks_1',
    open: 'Replay on robot',
    start: 'Confirm and start',
    startOperation: 'POST /api/datasets/{datasetId}/replay/{episodeIndex}',
    stopOperation: 'POST /api/datasets/replay/stop-active',
    state: 'Running',
  },
  {
    name: 'a playback',
    project: 'project_wave',
    screen: '#/activity',
    open: 'Playback',
    start: 'Start playback',
    startOperation: 'POST /api/actions/{actionId}/playback/start',
    stopOperation: 'POST /api/actions/playbacks/{jobId}/stop',
    state: 'Playing back',
  },
]

test('whatever moves the arm keeps its stop over a lost start, a reload and a stop without an answer', async () => {
  await using application = await createApplication()
  const { backend } = application
  const page = await application.start().window()
  await untilReady(page)
  await backend('PATCH', '/api/preferences', { language: 'en' })
  await lengthenEpisodes(application)
  const button = (name: string) => page.getByRole('button', { name, exact: true }).first()
  const stop = page.locator('.stop-button')
  // Strikes once, so that a later try of the same operation can get through.
  const fault = (operation: string, effect: string) =>
    backend('POST', '/simulator/faults', { operation, effect, times: 1 })

  for (const { name, project, screen, open, start, startOperation, stopOperation, state } of WORK) {
    await backend('POST', `/api/projects/${project}/open`, {})
    await reloadBesideArms(page) // The guard of the work before goes a moment after its stop.
    await page.evaluate((address) => {
      window.location.hash = address
    }, screen)
    await button(open).click()
    // Only the playback screen has this choice.
    if (screen === '#/activity') await page.getByText('Continuous').click()
    await fault(startOperation, 'lose')
    await button(start).click()
    // In spite of the fault on the start, the page has to find out that the arm is moving.
    const isMoving = () => page.locator('.readout', { hasText: state }).waitFor()
    await isMoving()
    // No start dialog may be left open over the stop button. The name tells which entry failed.
    expect(await page.getByRole('dialog').count(), name).toBe(0)

    // A new page remembers nothing of the click, so it must learn of the running work from the
    // backend.
    await reloadBesideArms(page)
    await isMoving()
    await fault(stopOperation, 'hang')
    await stop.click()
    await page.getByText('Not confirmed yet').waitFor()
    // Some work ends with a dialog that asks for the arm's release, other work goes straight back
    // to ready. Whichever comes first ends the wait.
    await Promise.race([
      page.getByRole('alertdialog').waitFor(),
      page.locator('.readout', { hasText: 'ready' }).waitFor(),
    ])
    const release = page.getByRole('alertdialog').getByRole('button')
    // `count` does not wait, so it is asked only after the race above has settled which ending it
    // is.
    if (await release.count()) await release.click()
    // The next entry opens its project and looks for its own stop button, so this one has to be
    // gone.
    await stop.waitFor({ state: 'detached' })
  }
}, 180_000) // Three times, an arm takes its time.

test('a stop waits for nothing but what a busy backend had begun, which is then asked for again', async () => {
  await using application = await createApplication()
  const { backend } = application
  const page = await application.start().window()
  await untilReady(page)
  await backend('PATCH', '/api/preferences', { language: 'en' })
  await lengthenEpisodes(application)
  await page.evaluate(() => {
    window.location.hash = '#/data?dataset_id=dataset_blocks_1'
  })
  const button = (name: string) => page.getByRole('button', { name, exact: true }).first()
  await button('Replay on robot').click()
  await button('Confirm and start').click()
  await page.locator('.readout', { hasText: 'Running' }).waitFor()

  const preview = 'GET /api/datasets/{datasetId}/preview'
  const stop = 'POST /api/datasets/replay/stop-active'
  // Longer than one try of a stop waits.
  await backend('POST', '/simulator/faults', { operation: preview, effect: 'busy', ms: 4000, times: 3 })
  await button('← Back to dataset list').click()
  // Listens before the click below, or a quick request could pass unnoticed.
  const asked = page.waitForRequest((request) => request.url().endsWith('/preview'))
  await Promise.all([asked, page.getByRole('button', { name: /^Red block, evening light:/ }).click()])
  await page.waitForTimeout(300) // Until the backend has begun with it.
  await page.locator('.stop-button').click()
  const operations = await eventually('the stop, and the preview after it', async () => {
    const requests: { operation: string }[] = JSON.parse((await backend('GET', '/simulator/requests')).body).result
    const all = requests.map(({ operation }) => operation).filter((name) => [preview, stop].includes(name))
    // Null means not yet. Preview, stop, preview is accepted; preview, preview, stop is not,
    // because the preview that gave way has not been asked for again.
    return all.includes(stop) && all.at(-1) === preview ? all : null
  })
  // Before it came that of the dataset which is replayed, and the one that was cut off, unless the stop overtook it.
  expect(operations.indexOf(stop)).toBeLessThanOrEqual(2)
}, 60_000)
