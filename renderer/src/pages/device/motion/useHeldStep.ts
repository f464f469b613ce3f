/*
 * Works out the step at which the operator must stay while the arms are not at rest, and moves the
 * screen there. Navigation and quitting are handed to the shared `useHeldScreen` in one call.
 */
import { useEffect } from 'react'
import type { DeviceNavigationReason } from '../../../shared/arms/deviceWork'
import { useHeldScreen } from '../../../shared/arms/useHeldScreen'
import type { SetupStep } from '../steps/deviceSteps'
import type { SetupWork } from './useSetupWork'

const TASK_NAMES = {
  'device-session-zero': 'navigationGuard.task.sessionZero',
  'device-gravity': 'navigationGuard.task.gravity',
  'device-calibration': 'navigationGuard.task.calibration',
  'device-teleop': 'navigationGuard.task.teleop',
} as const satisfies Record<DeviceNavigationReason, string>

/** Keeps the operator at the step from which the arms can be stopped, as long as something moves them. */
export function useHeldStep(
  { holder, atRest, stopAndWait }: SetupWork,
  step: SetupStep,
  setStep: (step: SetupStep) => void,
) {
  // A null here leaves the operator free to choose a step. A session zero in progress gives
  // 'teleop', since calibration alone has another place.
  const heldStep = atRest ? null : holder === 'device-calibration' ? 'calibration' : 'teleop'
  useEffect(() => {
    // Any attempt to change the step is turned back after the render, for as long as `heldStep` is
    // set.
    if (heldStep && step !== heldStep) setStep(heldStep)
  }, [heldStep, step, setStep])

  // `quitReason` takes the holder as it is, null included, whereas `task` needs a name even when
  // nothing is held.
  useHeldScreen({
    held: holder !== null,
    task: TASK_NAMES[holder ?? 'device-teleop'],
    quitReason: holder,
    stop: stopAndWait,
  })

  return heldStep
}
