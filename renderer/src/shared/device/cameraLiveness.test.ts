/*
 * Checks which camera roles a backend verdict reports as missing and which roles a saved setup
 * leaves without a camera.
 */
import { expect, test } from 'vitest'
import { missingCameraRoleKeys, unboundCameraRoles } from './cameraLiveness'

const role = (name: string, status: string) => ({ role: name, status })
// The backend's 'secondary' comes out as 'wrist', and a status of 'legacy' is not a loss.
test.each([
  { verdict: { roles: [role('front', 'ok'), role('secondary', 'missing')] }, missing: ['wrist'] },
  { verdict: { roles: [role('front', 'missing'), role('secondary', 'legacy')] }, missing: ['front'] },
  { verdict: { roles: 'front' }, missing: [] },
  { verdict: null, missing: [] },
])('$verdict misses $missing', ({ verdict, missing }) => {
  expect(missingCameraRoleKeys(verdict)).toEqual(missing)
})

// Index 0 is a bound camera. A blank snake_case value hides the camelCase one, and an empty setup
// lacks both roles while null lacks none.
test.each([
  { setup: { camera_front_index: 0, camera_wrist_index: '1' }, unbound: [] },
  { setup: { camera_front_index: 0, camera_wrist_index: ' ', cameraWristIndex: 1 }, unbound: ['wrist'] },
  { setup: { camera_front_index: 0, camera_wrist_index: 1, camera_setup_skipped: true }, unbound: ['front', 'wrist'] },
  { setup: {}, unbound: ['front', 'wrist'] },
  { setup: null, unbound: [] },
])('$setup lacks $unbound', ({ setup, unbound }) => {
  expect(unboundCameraRoles(setup)).toEqual(unbound)
})
