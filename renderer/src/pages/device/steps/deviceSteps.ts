import { type DeviceSetupStep, deviceSetupReadiness } from '../../../shared/device/deviceGuide'
import type { TranslationKey } from '../../../shared/i18n'
import type { ProjectPurpose } from '../../../shared/project/project'

export type SetupStep = DeviceSetupStep

const setupStepIds = [
  { id: 'model', key: 'device.step.model' },
  { id: 'ports', key: 'device.step.ports' },
  { id: 'calibration', key: 'device.step.calibration' },
  { id: 'teleop', key: 'device.step.teleop' },
  { id: 'camera', key: 'device.step.camera' },
] as const satisfies readonly { id: SetupStep; key: TranslationKey }[]

/** Recorded motions need no cameras, and a remote operator brings the leader. */
const LEFT_OUT: Partial<Record<ProjectPurpose, SetupStep>> = { action_playback: 'camera', remote_teleop: 'teleop' }

/** In the order in which the operator takes them. */
export function visibleSetupSteps(purpose: ProjectPurpose) {
  return setupStepIds.filter(({ id }) => id !== LEFT_OUT[purpose])
}

/** Where a wish for a step leads: no further than to the first one that the backend does not count as done. */
export function enteredStep(requested: SetupStep, setup: unknown, purpose: ProjectPurpose): SetupStep {
  // The cameras of a training project can be bound at any time.
  if (requested === 'camera' && purpose === 'ai_training') return requested
  const steps = visibleSetupSteps(purpose).map(({ id }) => id)
  const firstOpen = openSetupStep(setup, purpose)
  return firstOpen && steps.indexOf(requested) > steps.indexOf(firstOpen) ? firstOpen : requested
}

/** The first step that the backend does not count as done, perhaps leaving one out; none when all are. */
export function openSetupStep(setup: unknown, purpose: ProjectPurpose, except?: SetupStep): SetupStep | undefined {
  const readiness = deviceSetupReadiness(setup)
  return visibleSetupSteps(purpose).find(({ id }) => id !== except && !readiness[id])?.id
}

export interface StepperCell {
  id: SetupStep
  key: (typeof setupStepIds)[number]['key']
  position: number
  state: 'open' | 'done' | 'error'
  disabled: boolean
}

interface StepperState {
  setup: unknown
  purpose: ProjectPurpose
  errors: Partial<Record<SetupStep, boolean>>
  softwareSetup: boolean
}

export function buildStepperCells({ setup, purpose, errors, softwareSetup }: StepperState): StepperCell[] {
  const readiness = deviceSetupReadiness(setup)
  return visibleSetupSteps(purpose).map(({ id, key }, index) => ({
    id,
    key,
    position: index + 1,
    state: errors[id] ? 'error' : readiness[id] ? 'done' : 'open',
    // Arms that exist only in software have nothing to plug in, to calibrate or to film.
    disabled: softwareSetup && id !== 'model' && id !== 'teleop',
  }))
}
