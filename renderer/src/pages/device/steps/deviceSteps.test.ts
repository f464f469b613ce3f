/*
 * Checks the rules for entering setup steps and for drawing the stepper, both called directly with
 * plain objects. The tables vary purpose and readiness, since these two decide which steps exist
 * and how far a wish may lead.
 */
import { expect, test } from 'vitest'
import type { ProjectPurpose } from '../../../shared/project/project'
import { buildStepperCells, enteredStep, type SetupStep } from './deviceSteps'

/**
 * Steps that are not named are absent instead of false: done('model') gives { readiness: { model:
 * true } }.
 */
const done = (...steps: SetupStep[]) => ({ readiness: Object.fromEntries(steps.map((step) => [step, true])) })

// The columns are purpose, wish, steps done and step entered. In the first row ports is the first
// open step and comes before calibration, so the wish falls back to it.
test.each<[ProjectPurpose, SetupStep, SetupStep[], SetupStep]>([
  ['ai_training', 'calibration', ['model'], 'ports'],
  ['ai_training', 'teleop', ['model', 'ports', 'calibration'], 'teleop'],
  ['ai_training', 'model', [], 'model'],
  // Cameras need no arm, but a remote operator needs an arm that is ready.
  ['ai_training', 'camera', [], 'camera'],
  ['remote_teleop', 'camera', ['model', 'ports'], 'calibration'],
  ['remote_teleop', 'camera', ['model', 'ports', 'calibration'], 'camera'],
])('in a project for %s, asking for %s with %o done leads to %s', (purpose, requested, ready, entered) => {
  expect(enteredStep(requested, done(...ready), purpose)).toBe(entered)
})

// Positions are counted after the purpose has dropped its step, so camera is 5 in training but 4
// in remote_teleop.
test.each<[ProjectPurpose, string]>([
  ['ai_training', '1 model, 2 ports, 3 calibration, 4 teleop, 5 camera'],
  ['action_playback', '1 model, 2 ports, 3 calibration, 4 teleop'],
  ['remote_teleop', '1 model, 2 ports, 3 calibration, 4 camera'],
])('a project for %s takes the steps %s', (purpose, steps) => {
  const cells = buildStepperCells({ setup: {}, purpose, errors: {}, softwareSetup: false })
  expect(cells.map(({ position, id }) => `${position} ${id}`).join(', ')).toBe(steps)
})

test('a step with an error is never shown as done, and software arms have nothing to plug in', () => {
  const cells = buildStepperCells({
    setup: done('model', 'teleop'),
    purpose: 'ai_training',
    errors: { teleop: true },
    softwareSetup: true,
  })
  // Teleop is both ready and in error here, and the error has to win.
  expect(cells.map(({ state, disabled }) => (disabled ? 'out of reach' : state))).toEqual([
    'done',
    'out of reach',
    'out of reach',
    'error',
    'out of reach',
  ])
})
