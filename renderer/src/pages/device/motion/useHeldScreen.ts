/*
 * Ties the setup screen to whatever has the arms: it forces the matching step, guards navigation
 * and hands the holder to the quit guard. The step follows `atRest`, while both guards follow
 * `holder`.
 */
import { useEffect } from 'react'
import { useActiveTaskNavigationGuard } from '../../../shared/arms/activeTaskNavigation'
import { useQuitGuard } from '../../../shared/arms/useQuitGuard'
import { useT } from '../../../shared/i18n'
import type { SetupStep } from '../steps/deviceSteps'
import type { DeviceNavigationReason } from './currentDeviceTasks'
import type { ArmsWork } from './useArmsWork'

/**
 * `satisfies` makes a reason without a name a type error, so the lookup below cannot miss.
 */
const TASK_NAMES = {
  'device-session-zero': 'navigationGuard.task.sessionZero',
  'device-gravity': 'navigationGuard.task.gravity',
  'device-calibration': 'navigationGuard.task.calibration',
  'device-teleop': 'navigationGuard.task.teleop',
} as const satisfies Record<DeviceNavigationReason, string>

/** Keeps the operator at the step from which the arms can be stopped, as long as something moves them. */
export function useHeldScreen(
  { holder, atRest, stopAndWait }: ArmsWork,
  step: SetupStep,
  setStep: (step: SetupStep) => void,
) {
  const t = useT()
  // Calibration has its own step; all else is held at teleop. With 'device-gravity' moving, for
  // example, the result is 'teleop'.
  const heldStep = atRest ? null : holder === 'device-calibration' ? 'calibration' : 'teleop'
  useEffect(() => {
    // The comparison ends the loop: once the step matches, nothing is set again.
    if (heldStep && step !== heldStep) setStep(heldStep)
  }, [heldStep, step, setStep])

  // The fallback name merely satisfies the lookup, as the guard is inactive without a holder.
  useActiveTaskNavigationGuard({
    active: holder !== null,
    reason: t(TASK_NAMES[holder ?? 'device-teleop']),
    stop: stopAndWait,
  })

  useQuitGuard(holder)

  return heldStep
}
