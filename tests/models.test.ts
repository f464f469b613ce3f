/*
 * Takes training through the page, first on this computer up to a shared and exported model, then
 * in the cloud across a reload. Buttons are pressed in the page, while the session, the faults and
 * the passing of time are set at the backend. The first test moves the simulator's clock instead
 * of waiting, so each step must have been started before time is advanced for it. The second
 * checks that an unanswered order still blocks another.
 */
import { expect, test } from 'vitest'
import { createApplication, untilReady } from './application.fixture'

test('a policy is trained on recorded demonstrations, and its model is found, shared and exported', async () => {
  await using application = await createApplication()
  const page = await application.start().window()
  await untilReady(page)
  await application.backend('PATCH', '/api/preferences', { language: 'en' })
  await application.backend('PUT', '/api/huggingface/session', { token: 'hf_test' })
  await page.reload()
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
  // Share, Export and Cancel are looked up inside the dialog, because the card behind it has
  // buttons of the same name.
  const inDialog = (name: string) => page.getByRole('dialog').getByRole('button', { name, exact: true })
  const pass = (ms: number) => application.backend('POST', '/simulator/clock', { advance_ms: ms })

  await page.evaluate(() => {
    window.location.hash = '#/model?dataset_id=dataset_blocks_1'
  })
  await page.getByLabel('Training hardware').selectOption('local')
  await page.getByLabel('Steps', { exact: true }).fill('5000')
  await button('Start training').click()
  await button('Stop').waitFor()
  // After 12 simulated seconds the training must be under way, with a remaining time and a loss
  // curve. Another 60 bring it to its end at step 5000.
  await pass(12_000)
  await page.getByText(/^Time Remaining/).waitFor()
  await page.getByRole('slider', { name: 'Training Loss' }).waitFor()
  await pass(60_000)
  await page.getByText('Model training completed').waitFor()
  await page.getByText('5000 / 5000').waitFor()

  await page.getByRole('tab', { name: 'Models' }).click()
  // The card is recognised by its step count, which matches the 5000 entered in the form.
  const card = page.getByRole('article').filter({ hasText: '5000 steps' })
  await card.getByRole('button', { name: 'Share' }).click()
  await inDialog('Share').click()
  await inDialog('Cancel share').waitFor()
  // Cancel share shows that the upload has begun; only then does advancing the clock bring it to
  // its link.
  await pass(60_000)
  await page.getByRole('link', { name: /^https:\/\/huggingface\.co\/simulated-operator\// }).waitFor()
  await inDialog('Cancel').click()

  await card.getByRole('button', { name: 'Export' }).click()
  await inDialog('Export').click()
  await inDialog('Continue in background').click()
  // The export was sent to the background and the tab is changed before time passes, so its
  // completion must be announced away from the dialog that started it.
  await page.getByRole('tab', { name: 'Train' }).click()
  await pass(60_000)
  await page.getByText('Model ZIP downloaded').waitFor()

  const { result } = JSON.parse((await application.backend('GET', '/api/models')).body)
  // The model has to keep its origin: the dataset, the number of steps and the fact that it was
  // trained locally.
  expect(result[0]).toMatchObject({ dataset_id: 'dataset_blocks_1', train_steps: 5000, source_kind: 'local_training' })
})

test('a cloud training that the page before has sent is not bought again', async () => {
  await using application = await createApplication({ scenario: 'signed-in' })
  const page = await application.start().window()
  await untilReady(page)
  // The form and its dialog both have a button with this name, so the dialog is passed in to
  // confirm there.
  const start = (within = page.locator('body')) => within.getByRole('button', { name: 'Start training', exact: true })
  const openForm = async () => {
    await page.evaluate(() => {
      window.location.hash = '#/model'
    })
    // The hardware is chosen by its hourly price rather than by a fixed value, so the test does
    // not depend on which machines are offered.
    const gpu = page.getByRole('option', { name: /credits \/ hour$/ }).first()
    await page.getByLabel('Training hardware').selectOption(await gpu.getAttribute('value'))
    await page.getByText(/^Estimated charge/).waitFor()
  }
  await openForm()
  await start().click()
  const operation = 'POST /api/cloud/train-jobs'
  await application.backend('POST', '/simulator/faults', { operation, effect: 'after', ms: 12_000 })
  // Set up before the confirming click, so the request cannot slip by. The reload must come after
  // it was sent.
  const sent = page.waitForRequest(
    (request) => request.method() === 'POST' && request.url().endsWith('/cloud/train-jobs'),
  )
  await start(page.getByRole('dialog')).click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await sent
  await page.waitForTimeout(500) // It has reached the backend, which says nothing yet.
  await page.reload()
  await untilReady(page)
  await openForm()
  // The form is filled in again and would otherwise be ready to send. The start has to be disabled
  // and a stop offered, though the page that placed the order is gone.
  expect(await start().isEnabled()).toBe(false)
  await page.getByRole('button', { name: 'Stop', exact: true }).waitFor()
})
