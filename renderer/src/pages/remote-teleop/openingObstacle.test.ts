/*
 * Checks what keeps the service from opening: first gaps in the stored setup, then faults in the
 * hardware at that moment. Details that are not known, such as a null setup, camera check or arm
 * status, must not block.
 */
import { expect, test } from 'vitest'
import { setLanguage, t } from '../../shared/i18n'
import { hardwareObstacle, setupObstacle } from './openingObstacle'

setLanguage('en')

/**
 * Camera index 0 is a bound camera, so a plain truthiness test would break the READY row.
 * Calibration is left out here, and only an explicit false blocks.
 */
const READY = {
  robot_port: 'COM4',
  robot_type: 'so101_follower',
  robot_id: 'so101_follower',
  camera_front_index: 0,
  camera_wrist_index: '/dev/video2',
}

test.each([
  { setup: null, reason: undefined },
  { setup: READY, reason: undefined },
  { setup: { ...READY, readiness: { calibration: 'later' } }, reason: undefined },
  { setup: { ...READY, readiness: { calibration: false } }, reason: 'follower_required' },
  { setup: { ...READY, robot_id: ' ' }, reason: 'follower_required' },
  { setup: { ...READY, camera_wrist_index: null }, reason: 'camera_required' },
  { setup: { ...READY, camera_setup_skipped: true }, reason: 'camera_required' },
])('$setup keeps the service closed because of $reason', ({ setup, reason }) => {
  expect(setupObstacle(setup, t)?.reason).toBe(reason)
})

// The first camera pattern ends at "service", so it also proves that no empty brackets follow when
// no role is named. In the next row both camera and arm fail, and the camera is reported.
test.each([
  { cameras: null, arm: null, obstacle: null },
  { cameras: { all_found: true, roles: [] }, arm: { connected: false, mode: 'idle', error: 0 }, obstacle: null },
  { cameras: { all_found: false, roles: [] }, arm: null, obstacle: /before enabling the remote service$/ },
  {
    cameras: { all_found: false, roles: [{ role: 'secondary', status: 'missing' }] },
    arm: { mode: 'fault' },
    obstacle: /\(Gripper Camera\)$/,
  },
  { cameras: null, arm: { connected: false, mode: 'fault' }, obstacle: /fault state/ },
  { cameras: null, arm: { mode: 'idle', error: 'overheated' }, obstacle: /fault state/ },
])('cameras $cameras and arm $arm: $obstacle', ({ cameras, arm, obstacle }) => {
  const message = hardwareObstacle(cameras, arm, t)?.message
  if (obstacle) expect(message).toMatch(obstacle)
  else expect(message).toBeUndefined()
})
