/*
 * Checks that a setup read back after a release counts as confirmed only when the right fields are
 * empty. The port cases also demand that everything else they vary stayed the same, whereas the
 * camera cases look at one camera alone.
 */
import { expect, test } from 'vitest'
import { cameraBindingMutationConfirmed, portBindingMutationConfirmed } from './deviceBindingDraft'

const before = { leader_port: 'COM3', robot_port: 'COM4', robot_type: 'so100_follower', fps: 30 }

// The leaderPort spelling must count as a bound port too, or a release that did not happen would
// pass as confirmed.
test.each([
  { name: 'let go', now: { ...before, leader_port: null }, confirmed: true },
  { name: 'still there', now: before, confirmed: false },
  {
    name: 'still there by its other name',
    now: { ...before, leader_port: null, leaderPort: 'COM3' },
    confirmed: false,
  },
  { name: 'let go with the other arm', now: { ...before, leader_port: '', robot_port: '' }, confirmed: false },
  { name: 'let go with a new frame rate', now: { ...before, leader_port: '', fps: 15 }, confirmed: false },
])('the leader port is $name: $confirmed', ({ now, confirmed }) => {
  expect(portBindingMutationConfirmed(now, before, 'leader')).toBe(confirmed)
})

// Index 0 is a real camera, not an empty value.
test.each([
  { now: { camera_front_index: null, fps: 15 }, role: 'front', confirmed: true },
  { now: { camera_front_index: 0 }, role: 'front', confirmed: false },
  { now: { camera_wrist_stable_id: 'usb-1' }, role: 'secondary', confirmed: false },
  { now: { camera_front_index: 0 }, role: 'secondary', confirmed: true },
] as const)('$now has no $role camera: $confirmed', ({ now, role, confirmed }) => {
  expect(cameraBindingMutationConfirmed(now, role)).toBe(confirmed)
})
