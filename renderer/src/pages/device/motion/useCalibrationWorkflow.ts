import { useRef, useState } from 'react'
import { ApiError, api } from '../../../shared/api'
import { writeOrFind, writeOrSee } from '../../../shared/api/writeOrFind'
import { type DevicePortBindingRole, deviceSetupReadiness } from '../../../shared/device/deviceGuide'
import {
  calibrationIsCompleted,
  calibrationJobId,
  calibrationStepIndex,
  calibrationWorkflowState,
} from '../../../shared/device/workflowRecords'
import type { AsyncAction } from '../../../shared/hooks/useAsyncAction'
import { asRecord, type JsonObject } from '../../../shared/records/record'
import type { SetupWork } from './useSetupWork'

const ARMS_ARE_BUSY = 4007
const SERVO_IS_SILENT = { code: 4002 }

export type CalibrationMethod = 'auto' | 'manual'
export type CalibrationWorkflow = ReturnType<typeof useCalibrationWorkflow>

interface CalibrationOptions {
  action: AsyncAction
  arms: SetupWork
  /** The arms that are connected to a port of this computer. */
  boundArms: readonly DevicePortBindingRole[]
  /** Whether the arms can find their joints' travel by themselves. */
  canRunAlone: boolean
  onStart: (job: JsonObject) => void
}

/** Calibrates the arms: alone, or step by step with the operator's hands. */
export function useCalibrationWorkflow({ action, arms, boundArms, canRunAlone, onStart }: CalibrationOptions) {
  const [method, setMethod] = useState<CalibrationMethod>('auto')
  const [stopsConfirmed, setStopsConfirmed] = useState(false)
  const [continuing, setContinuing] = useState(false)
  /** The calibration after which the operator wanted another one. */
  const [outdatedId, setOutdatedId] = useState<string | null>(null)
  /** A backend that gives nothing up while a calibration waits is asked before the next one. */
  const mustGiveUpFirst = useRef(false)
  const job = arms.tasks.calibration
  const again = outdatedId !== null && (calibrationJobId(job) === outdatedId || !calibrationIsCompleted(job))
  const runsAlone = canRunAlone && method === 'auto'

  function chooseMethod(chosen: CalibrationMethod) {
    setMethod(chosen)
    setStopsConfirmed(false)
  }

  /** Arms that are calibrated stay so until they are measured anew: a start may be refused, and a look is none. */
  function prepareAgain(wanted: boolean) {
    setOutdatedId(wanted ? calibrationJobId(job) : null)
    setStopsConfirmed(false)
  }

  async function start() {
    if (action.busy || !arms.atRest) return
    const options = runsAlone ? { mode: 'auto_feetech', target: 'both', trigger: 'manual' } : {}
    const wasStopped = arms.stops.watch()
    await arms.start('device-calibration', async () => {
      // Arms that measure themselves begin at once.
      if (runsAlone || mustGiveUpFirst.current) await giveUpSaved(askWhetherArmsAnswer)
      if (wasStopped()) return
      const started = await arms.calibration.start(() => api.startCalibration({ reuse_existing: false, ...options }))
      if (started && calibrationJobId(started)) onStart(started)
    })
    // Who starts once more has to look once more.
    setStopsConfirmed(false)
  }

  /** The operator has done what the job waited for. */
  async function confirmStep() {
    if (action.busy) return
    const id = calibrationJobId(job)
    const stepOf = (record: unknown) => `${calibrationWorkflowState(record)} ${calibrationStepIndex(record)}`
    const goOn = () =>
      writeOrFind(
        () => api.nextCalibration(id),
        async () => {
          const seen = await api.getCalibration(id)
          return stepOf(seen) === stepOf(job) ? undefined : seen
        },
      )
    setContinuing(true)
    const wasStopped = arms.stops.watch()
    await action.run(async () => {
      await giveUpSaved().catch((error: unknown) => {
        mustGiveUpFirst.current = error instanceof ApiError && error.code === ARMS_ARE_BUSY
        throw error
      })
      if (!wasStopped()) await arms.calibration.command(goOn)
    })
    setContinuing(false)
  }

  /**
   * Arms that are measured by half must not count as calibrated, whatever dies meanwhile. So what was saved is given up
   * before the first measurement, and no earlier: `prepare` can still find that there will be none.
   */
  async function giveUpSaved(prepare?: () => Promise<void>) {
    const isSaved = async () => deviceSetupReadiness(await api.getSetup()).calibration
    if (!(await isSaved())) return
    await prepare?.()
    await writeOrSee(api.invalidateCalibrationSetup, async () => !(await isSaved()))
    // A trial from before says nothing of arms that are measured anew.
    arms.motion.keep(null)
    void arms.refresh()
  }

  /** A loose cable, or an arm without power, would only refuse the start. */
  async function askWhetherArmsAnswer() {
    for (const role of boundArms) {
      const { responded } = asRecord(await api.pingServo(role, 1))
      if (responded !== true) throw new ApiError('', `The ${role} arm does not answer`, 200, null, SERVO_IS_SILENT)
    }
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
