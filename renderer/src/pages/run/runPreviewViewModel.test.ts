/*
 * Checks the labels, flags and placeholders that the run page derives for its camera tiles and
 * status badges, in English and from one shared setup with two cameras. Each row of the table lays
 * its changes over that setup, so it differs from the idle page in at most one thing.
 */
import { expect, test, vi } from 'vitest'
import { setLanguage, t } from '../../shared/i18n'
import {
  runMediaStatusBadges,
  runPreviewCameraBadges,
  runPreviewCameras,
  runStartCameraSummary,
} from './runPreviewViewModel'

setLanguage('en')
vi.stubGlobal('window', { webui: { backendBaseUrl: 'https://backend.example' } })

const setup = {
  previews_enabled: true,
  camera_setup_mode: 'front_side',
  camera_front_index: 0,
  camera_wrist_index: 2,
  camera_wrist_role: 'wrist',
}

test('the cameras are named by their places', () => {
  expect(runStartCameraSummary(runPreviewCameraBadges(setup, t), t)).toBe('Top Camera · 0 / Gripper Camera · 2')
  // An empty setup leaves no badge with a value, so the summary falls back to its own sentence.
  expect(runStartCameraSummary(runPreviewCameraBadges({}, t), t)).toBe('No run cameras configured by the backend')
})

test.each([
  { about: 'at rest', changes: {}, situation: {}, shown: [true, true], second: 'Gripper Camera preview' },
  { about: 'on their way to the run', changes: {}, situation: { starting: true }, shown: [false, false], second: '' },
  { about: 'during a run', changes: {}, situation: { runId: 'r' }, shown: [true, true], second: 'Waiting for' },
  { about: 'switched off', changes: { previews_enabled: false }, situation: {}, shown: [false, false], second: '' },
  {
    about: 'with one camera',
    changes: { camera_setup_mode: 'front_only' },
    situation: {},
    shown: [true, false],
    second: 'Device setup is incomplete.',
  },
])('the pictures $about', ({ changes, situation, shown, second }) => {
  // The row's situation is spread last, so it can replace the idle runId and starting.
  const cameras = runPreviewCameras(
    { setup: { ...setup, ...changes }, runId: '', starting: false, revision: 1, ...situation },
    t,
  )
  expect(cameras.map(({ enabled }) => enabled)).toEqual(shown)
  expect(cameras[1]!.placeholder).toContain(second)
})

test('a camera tells only what it knows', () => {
  const badges = (status: object) => runMediaStatusBadges({ ...status }, 'Side Camera', t).map(({ value }) => value)
  // Without a state there are no badges at all, although the camera and the transport are known.
  expect(badges({ camera: 'front', transport: 'mjpeg' })).toEqual([])
  // A width of 0 drops the resolution, while a sequence of 0 is still shown.
  expect(badges({ state: 'live', width: 0, height: 480, sequence: 0 })).toEqual(['live', '0'])
})
