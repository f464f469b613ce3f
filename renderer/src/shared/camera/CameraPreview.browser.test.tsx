/*
 * Renders camera tiles and grids in a real browser with the project's stylesheets, since shapes,
 * column counts and text positions come from actual layout. Tests that need pictures replace fetch
 * with a multipart stream which they feed, stall or close by hand; the tile then goes through its
 * own reader, canvas and timers. What a tile says is read from its status element, whose absence
 * means that a live picture is showing. The remaining tests check what is said without a stream,
 * and how tiles and grids fit their space.
 */
import '../../styles/tokens.css'
import '../../styles/base.css'
import { StrictMode } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLanguage } from '../i18n'
import { CameraPreviewFrame, CameraPreviewGrid, type CameraPreviewItem } from './CameraPreview'

beforeEach(() => setLanguage('en'))

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const camera: CameraPreviewItem = {
  key: 'front',
  role: 'front',
  src: 'https://backend.example/front.mjpeg',
  alt: 'Front camera',
  resetKey: 0,
  width: 640,
  height: 360,
  placeholder: 'Switched off',
  startup: { title: 'Connecting', description: 'One moment' },
}

/** A camera that sends its pictures when the test says so. */
async function createCamera() {
  const canvas = document.createElement('canvas')
  canvas.getContext('2d')
  const picture = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/jpeg'))
  // The delimiter that closes this picture also opens the next part. Together with the one sent at
  // the start, it lets the reader hand over each picture at once instead of waiting for the next.
  const part = new Blob(['\r\nContent-Type: image/jpeg\r\n\r\n', picture!, '\r\n--frame'])
  const bytes = new Uint8Array(await part.arrayBuffer())
  const streams: ReadableStreamDefaultController<Uint8Array>[] = []
  vi.spyOn(window, 'fetch').mockImplementation(async (_, init) => {
    const body = new ReadableStream<Uint8Array>({
      start(stream) {
        if (init?.signal?.aborted) return
        streams.push(stream)
        stream.enqueue(new TextEncoder().encode('--frame'))
      },
    })
    // The boundary is named with its dashes here, so the reader has to strip them: otherwise it
    // would look for "----frame" and find nothing.
    return new Response(body, { headers: { 'Content-Type': 'multipart/x-mixed-replace; boundary=--frame' } })
  })
  return {
    streams,
    /** In two pieces, cut within the boundary. */
    send() {
      // The first piece ends in "--fr" and the second is "ame", so the picture may only appear
      // once the reader has joined both. The last stream is used because StrictMode mounts twice
      // and a restart opens another.
      streams.at(-1)!.enqueue(bytes.slice(0, -3))
      streams.at(-1)!.enqueue(bytes.slice(-3))
    },
  }
}

test('a tile is live only while pictures come, and keeps its shape throughout', async () => {
  const { streams, send } = await createCamera()
  const { container, rerender } = await render(<CameraPreviewFrame item={camera} />, { wrapper: StrictMode })
  const shape = () => {
    const { width, height } = container.firstElementChild!.getBoundingClientRect()
    return (width / height).toFixed(2)
  }
  const message = () => container.querySelector('[role=status]')?.textContent
  // Title and description are separate elements, so textContent joins them without a space. The
  // shape is 640 / 360, rounded to 1.78, before any picture has come.
  expect([message(), shape()]).toEqual(['ConnectingOne moment', '1.78'])

  await expect.poll(() => streams.length).toBeGreaterThan(0)
  send()
  await expect.poll(message).toBeUndefined()
  expect(shape()).toBe('1.78')

  // The camera hangs: its last picture may not stand for what the arm does now, nor be said to be the first to come.
  await expect.poll(message, { timeout: 4000 }).toBe('Connecting camerasEstablishing the live video connection…')
  send()
  await expect.poll(message).toBeUndefined()

  // The end of the stream counts as a failure: the canvas goes, and the tile says so until its
  // retry four seconds later. The checks here and the reset below come before that.
  streams.at(-1)!.close()
  await expect.poll(message).toBe('No picture')
  expect([container.querySelector('canvas'), shape()]).toEqual([null, '1.78'])

  // A new resetKey remounts the picture and drops the count of failures, so the item's own startup
  // words return instead of "No picture".
  await rerender(<CameraPreviewFrame item={{ ...camera, resetKey: 1 }} />)
  expect(message()).toBe('ConnectingOne moment')
  send()
  await expect.poll(message).toBeUndefined()
})

