import { useState } from 'react'
import { api } from '../../../shared/api'
import { writeOrFind, writeOrSee } from '../../../shared/api/writeOrFind'
import { deviceSetupReadiness } from '../../../shared/device/deviceGuide'
import {
  calibrationJobId,
  calibrationStepIndex,
  calibrationWorkflowState,
} from '../../../shared/device/workflowRecords'
import type { AsyncAction } from '../../../shared/hooks/useAsyncAction'
import type { JsonObject } from '../../../shared/records/record'
import type { ArmsWork } from './useArmsWork'

export type CalibrationMethod = 'auto' | 'manual'
export type CalibrationWorkflow = ReturnType<typeof useCalibrationWorkflow>

interface CalibrationOptions {
  action: AsyncAction
  arms: ArmsWork
  /** Whether the arms can find their joints' travel by themselves. */
  canRunAlone: boolean
  onStart: (job: JsonObject) => void
}

/** Calibrates the arms: alone, or step by step with the operator's hands. */
export function useCalibrationWorkflow({ action, arms, canRunAlone, onStart }: CalibrationOptions) {
  const [method, setMethod] = useState<CalibrationMethod>('auto')
  const [stopsConfirmed, setStopsConfirmed] = useState(false)
  const [continuing, setContinuing] = useState(false)
  const [again, setAgain] = useState(false)
  const runsAlone = canRunAlone && method === 'auto'

  function chooseMethod(chosen: CalibrationMethod) {
    setMethod(chosen)
    setStopsConfirmed(false)
  }

  /** Arms that are calibrated stay so until the operator starts: he may only have looked. */
  function prepareAgain(wanted: boolean) {
    setAgain(wanted)
    setStopsConfirmed(false)
  }

  async function start() {
    if (action.busy || !arms.atRest) return
    const options = runsAlone ? { mode: 'auto_feetech', target: 'both', trigger: 'manual' } : {}
    const stops = arms.stops.current
    await arms.start('device-calibration', async () => {
      if (again) await giveUpSaved()
      if (arms.stops.current !== stops) return
      const job = await arms.calibration.start(() => api.startCalibration({ reuse_existing: false, ...options }))
      if (calibrationJobId(job)) onStart(job)
    })
    // Who starts once more has to look once more.
    prepareAgain(false)
  }

  /** The operator has done what the job waited for. */
  async function confirmStep() {
    if (action.busy) return
    const before = arms.tasks.calibration
    const id = calibrationJobId(before)
    const stepOf = (job: unknown) => `${calibrationWorkflowState(job)} ${calibrationStepIndex(job)}`
    const goOn = () =>
      writeOrFind(
        () => api.nextCalibration(id),
        async () => {
          const job = await api.getCalibration(id)
          return stepOf(job) === stepOf(before) ? undefined : job
        },
      )
    setContinuing(true)
    await action.run(() => arms.calibration.command(goOn))
    setContinuing(false)
  }

  /** What is measured anew says nothing any more, also when the new calibration is cut off. */
  async function giveUpSaved() {
    await writeOrSee(api.invalidateCalibrationSetup, async () => {
      return !deviceSetupReadiness(await api.getSetup()).calibration
    })
    arms.calibration.keep(null)
    arms.motion.keep(null)
  }

  return {
    method,
    chooseMethod,
    stopsConfirmed,
    setStopsConfirmed,
    continuing,
    start,
    confirmStep,
    again,
    prepareAgain,
  }
}
