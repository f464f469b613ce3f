/*
 * Tests what the backend's replies say about device access, the CAN driver on Windows, and whether
 * one CAN channel is usable. The first two tests pass partial sets of replies, since any of them
 * may not have arrived. The last one varies a good Linux answer and a good Windows answer by a
 * field or two, so that each row shows which field decides.
 */
import { expect, test } from 'vitest'
import { deviceAuthorizationGuidance, deviceCanGuidance, socketCanEnsureConfirmed } from './guidance'

// Any one of the three replies can demand access, while the paths come from `cameraAccess` alone;
// the blank path is dropped.
test.each([
  { resources: {}, required: false, pendingPaths: [] },
  { resources: { setup: { authorization_status: 'authorization_required' } }, required: true, pendingPaths: [] },
  { resources: { cameras: { cameraAccessStatus: 'permission_required' } }, required: true, pendingPaths: [] },
  {
    resources: { cameraAccess: { camera_access_status: 'permission_required', pending_paths: ['/dev/video0', ''] } },
    required: true,
    pendingPaths: ['/dev/video0'],
  },
  { resources: { cameraAccess: { camera_access_status: 'granted' } }, required: false, pendingPaths: [] },
])('access to the devices after $resources', ({ resources, ...guidance }) => {
  expect(deviceAuthorizationGuidance(resources)).toEqual(guidance)
})

// A missing `pcan_basic_loadable` is no proof of a missing driver; it has to be false. The
// runtime's platform outranks that of the interfaces, so 'linux' there wins over 'win32'.
test.each([
  { resources: {}, pcanUnavailable: false },
  { resources: { canRuntime: { platform: 'win32', pcan_basic_loadable: false } }, pcanUnavailable: true },
  { resources: { canRuntime: { platform: 'win32' } }, pcanUnavailable: false },
  {
    resources: {
      canRuntime: { platform: 'linux', pcan_basic_loadable: false },
      canInterfaces: { platform: 'win32' },
    },
    pcanUnavailable: false,
  },
  { resources: { canInterfaces: { diagnostics: { reason: 'pcan_runtime_missing' } } }, pcanUnavailable: true },
])('the CAN driver after $resources', ({ resources, pcanUnavailable }) => {
  expect(deviceCanGuidance(resources)).toEqual({ pcanUnavailable })
})

const linux = { channel: 'can0', platform: 'linux', operstate: 'UP', can_state: 'ERROR-ACTIVE' }
const windows = { channel: 'can0', platform: 'win32', reason: 'not_native_socketcan' }
// The channel is trimmed but compared with its case, so 'CAN0' fails, whereas states match in
// either case. A null `can_state` gives way to `canState`.
test.each([
  { answer: linux, channel: ' can0 ', confirmed: true },
  { answer: linux, channel: 'CAN0', confirmed: false },
  { answer: { ...linux, channel: '' }, channel: '', confirmed: false },
  { answer: { ...linux, operstate: 'down' }, channel: 'can0', confirmed: false },
  { answer: { ...linux, can_state: 'bus-off' }, channel: 'can0', confirmed: false },
  { answer: { ...linux, can_state: null, canState: 'unknown' }, channel: 'can0', confirmed: true },
  { answer: windows, channel: 'can0', confirmed: true },
  { answer: { ...windows, reason: 'driver_missing' }, channel: 'can0', confirmed: false },
  { answer: { ...windows, platform: '' }, channel: 'can0', confirmed: false },
  { answer: null, channel: 'can0', confirmed: false },
])('$answer for "$channel": $confirmed', ({ answer, channel, confirmed }) => {
  expect(socketCanEnsureConfirmed(answer, channel)).toBe(confirmed)
})
