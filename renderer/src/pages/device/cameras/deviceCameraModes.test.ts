/*
 * Checks how modes are grouped into resolutions, how a frame rate is picked and how a listed mode
 * is told from another.
 */
import { expect, test } from 'vitest'
import { cameraModeForQuality, cameraModeIsProbed, cameraQualityChoices } from './deviceCameraModes'

const mode = (width: number, height: number, fps: number) => ({ id: '', width, height, fps, pixelFormat: '' })

test('each resolution is offered once, named by its height where that is enough', () => {
  const modes = [mode(1280, 720, 30), mode(1280, 720, 15), mode(960, 720, 30), mode(640, 480, 30)]
  const labels = cameraQualityChoices(modes).map(({ label }) => label)
  expect(labels).toEqual(['480p', '720p (960 × 720)', '720p (1280 × 720)'])
})

test('a resolution comes with the nearest frame rate, of two the lower', () => {
  const modes = [mode(640, 480, 25), mode(640, 480, 35), mode(1280, 720, 30)]
  // Both 25 and 35 are 5 away from 30.
  expect(cameraModeForQuality(modes, '640x480', 30)?.fps).toBe(25)
  expect(cameraModeForQuality(modes, '800x600', 30)).toBeNull()
  // The size is listed but not at 30, so size alone does not make a mode probed.
  expect(cameraModeIsProbed(modes, mode(640, 480, 30))).toBe(false)
  expect(cameraModeIsProbed(modes, mode(640, 480, 35))).toBe(true)
})
