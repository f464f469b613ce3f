/*
 * Checks how a camera source is saved, which modes a scanned camera offers, which of them is
 * recommended, and when a reply proves that the stream settings were kept. The helpers below build
 * scanned cameras whose own fields describe the present mode, next to an optional list of further
 * modes.
 */
import { expect, test } from 'vitest'
import {
  cameraFpsMatchRequest,
  cameraModesForSelection,
  cameraRecommendedMode,
  cameraStreamSettingsConfirmed,
} from './camera'
import { cameraBindingPayload } from './cameraBinding'
import { normalizeDeviceSetupDraft } from './setup'

// Only digits with an optional minus become a number, so '007' turns into 7 while '1.5' and '+1'
// stay texts.
test.each([
  [' 12 ', 12],
  ['007', 7],
  ['-1', -1],
  ['1.5', '1.5'],
  ['+1', '+1'],
  [' /dev/video0 ', '/dev/video0'],
  [' ', null],
])('the source "%s" is saved as %o', (source, value) => {
  expect(cameraBindingPayload(source, null)).toBe(value)
})

const mode = (width: number, height: number, fps: number, pixel_format = 'MJPG') => ({
  width,
  height,
  fps,
  pixel_format,
})
/**
 * The present mode is spread into the camera itself, which lets the camera stand in as its own
 * mode when the list is missing or empty.
 */
const camera = (modes: unknown, current = mode(1280, 720, 30)) => ({ index_or_path: 0, ...current, modes })
const idsOf = (cameras: unknown[]) => cameraModesForSelection(cameras, '0').map(({ id }) => id)

// 29.97 is rounded to 30 and so gets the same id as the last 640x480 MJPG mode; one of the two
// remains. A list of nothing but useless modes does not fall back to the camera's own fields.
test.each([
  { name: 'no list', modes: undefined, ids: ['1280x720@30:MJPG'] },
  { name: 'an empty list', modes: [], ids: ['1280x720@30:MJPG'] },
  { name: 'only useless modes', modes: [mode(0, 480, 30), mode(640, 480, Number.NaN)], ids: [] },
  {
    name: 'unsorted modes, one of them twice',
    modes: [mode(1280, 720, 15), mode(640, 480, 29.97), mode(640, 480, 30, 'YUYV'), mode(640, 480, 30)],
    ids: ['640x480@30:MJPG', '640x480@30:YUYV', '1280x720@15:MJPG'],
  },
])('a camera with $name offers $ids', ({ modes, ids }) => {
  expect(idsOf([camera(modes)])).toEqual(ids)
})

test('a frame rate of 0 is not replaced by the best one', () => {
  // The rate is present although it is 0, so max_fps is not consulted and the mode is dropped.
  expect(idsOf([{ id: '0', width: 640, height: 480, fps: 0, max_fps: 30 }])).toEqual([])
})

test('the recommended mode is the nearest to the present one', () => {
  const modes = [mode(1920, 1080, 30), mode(1280, 720, 60), mode(1280, 720, 15)]
  // From 1280x720@30 the rate of 15 is 15 away and 60 is 30 away, while 1920x1080 loses by its
  // size.
  expect(cameraRecommendedMode([camera(modes)], '0')?.id).toBe('1280x720@15:MJPG')
  // A present mode of zeros cannot be read, so the first mode in sorted order serves as the
  // target.
  expect(cameraRecommendedMode([camera(modes, mode(0, 0, 0))], '0')?.id).toBe('1280x720@15:MJPG')
  expect(cameraRecommendedMode([camera(modes)], '1')).toBeNull()
  expect(cameraRecommendedMode([camera(modes)], ' ')).toBeNull()
})

test('the frame rate is asked for with the modes as they were scanned', () => {
  const modes = [mode(640, 480, 29.97)]
  // The rate stays 29.97 here, unlike in the offered modes, and the source '0' goes out as a
  // number.
  const request = { camera_index_or_path: 0, width: 1280, height: 720, target_fps: 25, modes }
  expect(cameraFpsMatchRequest([camera(modes)], '0', 25)).toEqual(request)
  const size = { width: 640, height: 480 }
  expect(cameraFpsMatchRequest([camera(modes)], '0', 25, size)).toEqual({ ...request, ...size })
  expect(cameraFpsMatchRequest([], '0', 25)).toBeNull()
})

const front = { camera_front_width: 640, camera_front_height: 480, camera_front_fps: 30 }
const both = { ...front, camera_wrist_width: 640, camera_wrist_height: 480, camera_wrist_fps: 30 }
// A number sent as text confirms, a rate of 29.97 does not confirm 30, and a null under the
// snake_case name is not made good by the camelCase one. The wrist fields are needed once the
// setup mode or a wrist index calls for a second camera.
test.each([
  { saved: front, echo: { ...front, camera_front_width: '640' }, confirmed: true },
  { saved: front, echo: { ...front, camera_front_fps: 29.97 }, confirmed: false },
  { saved: front, echo: { ...front, camera_front_fps: null, cameraFrontFps: 30 }, confirmed: false },
  {
    saved: front,
    echo: { cameraFrontWidth: 640, cameraFrontHeight: 480, cameraFrontFps: 30 },
    confirmed: true,
  },
  { saved: { ...both, camera_setup_mode: 'front_side' }, echo: front, confirmed: false },
  { saved: { ...both, camera_wrist_index: 2 }, echo: { ...both, camera_wrist_fps: 15 }, confirmed: false },
  { saved: { ...both, camera_setup_mode: 'front_side' }, echo: both, confirmed: true },
  { saved: { ...front, camera_front_fps: 0 }, echo: { ...front, camera_front_fps: null }, confirmed: false },
])('$echo confirms $saved: $confirmed', ({ saved, echo, confirmed }) => {
  expect(cameraStreamSettingsConfirmed(echo, normalizeDeviceSetupDraft(saved))).toBe(confirmed)
})
