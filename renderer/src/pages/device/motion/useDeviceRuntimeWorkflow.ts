/*
 * Joins the arms' work, calibration, teleoperation trial and gravity workflow into the one object
 * the device screen draws from. All of them share the same `action` and the same `arms`, so `arms`
 * has to be created before the workflows that take it. The teleoperation state and the error flags
 * are derived anew on each render from the task records and the setup, while step changes asked
 * for by the operator pass through `requestDeviceStep`.
 */
import { useEffect, useEffectEvent, useRef } from 'react'
import { api, describeTaskErrorNotice } from '../../../shared/api'
import { requestActiveTaskAction } from '../../../shared/arms/activeTaskNavigation'
import { deviceGuideFamily } from '../../../shared/device/guides'
import { isSoftwareDeviceSetup, normalizeDeviceSetupDraft } from '../../../shared/device/setup'
import type { AsyncAction } from '../../../shared/hooks/useAsyncAction'
import type { Resource } from '../../../shared/hooks/useResource'
import { useT } from '../../../shared/i18n'
import { useActionToastFeedback } from '../../../shared/kit/toast'
import type { ProjectPurpose } from '../../../shared/project/project'
import type { DevicePageData } from '../steps/devicePageData'
import { enteredStep, type SetupStep } from '../steps/deviceSteps'
import { reportCalibrationEnd, reportCalibrationStart } from './calibrationReports'
import { teleopJudgedAbnormal, teleopReadinessState } from './teleopStepViewModel'
import { useCalibrationWorkflow } from './useCalibrationWorkflow'
import { useGravityWorkflow } from './useGravityWorkflow'
import { useHeldStep } from './useHeldStep'
import { useSetupWork } from './useSetupWork'
import { useTeleopWorkflow } from './useTeleopWorkflow'

interface DeviceRuntimeOptions {
  /** The screen's one busy action. */
  action: AsyncAction
  projectId: string
  purpose: ProjectPurpose
  /** Null until the screen has loaded. */
  data: DevicePageData | null
  reload: Resource<DevicePageData>['reload']
  step: SetupStep
  setStep: (step: SetupStep) => void
}

export type DeviceRuntimeWorkflow = ReturnType<typeof useDeviceRuntimeWorkflow>

/** What the screen does with arms that move: their calibration, and the trial whether the follower follows. */
export function useDeviceRuntimeWorkflow(options: DeviceRuntimeOptions) {
  const { action, projectId, purpose, data, reload, step, setStep } = options
  const t = useT()
  const setup = data?.setup ?? {}
  const { robot_type, leader_type, robot_port, leader_port, fps } = normalizeDeviceSetupDraft(setup)
  const softwareSetup = isSoftwareDeviceSetup(setup)
  // A ref, because the time is only read when the calibration ends and must not cause a render.
  const calibrationStartedAt = useRef(0)

  const arms = useSetupWork({
    action,
    data,
    reload,
    // The duration is in milliseconds: a start noted at 12000 and an end at 95000 report 83000.
    onCalibrationEnd: (job) =>
      reportCalibrationEnd(projectId, setup, job, performance.now() - calibrationStartedAt.current),
  })
  useHeldStep(arms, step, setStep)

  // `boundArms` lists the arms pinged before a calibration gives up the saved one; with software
  // arms it is empty, so that loop asks nobody.
  const calibration = useCalibrationWorkflow({
    action,
    arms,
    boundArms: softwareSetup ? [] : purpose === 'remote_teleop' ? ['follower'] : ['leader', 'follower'],
    canRunAlone: deviceGuideFamily(robot_type) === 'so-arm',
    // Runs after the backend has named the job, so the pings and the giving up before it do not
    // count towards the duration.
    onStart(job) {
      calibrationStartedAt.current = performance.now()
      reportCalibrationStart(projectId, job)
    },
  })
  // Goes straight to the step, so the chosen method and a wish to calibrate again stay as they
  // are, unlike in `requestDeviceStep`.
  const returnToCalibration = () => setStep('calibration')
  const teleop = useTeleopWorkflow({ action, arms, softwareSetup, fps, returnToCalibration })
  const gravity = useGravityWorkflow(action, arms)

  const { tasks, observationErrors } = arms
  const calibrationError = describeTaskErrorNotice(tasks.calibration.error)
  useActionToastFeedback(action.errorNotice, action.message, { key: 'device-action-feedback' })

  // `starting` is narrowed to the teleoperation start, while `stopping` covers a stop of any work;
  // it only matters here while a motion test is unfinished.
  const teleopState = teleopReadinessState({
    tasks,
    setup,
    starting: arms.starting === 'device-teleop',
    stopping: arms.stopping,
  })

  function requestDeviceStep(requested: SetupStep) {
    // The step entered may differ from the one requested, so the comparison uses `entered`: a
    // request that resolves to the current step changes nothing.
    const entered = enteredStep(requested, setup, purpose)
    if (entered === step) return
    calibration.prepareAgain(false)
    // Who comes back later has to look at the arms once more.
    if (entered === 'calibration') calibration.chooseMethod('auto')
    // The step and the trouble change only inside the callback, so both stay untouched until
    // `requestActiveTaskAction` runs it.
    requestActiveTaskAction(() => {
      arms.forgetTrouble()
      setStep(entered)
    })
  }

  // What was learned of other arms, or of arms at other ports, says nothing of these.
  const binding = [robot_type, leader_type, robot_port, leader_port].join()
  // Drops only records of work that is over; a running task keeps its record. On the first run
  // there are no records, so nothing happens.
  const forget = useEffectEvent(() => {
    for (const task of [arms.calibration, arms.sessionZero, arms.motion, arms.gravity]) {
      if (task.record && task.task.isOver(task.record)) task.keep(null)
    }
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: another binding is the reason to forget.
  useEffect(() => forget(), [binding])

  return {
    step,
    setup,
    purpose,
    softwareSetup,
    busy: action.busy,
    /** The last action came to nothing. */
    failed: action.errorNotice !== null,
    arms,
    calibration,
    teleop,
    teleopState,
    gravity,
    calibrationStepError: Boolean(calibrationError ?? observationErrors.calibration),
    teleopStepError:
      teleopJudgedAbnormal(setup) ||
      teleopState === 'failed' ||
      Boolean(
        observationErrors.motion ?? observationErrors.sessionZero ?? describeTaskErrorNotice(tasks.sessionZero.error),
      ),
    requestDeviceStep,
    // The purpose is checked first, so software arms set up for action playback go to the activity
    // page, not to the data page.
    finishSetupAndContinue() {
      if (purpose === 'action_playback') window.location.hash = '#/activity'
      // Arms that exist in software alone have no real cameras around them.
      else if (softwareSetup) window.location.hash = '#/data'
      else setStep('camera')
    },
    exportDeviceDiagnostics: () => action.run(api.downloadSetupDiagnostics, t('device.diagnostics.exported')),
  }
}
