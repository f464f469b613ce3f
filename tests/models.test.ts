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
  const inDialog = (name: string) => page.getByRole('dialog').getByRole('button', { name, exact: true })
  const pass = (ms: number) => application.backend('POST', '/simulator/clock', { advance_ms: ms })

  await page.evaluate(() => {
    window.location.hash = '#/model?dataset_id=dataset_blocks_1'
  })
  await page.getByLabel('Training hardware').selectOption('local')
  await page.getByLabel('Steps', { exact: true }).fill('5000')
  await button('Start training').click()
  await button('Stop').waitFor()
  await pass(12_000)
  await page.getByText(/^Time Remaining/).waitFor()
  await page.getByRole('slider', { name: 'Training Loss' }).waitFor()
  await pass(60_000)
  await page.getByText('Model training completed').waitFor()
  await page.getByText('5000 / 5000').waitFor()

  await page.getByRole('tab', { name: 'Models' }).click()
  const card = page.getByRole('article').filter({ hasText: '5000 steps' })
  await card.getByRole('button', { name: 'Share' }).click()
  await inDialog('Share').click()
  await inDialog('Cancel share').waitFor()
  await pass(60_000)
  await page.getByRole('link', { name: /^https:\/\/huggingface\.co\/simulated-operator\// }).waitFor()
  await inDialog('Cancel').click()

  await card.getByRole('button', { name: 'Export' }).click()
  await inDialog('Export').click()
  await inDialog('Continue in background').click()
  await page.getByRole('tab', { name: 'Train' }).click()
  await pass(60_000)
  await page.getByText('Model ZIP downloaded').waitFor()

  const { result } = JSON.parse((await application.backend('GET', '/api/models')).body)
  expect(result[0]).toMatchObject({ dataset_id: 'dataset_blocks_1', train_steps: 5000, source_kind: 'local_training' })
})
