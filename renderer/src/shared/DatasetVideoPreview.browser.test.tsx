/*
 * Runs the episode player in a real browser and checks where it sends its video elements and which
 * of them it has told to play. Play and pause are replaced by bookkeeping in one shared set, which
 * is emptied before each test. Positions are read from currentTime, which an element keeps even
 * without loaded media. The cases cover free playback, a change of episode, an open end and
 * following the arm.
 */
import { StrictMode } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { DatasetVideoPreview, formatClipTime } from './DatasetVideoPreview'
import type { DatasetPreviewVideo } from './dataset'
import { setLanguage } from './i18n'

// The elements have no film here; what counts is where they are sent, and when they are told to play.
const running = new Set<HTMLMediaElement>()

beforeEach(() => {
  setLanguage('en')
  running.clear()
  // Async, because the player calls catch on the promise that play returns; a plain function,
  // because an arrow would have no element as this.
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockImplementation(async function (this: HTMLMediaElement) {
    running.add(this)
  })
  vi.spyOn(HTMLMediaElement.prototype, 'pause').mockImplementation(function (this: HTMLMediaElement) {
    running.delete(this)
  })
})

afterEach(() => vi.restoreAllMocks())

/**
 * A toS of null stands for a film whose end is unknown.
 */
const clip = (fromS: number, toS: number | null): DatasetPreviewVideo => ({
  asset: { url: 'https://backend.invalid/film' },
  role: 'front',
  fromS,
  toS,
})

/**
 * StrictMode runs the effects twice on mount, so their cleanup is tested too. Without a frame
 * nothing is followed.
 */
function player(videos: DatasetPreviewVideo[], frame?: number) {
  const follow = frame === undefined ? null : { frame, fps: 30, label: 'Following' }
  return (
    <StrictMode>
      <DatasetVideoPreview videos={videos} backendBaseUrl="" layout="horizontal" follow={follow} />
    </StrictMode>
  )
}

const cameras = () => [...document.querySelectorAll('video')]
/**
 * Rounded to hundredths, so floating-point sums compare cleanly.
 */
const positions = () => cameras().map(({ currentTime }) => Math.round(currentTime * 100) / 100)
/**
 * Matches both the play and the pause label, so it finds the button in either state.
 */
const button = page.getByRole('button', { name: /current clip/ })
const timeline = page.getByRole('slider')

test('all cameras stay within the clip, and play starts it again from its end', async () => {
  await render(player([clip(10, 15), clip(40, 42), clip(7, null)]))
  expect(positions()).toEqual([10, 40, 7])
  await timeline.fill('3.5')
  // The second clip is 2 s long and waits at 42, while the third has no end and moves on.
  expect(positions()).toEqual([13.5, 42, 10.5])
  await expect.element(page.getByText('0:03.5 / 0:05.0')).toBeVisible()

  await button.click()
  expect(running.size).toBe(3)
  // Just past the end at 15; the player's frame loop has to notice, pause and pull all cameras
  // back.
  cameras()[0]!.currentTime = 15.1
  await expect.element(page.getByRole('button', { name: 'Play current clip' })).toBeVisible()
  expect(running.size).toBe(0)
  expect(positions()).toEqual([15, 42, 12])
  await button.click()
  expect(positions()).toEqual([10, 40, 7])
})

test('another episode begins at its start and waits', async () => {
  const { rerender } = await render(player([clip(10, 15)]))
  await button.click()
  // Begins exactly where the last clip ended, so a leftover position would look plausible.
  await rerender(player([clip(15, 21)]))
  expect([positions(), running.size]).toEqual([[15], 0])
  await expect.element(page.getByRole('button', { name: 'Play current clip' })).toBeVisible()
})

test('a film without an end has no timeline', async () => {
  await render(player([clip(0, null)]))
  await expect.element(timeline).toBeDisabled()
})

test('the films follow the arm, hold still when it does, and stop with it', async () => {
  const { rerender } = await render(player([clip(10, 15)], 60))
  // Frame 60 at 30 fps is 2 s into a clip that starts at 10.
  expect(positions()).toEqual([12])
  await expect.element(button).toBeDisabled()
  await expect.element(timeline).toBeDisabled()
  // The films pause 100 ms after the last frame report, hence the polling.
  await expect.poll(() => running.size).toBe(0)

  // A drift of three frames is no reason to jump; of six it is.
  await rerender(player([clip(10, 15)], 63))
  // Frame 63 is 0.1 s ahead, within the 0.12 s allowed, so the film plays on without a seek.
  expect([positions(), running.size]).toEqual([[12], 1])
  await rerender(player([clip(10, 15)], 66))
  expect(positions()).toEqual([12.2])
  await rerender(player([clip(10, 15)], 900))
  // Frame 900 would be 30 s in, and is held at the clip's end.
  expect(positions()).toEqual([15])

  await rerender(player([clip(10, 15)]))
  expect(running.size).toBe(0)
  await expect.element(page.getByRole('button', { name: 'Play current clip' })).toBeEnabled()
})

test('a clip’s time is told in tenths of a second', () => {
  // Tenths are cut off, not rounded: 65.29 gives 652 tenths, so 1:05.2.
  expect([3.5, 65.29, -1, Number.NaN].map(formatClipTime)).toEqual(['0:03.5', '1:05.2', '0:00.0', '0:00.0'])
})
