/*
 * Drives the kit's camera page in a browser and compares what its first two tiles show with the
 * state of a simulated backend. One browser and one address serve both tests, while openTiles
 * gives each test a page and a backend of its own. The tests unplug a camera, set a fault or stop
 * the backend, and then poll the tiles until they have caught up.
 */
import { expect, onTestFinished, test } from 'vitest'
import { startBackend } from '../simulator/backend/backend-under-test.fixture'
import { hasNetwork } from './application.fixture'
import { openKit } from './kit/open-kit.fixture'

const { browser, address } = await openKit()

/** The kit's camera tiles, with a simulated backend of their own behind them. */
async function openTiles() {
  const backend = await startBackend()
  const page = await browser.newPage({ ignoreHTTPSErrors: true })
  onTestFinished(() => page.close())

  const requests = (operation: string) =>
    backend
      .result('GET /simulator/requests')
      .then((all: { operation: string }[]) => all.filter((request) => request.operation === operation).length)

  return {
    backend,
    page,
    requests,
    open: () => page.goto(`${address}cameras.html?transport=webrtc&backend=https://127.0.0.1:${backend.port}`),
    /** What the two tiles show: the kind of a live picture, else the tile's message. */
    shown: () =>
      page
        .locator('.camera-grid')
        .first()
        .locator('.camera-preview')
        .evaluateAll((tiles) =>
          tiles.map(
            (tile) =>
              tile.querySelector('[role=status]')?.textContent ?? tile.querySelector('[data-ready=true]')?.localName,
          ),
        ),
    // Sends the whole camera list back with only the first entry changed, so the side camera keeps
    // its state.
    async plugInFrontCamera(connected: boolean) {
      const { cameras } = await backend.result('GET /simulator/world')
      cameras[0].connected = connected
      await backend.result('PATCH /simulator/world', { cameras })
    },
  }
}

const soon = { timeout: 20_000, interval: 100 }
const NO_PICTURE = 'No picture'

test('camera video plays; a camera that is taken away is never shown as live', async ({ skip }) => {
  skip(!hasNetwork(), 'a browser makes no video calls on a computer whose only network is its own loopback')
  const { page, requests, open, shown, plugInFrontCamera } = await openTiles()
  await open()
  await expect.poll(shown, soon).toEqual(['video', 'video'])
  const size = await page
    .locator('video')
    .first()
    .evaluate((video: HTMLVideoElement) => [video.videoWidth, video.videoHeight])
  // A video element reports 0 by 0 until it knows its stream, so the size shows that a picture has
  // really arrived.
  expect(size).toEqual([640, 480])

  await plugInFrontCamera(false)
  // This message is a passing one and has to be caught before the final one is awaited.
  await expect.poll(shown, soon).toEqual([expect.stringContaining('Connecting'), 'video'])
  await expect.poll(shown, soon).toEqual([NO_PICTURE, 'video'])
  // Still the two offers of the start, one for each tile: the lost camera has not caused a third.
  expect(await requests('POST /api/media/video/offer')).toBe(2)

  await plugInFrontCamera(true)
  await page.getByText('Refresh').click()
  await expect.poll(shown, soon).toEqual(['video', 'video'])

  // Nothing may have been released yet, or the one release counted below would not prove that
  // closing caused it.
  expect(await requests('POST /api/setup/camera-preview/release')).toBe(0)
  await page.getByText('Close').click()
  await expect.poll(() => requests('POST /api/setup/camera-preview/release'), soon).toBe(1)
})

test('refused video becomes an image stream, which is not shown as live once it has broken off', async () => {
  const { backend, open, shown, plugInFrontCamera } = await openTiles()
  const refusal = {
    operation: 'POST /api/media/video/offer',
    times: 0,
    effect: 'error',
    name: 'media.preview.suspended',
  }
  // Has to be in place before the page opens, because the tiles make their offers as they load.
  await backend.result('POST /simulator/faults', refusal)
  await open()
  await expect.poll(shown, soon).toEqual(['canvas', 'canvas'])
  await plugInFrontCamera(false)
  await expect.poll(shown, soon).toEqual([NO_PICTURE, 'canvas'])
  // The front tile has already lost its picture, so this step tests the side tile, whose stream
  // now ends with the backend.
  backend.stop()
  await expect.poll(shown, soon).toEqual([NO_PICTURE, NO_PICTURE])
})
