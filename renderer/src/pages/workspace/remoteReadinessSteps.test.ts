/*
 * Checks the wording of the three readiness steps and which one is current, for setups with either
 * spelling of the keys.
 */
import { expect, test } from 'vitest'
import { setLanguage, t } from '../../shared/i18n'
import { remoteReadinessSteps } from './remoteReadinessSteps'

setLanguage('en')

test.each([
  { setup: {}, steps: ['>Waiting for binding', 'Waiting for calibration', 'Waiting for setup'] },
  {
    setup: { robot_port: 'COM12', completed: true, camera_front_index: 0, camera_wrist_index: 0 },
    steps: ['COM12', '>Waiting for calibration', '2 enabled'],
  },
  {
    setup: { robotPort: 'COM12', robot_model: 'SO100', calibration_ready: true, camera_front_index: ' ' },
    steps: ['SOARM', 'Done', '>Waiting for setup'],
  },
])('$setup is as far as $steps', ({ setup, steps }) => {
  // `>` marks the current step. In the second case, camera index 0 counts as a camera, and
  // `completed` doesn't stand for calibration.
  expect(remoteReadinessSteps(setup, t).map(({ state, current }) => (current ? `>${state}` : state))).toEqual(steps)
})