test('a stream that stays silent is asked for anew', async () => {
  vi.useFakeTimers()
  const { streams } = await createCamera()
  await render(<CameraPreviewFrame item={camera} />)
  // Silence is allowed for 20 seconds. At 15 there is still one request; at 25 the second has been
  // made and is only 5 seconds old, so a third is not due.
  await vi.advanceTimersByTimeAsync(15_000)
  expect(streams).toHaveLength(1)
  await vi.advanceTimersByTimeAsync(10_000)
  await expect.poll(() => streams.length).toBe(2)
})

test.each<[string, Partial<CameraPreviewItem>, string]>([
  ['without an address', { src: '' }, 'Switched off'],
  ['switched off, without a placeholder', { enabled: false, placeholder: undefined }, 'Front camera'],
  [
    'during a hand-over',
    { enabled: false, startup: { active: true, title: 'Starting', description: 'Soon' } },
    'StartingSoon',
  ],
])('a tile %s asks for no picture', async (_, change, message) => {
  const ask = vi.spyOn(window, 'fetch')
  const screen = await render(<CameraPreviewFrame item={{ ...camera, ...change }} />)
  await expect.element(screen.getByRole('status')).toHaveTextContent(message)
  expect(ask).not.toHaveBeenCalled()
})

test.each<['adaptive' | 'stack' | 'side-by-side', number, number, number]>([
  ['adaptive', 1, 720, 1],
  ['adaptive', 2, 720, 2],
  ['adaptive', 2, 719, 1],
  ['adaptive', 3, 720, 1],
  ['stack', 2, 720, 1],
  ['side-by-side', 3, 720, 2],
  ['side-by-side', 2, 719, 1],
])('%s with %i cameras in %i px: %i columns', async (layout, count, width, columns) => {
  await page.viewport(width, 600)
  // Without an address the tiles open no stream, which leaves only the layout to test.
  const cameras = Array.from({ length: count }, (_, key) => ({ ...camera, key: String(key), src: '' }))
  const { container } = await render(<CameraPreviewGrid cameras={cameras} layout={layout} />)
  // The computed value lists the width of each track, as in "350px 350px", so the number of its
  // parts is the number of columns.
  expect(getComputedStyle(container.firstElementChild!).gridTemplateColumns.split(' ')).toHaveLength(columns)
})

test.each([
  { tile: 'a small one', width: 228, height: 171 },
  { tile: 'one just too low for everything', width: 296, height: 222 },
  { tile: 'one with room for everything', width: 304, height: 228 },
  { tile: 'a wide one', width: 304, height: 171 },
])('the name of a camera covers nothing of what its tile says: $tile', async ({ width, height }) => {
  const startup = {
    active: true,
    title: 'Démarrage de la collecte',
    description: 'Les caméras changent de tâche. '.repeat(2),
  }
  const missing = 'La configuration de l’appareil est incomplète. Terminez d’abord la connexion et la vérification.'
  const { container } = await render(
    <div style={{ width }}>
      <CameraPreviewFrame item={{ ...camera, width, height, label: 'Latérale', startup }} />
      <CameraPreviewFrame item={{ ...camera, width, height, label: 'Latérale', src: '', placeholder: missing }} />
    </div>,
  )
  for (const tile of container.querySelectorAll('.camera-preview')) {
    // A range measures the contents of the message, not the box of the status element, which may
    // be larger than its words.
    const said = document.createRange()
    said.selectNodeContents(tile.querySelector('[role=status]')!)
    const words = said.getBoundingClientRect()
    expect(words.top).toBeGreaterThanOrEqual(tile.getBoundingClientRect().top)
    expect(words.bottom).toBeLessThanOrEqual(tile.querySelector('.camera-preview__label')!.getBoundingClientRect().top)
  }
})
