/*
 * Walks through the data screens of the running application, from watching an episode to a
 * repaired copy and a second copy with one episode deleted. The list of datasets is read from the
 * simulated world before and after, so the final checks compare stored data and not what the page
 * claims. Each step waits for a text or heading that the step before brings about, so their order
 * is fixed.
 */
import { expect, test } from 'vitest'
import { createApplication, eventually, untilReady } from './application.fixture'

interface Dataset {
  dataset_name: string
  episodes: { frame_count: number; picture_count: number }[]
}

test('an episode is watched, a damaged dataset is repaired, an episode leaves, and nothing of the original is lost', async () => {
  await using application = await createApplication()
  const shell = application.start()
  const page = await shell.window()
  await untilReady(page)
  await application.backend('PATCH', '/api/preferences', { language: 'en' })
  await page.reload()
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
  const heading = (name: string) => page.getByRole('heading', { name, exact: true })
  const datasets = async (): Promise<Dataset[]> =>
    JSON.parse((await application.backend('GET', '/simulator/world')).body).result.datasets
  // Taken before the first click, as the measure for the originals at the end.
  const before = await datasets()

  await page.evaluate(() => {
    window.location.hash = '#/data'
  })
  await button(/^Red block, evening light:/).click()
  await button(/^Episode 3/).click()
  await button('Play current clip').click()
  // Both films really run, in the part of their files that is this episode: the first two take 21 seconds.
  await eventually('two running films', () =>
    page.locator('video').evaluateAll((films) => {
      // A film without its picture counts as 0 and so fails the range check below.
      const places = (films as HTMLVideoElement[]).map((film) => (film.videoWidth === 640 ? film.currentTime : 0))
      // 21.5 seconds is half a second into the third episode. The length is checked too, because
      // `every` is true for an empty list.
      return places.length === 2 && places.every((place) => place > 21.5 && place < 30)
    }),
  )
  await button('← Back to dataset list').click()

  await button('Data corrupted').click()
  await button('View affected').click()
  await page.getByText('Only 41 frames; comparable episodes have about 230').waitFor()
  await button('Generate repair copy').click()
  await page.getByText('14 episodes → 12 episodes').waitFor()
  await page.getByRole('dialog').getByRole('button', { name: 'Generate repair copy' }).click()
  await heading('Three colours, first attempts_repaired').waitFor()
  await page.getByText('This is a repaired dataset').waitFor()

  await button('Delete episodes').click()
  await button('Episode 1').click()
  await button('Continue (1)').click()
  await page.getByLabel('New Dataset name').fill('Colours, cleaned')
  await button('Create deletion copy').click()
  await heading('Colours, cleaned').waitFor()

  const after = await datasets()
  // New copies stand at the front, the latest first: two copies were made, so everything from
  // index 2 on must equal the old list.
  expect(after.slice(2)).toEqual(before)
  const [cleaned, repaired] = after
  // Episode 1 was deleted, so the copy must hold the repaired episodes from index 1 on, in the
  // same order.
  expect(cleaned!.episodes).toEqual(repaired!.episodes.slice(1))
  expect(repaired!.episodes).toHaveLength(12)
  expect(repaired!.episodes.every((episode) => episode.frame_count === episode.picture_count)).toBe(true)
})
