/*
 * Checks how bound cameras are followed from one scan to the next, what holds the operator on the
 * camera step, and which custom modes are accepted. The first two tables start from one setup,
 * with a front camera at /dev/video0 and a side camera at /dev/video2, and vary the scan or the
 * setup around it. Scans are built as raw answers and go through the real reader, so its reading
 * of platform and missing roles is exercised too.
 */
import { expect, test } from 'vitest'
import { normalizeDeviceSetupDraft } from '../../../shared/device/setup'
import { cameraStepBlocker, readCameraScan, refreshedCameraBindings } from './cameraBindings'
import { isCameraMode } from './DeviceCameraCustomModeModal'

const BOUND = {
  camera_setup_mode: 'front_side',
  camera_front_index: '/dev/video0',
  camera_front_stable_id: 'top',
  camera_wrist_index: '/dev/video2',
  camera_wrist_stable_id: 'side',
  camera_wrist_role: 'side',
}

/**
 * Linux is the default because there an identity outweighs a device number; rows about macOS pass
 * darwin.
 */
function scanOf(cameras: Record<string, string | undefined>, platform = 'linux', missing: string[] = []) {
  const list = Object.entries(cameras).map(([index_or_path, stable_id]) => ({ index_or_path, stable_id }))
  return readCameraScan({ cameras: list, diagnostics: { platform }, unavailable_configured_roles: missing })
}

// Rows without a side value expect the second place to be untouched. In the second row the two
// numbers swap identities, so front is found by "top" at /dev/video2 and side at /dev/video0. In
// the sixth only side moves, and front keeps its saved pair although its number now belongs to
// another camera.
test.each([
  { case: 'nothing new', cameras: { '/dev/video0': 'top', '/dev/video2': 'side' }, front: null },
  {
    case: 'numbered anew after a restart',
    cameras: { '/dev/video0': 'side', '/dev/video2': 'top' },
    front: ['/dev/video2', 'top'],
    side: ['/dev/video0', 'side'],
  },
  { case: 'another camera has taken the place of one that is gone', cameras: { '/dev/video0': 'new' }, front: null },
  {
    case: 'named anew by macOS',
    cameras: { '/dev/video0': 'new' },
    platform: 'darwin',
    front: ['/dev/video0', 'new'],
  },
  {
    case: 'another camera in the place of one that macOS misses',
    cameras: { '/dev/video0': 'new' },
    platform: 'darwin',
    missing: ['front'],
    front: null,
  },
  {
    case: 'the side camera has only taken the number of the top one',
    cameras: { '/dev/video0': 'side' },
    front: ['/dev/video0', 'top'],
    side: ['/dev/video0', 'side'],
  },
  { case: 'a camera without an identity proves nothing', cameras: { '/dev/video0': '' }, front: null },
  { case: 'pulled out', cameras: {}, front: null },
])('cameras after a scan, $case', ({ cameras, platform, missing, front, side = ['/dev/video2', 'side'] }) => {
  const scan = scanOf(cameras, platform, missing)
  const refreshed = refreshedCameraBindings(normalizeDeviceSetupDraft(BOUND), scan, 'side')
  const { camera_front_index, camera_front_stable_id, camera_wrist_index, camera_wrist_stable_id } = refreshed ?? {}
  // A null result has to stay null here; reading the fields alone would give two undefined values
  // instead.
  expect(refreshed && [camera_front_index, camera_front_stable_id]).toEqual(front)
  if (refreshed) expect([camera_wrist_index, camera_wrist_stable_id]).toEqual(side)
})

test.each([
  [{}, null],
  [{ camera_front_index: '' }, 'device.camera.selectFront'],
  [{ camera_wrist_index: null }, 'device.camera.selectSide'],
  [{ camera_wrist_index: null, camera_wrist_role: 'gripper' }, 'device.camera.selectWrist'],
  [{ camera_wrist_index: null, camera_setup_skipped: true }, null],
  [{ camera_front_index: '', camera_wrist_index: null, camera_setup_skipped: true }, null],
  [{ camera_wrist_index: '/dev/video0', camera_wrist_stable_id: null }, 'device.camera.continueDifferentCameras'],
  [{ camera_wrist_index: '/dev/video0' }, 'device.camera.continueDifferentCameras'],
  [{ camera_wrist_stable_id: 'top' }, 'device.camera.continueDifferentCameras'],
  [{ camera_front_stable_id: null }, 'device.camera.continueRebind'],
  [{ camera_front_stable_id: null }, null, 'darwin'],
])('with %o, the cameras are held up by %s', (change, blocker, platform = 'linux') => {
  const setup = { ...BOUND, ...change }
  const secondaryRole = setup.camera_wrist_role === 'gripper' ? 'gripper' : 'side'
  const state = { setup, scan: scanOf({}, platform), secondaryRole } as const
  expect(cameraStepBlocker({ ...state, authorizationRequired: false })).toBe(blocker)
  // Authorization comes before every other hold, so it must show even in rows whose blocker is
  // null.
  expect(cameraStepBlocker({ ...state, authorizationRequired: true })).toBe('device.camera.continueAuthorize')
})

test.each([
  [8192, 8192, 240, true],
  [8193, 480, 30, false],
  [640, 480, 241, false],
  [640, 480, 29.97, false],
  [0, 480, 30, false],
  [Number.NaN, 480, 30, false],
])('%d × %d at %d is a mode: %s', (width, height, fps, valid) => {
  // In these rows 8192 is the widest that passes and 240 the fastest; a fraction such as 29.97, a
  // zero width or NaN fails.
  expect(isCameraMode({ width, height, fps })).toBe(valid)
})
