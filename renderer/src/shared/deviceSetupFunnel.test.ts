/*
 * Checks when a finished device setup is reported to analytics and which parameters the event
 * carries. The first test replaces window to capture the calls; the second looks only at the
 * parameters built from a setup.
 */
import { afterEach, expect, test, vi } from 'vitest'
import {
  deviceSetupAnalyticsParams,
  deviceSetupFunnelReported,
  trackDeviceSetupFunnelSuccess,
} from './deviceSetupFunnel'

afterEach(() => vi.unstubAllGlobals())

const ready = { robot_type: 'so101_follower', readiness: { ports: true, camera: true } }
/**
 * Enough for an action_playback project, but not for p1, which is reported as ai_training.
 */
const withoutCameras = { ...ready, readiness: { ports: true, camera: false } }

test('a finished setup is reported once for each project', () => {
  const trackAnalyticsEvent = vi.fn()
  // The tracker is reached through window.webui, so the stub must be in place before the first
  // call.
  vi.stubGlobal('window', { webui: { trackAnalyticsEvent }, location: { hash: '#/device' } })
  trackDeviceSetupFunnelSuccess('p1', { ...ready, robot_type: 'vantorel_virtual_so101_follower' })
  trackDeviceSetupFunnelSuccess('p1', withoutCameras)
  // Neither the software arm nor the missing camera may use up the single report of p1.
  expect(deviceSetupFunnelReported('p1')).toBe(false)
  trackDeviceSetupFunnelSuccess('p1', ready)
  trackDeviceSetupFunnelSuccess('p1', ready)
  trackDeviceSetupFunnelSuccess('p2', withoutCameras, { projectType: 'action_playback' })
  expect(deviceSetupFunnelReported('p1')).toBe(true)
  expect(trackAnalyticsEvent.mock.calls).toMatchObject([
    ['device_setup_success', { project_id: 'p1', project_type: 'ai_training', camera_status: 'ready', success: true }],
    ['device_setup_success', { project_id: 'p2', project_type: 'action_playback', camera_status: 'not_ready' }],
  ])
})

test('an event tells only what the setup holds', () => {
  const setup = {
    robot_id: 'arm-7',
    robot_type: 'so101_follower',
    camera_setup_mode: 'FRONT SIDE',
    camera_wrist_role: 'gripper',
    camera_front_width: '640',
    camera_front_fps: 29.97,
    camera_wrist_width: 1280,
  }
  // The JSON round trip drops undefined values, leaving what would really be sent.
  const sent = (record: object) => JSON.parse(JSON.stringify(deviceSetupAnalyticsParams({ ...setup, ...record })))
  const expected = {
    robot_id: 'arm-7',
    robot_type: 'so101_follower',
    robot_model: 'so101_follower',
    camera_status: 'not_ready',
    camera_setup_mode: 'front_side',
    camera_layout: 'front_wrist',
    camera_front_fps: 29.97,
  }
  expect(sent({})).toEqual(expected)
  // The second camera's width is told only once that camera has an index, and index 0 counts as
  // one.
  expect(sent({ camera_wrist_index: 0 })).toEqual({ ...expected, camera_wrist_width: 1280 })
})
