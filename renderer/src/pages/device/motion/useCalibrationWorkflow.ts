import { useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { api } from '../../../shared/api'
import { writeOrFind, writeOrSee } from '../../../shared/api/writeOrFind'
import { CALIBRATION, taskIsEnding } from '../../../shared/arms/deviceTasks'
import { deviceSetupReadiness, manualCalibrationAwaitingNext } from '../../../shared/device/deviceGuide'
import {
  calibrationIsCompleted,
  calibrationIsTerminal,
  calibrationJobId,
  calibrationMode,
  calibrationStepIndex,
  calibrationWorkflowState,
} from '../../../shared/device/workflowRecords'
import type { AsyncAction } from '../../../shared/hooks/useAsyncAction'
import { projectRecordId } from '../../../shared/projectList'
import { asRecord, type JsonObject } from '../../../shared/records/record'
import type { ArmsWork } from './useArmsWork'

/** The job that has begun to measure the arms: what it leaves undone must be known after a crash as well. */
const MEASURING_KEY = 'vantorel.robotics.device.measuring'

export type CalibrationMethod = 'auto' | 'manual'
export type CalibrationWorkflow = ReturnType<typeof useCalibrationWorkflow>

interface CalibrationOptions {
  action: AsyncAction
  arms: ArmsWork
  projectId: string
  setup: JsonObject
  /** Whether the arms can find their joints' travel by themselves. */
  canRunAlone: boolean
  onStart: (job: JsonObject) => void
}

/** Calibrates the arms: alone, or step by step with the operator's hands. */
export function useCalibrationWorkflow({ action, arms, projectId, setup, canRunAlone, onStart }: CalibrationOptions) {
  const [method, setMethod] = useState<CalibrationMethod>('auto')
  const [stopsConfirmed, setStopsConfirmed] = useState(false)
  const [continuing, setContinuing] = useState(false)
  const [again, setAgain] = useState(false)
  const runsAlone = canRunAlone && method === 'auto'

  function chooseMethod(chosen: CalibrationMethod) {
    setMethod(chosen)
    setStopsConfirmed(false)
  }

  /** Arms that are calibrated stay so until they are measured anew: a start may be refused, and a look is none. */
  function prepareAgain(wanted: boolean) {
    setAgain(wanted)
    setStopsConfirmed(false)
  }

  async function start() {
    if (action.busy || !arms.atRest) return
    const options = runsAlone ? { mode: 'auto_feetech', target: 'both', trigger: 'manual' } : {}
    await arms.start('device-calibration', async () => {
      const job = await arms.calibration.start(() => api.startCalibration({ reuse_existing: false, ...options }))
      if (calibrationJobId(job)) onStart(job)
    })
    // Who starts once more has to look once more.
    setStopsConfirmed(false)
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

  const job = arms.tasks.calibration
  const seenAtWork = useRef('')
  const followMeasuring = useEffectEvent(() => {
    const id = calibrationJobId(job)
    // A setup that was not read yet says nothing.
    if (!id || !setup.readiness) return
    if (seenAtWork.current === id && calibrationIsCompleted(job)) setAgain(false)
    seenAtWork.current = calibrationIsTerminal(job) ? '' : id
    if (!taskIsEnding(CALIBRATION, job)) {
      // Arms that wait for their first pose are still as they were.
      const isUntouched =
        manualCalibrationAwaitingNext(calibrationMode(job), job.status) && calibrationStepIndex(job) === 0
      if (isUntouched || localStorage.getItem(MEASURING_KEY) === id) return
      localStorage.setItem(MEASURING_KEY, id)
      // A trial from before says nothing of arms that are measured anew.
      arms.motion.keep(null)
    } else if (localStorage.getItem(MEASURING_KEY) === id && calibrationIsTerminal(job)) {
      localStorage.removeItem(MEASURING_KEY)
      if (!calibrationIsCompleted(job) && deviceSetupReadiness(setup).calibration) void giveUpSaved(id)
    }
  })
  // Before the screen shows the end: it must not call arms calibrated that are measured by half.
  // biome-ignore lint/correctness/useExhaustiveDependencies: every news of the job is the reason to look at it.
  useLayoutEffect(() => followMeasuring(), [job])

  /** What was saved does not fit arms whose new calibration was cut off. */
  async function giveUpSaved(cutOffId: string) {
    setAgain(true)
    let isGivenUp = false
    await action.run(async () => {
      // The backend gives up that of the project that is open by now.
      if (projectRecordId(asRecord(await api.getActiveProject())) !== projectId) return
      await writeOrSee(api.invalidateCalibrationSetup, async () => {
        return !deviceSetupReadiness(await api.getSetup()).calibration
      })
      isGivenUp = true
      void arms.refresh()
    })
    if (!isGivenUp) localStorage.setItem(MEASURING_KEY, cutOffId)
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
