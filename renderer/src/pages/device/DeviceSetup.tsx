/*
 * Runs the device setup of one project as a series of steps: model, ports, calibration, teleop and
 * camera. The setup record is loaded once and handed to hooks for the profile, ports, servos,
 * cameras and running arms, which share one action and one save queue, so that a single busy flag
 * can disable the controls of every step. After a change the record is read again, and the screen
 * follows from it. Failures and unread data are answered before the steps are drawn, while dialogs
 * that concern running arms are drawn whatever the step.
 */
import { FileWarning } from 'lucide-react'
import { type ReactNode, useCallback, useEffect, useState } from 'react'
import { api } from '../../shared/api'
import { writeOrSee } from '../../shared/api/writeOrFind'
import { routeQueryValue } from '../../shared/desktop/routeQuery'
import type { DevicePortBindingRole } from '../../shared/device/deviceGuide'
import { deviceAuthorizationGuidance } from '../../shared/device/guidance'
import { deviceGuideFamily } from '../../shared/device/guides'
import { isPhysicalK330RsFollower } from '../../shared/device/profiles'
import { isSoftwareDeviceSetup, setupRobotType } from '../../shared/device/setup'
import { trackDeviceSetupFunnelSuccess } from '../../shared/deviceSetupFunnel'
import { useAsyncAction } from '../../shared/hooks/useAsyncAction'
import { useResource } from '../../shared/hooks/useResource'
import { useSilentObservation } from '../../shared/hooks/useSilentObservation'
import { useT } from '../../shared/i18n'
import { IconButton } from '../../shared/kit/Button'
import { Notice } from '../../shared/kit/layout'
import { ScreenPlaceholder } from '../../shared/kit/ScreenPlaceholder'
import type { ProjectPurpose } from '../../shared/project/project'
import type { JsonObject } from '../../shared/records/record'
import { DeviceCameraStep } from './cameras/DeviceCameraStep'
import { useCameraScan } from './cameras/useCameraScan'
import { DeviceAuthorizationForm } from './DeviceAuthorizationForm'
import { DeviceModelSection } from './DeviceModelSection'
import { DeviceSetupFailure } from './DeviceSetupFailure'
import { DeviceInstallGuideModal } from './install/DeviceInstallGuideModal'
import { useInstallGuide } from './install/useInstallGuide'
import { DeviceCalibrationSection } from './motion/DeviceCalibrationSection'
import { DeviceRuntimeDialogs } from './motion/DeviceRuntimeDialogs'
import { DeviceTeleopSection } from './motion/DeviceTeleopSection'
import { UnseenArmsStop } from './motion/UnseenArmsStop'
import { useDeviceRuntimeWorkflow } from './motion/useDeviceRuntimeWorkflow'
import { DeviceConnectionSection } from './ports/DeviceConnectionSection'
import { ServoCheckModal } from './ports/ServoCheckModal'
import { usePortBindingWorkflow } from './ports/usePortBindingWorkflow'
import { useServoCheck } from './ports/useServoCheck'
import { ResetSetupDialog } from './ResetSetupDialog'
import { DeviceStepper } from './steps/DeviceStepper'
import { loadDevicePageData } from './steps/devicePageData'
import { buildStepperCells, enteredStep, type SetupStep, visibleSetupSteps } from './steps/deviceSteps'
import { useSetupSaves } from './steps/useSetupSaves'
import { useDeviceProfileWorkflow } from './useDeviceProfileWorkflow'

interface DeviceSetupProps {
  /**
   * An empty id counts as no project. The setup can still be mounted with it while arms are at
   * work.
   */
  projectId: string
  purpose: ProjectPurpose
  /** Shown once the arms rest. */
  withoutProject: ReactNode
}

/**
 * One shared object, so that effects and hooks that depend on the setup do not see a new value at
 * each render while nothing is loaded.
 */
const NO_SETUP: JsonObject = {}

/** The step that the link to this screen asked for. */
const linkedStep = (): SetupStep => (routeQueryValue('step') === 'ports' ? 'ports' : 'model')

/** The device setup of one project; another project begins with a fresh one. */
export function DeviceSetup({ projectId, purpose, withoutProject }: DeviceSetupProps) {
  const t = useT()
  const action = useAsyncAction()
  const device = useResource(loadDevicePageData, [])
  const cameraAccess = useResource(api.getCameraAccess, [])
  // Passed as a function, so the route is read at mount, before the effect below removes the query
  // from it.
  const [step, setStep] = useState<SetupStep>(linkedStep)
  const [entered, setEntered] = useState(false)
  const [servoDialogRole, setServoDialogRole] = useState<DevicePortBindingRole | null>(null)

  const setup = device.data?.setup ?? NO_SETUP
  // Runs during render, so React renders again with the right step before anything of the linked
  // one is shown. The entered flag lets it happen once; without it, each later render would move
  // the operator again. Partial data does not count, because the step is chosen from what the
  // setup holds.
  if (device.data && !device.data.isPartial && !entered) {
    setEntered(true)
    setStep(enteredStep(step, setup, purpose))
  }
  const { reload } = device
  const readTheRest = useCallback(() => reload({ silent: true }), [reload])
  // Partial data is read again silently until it is whole, which keeps the present screen in place
  // meanwhile.
  useSilentObservation(device.data?.isPartial === true, 1000, readTheRest)
  const followerOnly = purpose === 'remote_teleop'
  const softwareSetup = isSoftwareDeviceSetup(setup)
  const family = deviceGuideFamily(setupRobotType(setup))

  const usesCan = isPhysicalK330RsFollower(setupRobotType(setup))
  // Robots that do not use CAN get null without a request. The dependency makes the runtime be
  // read when another robot type is chosen.
  const canRuntime = useResource(async () => (usesCan ? api.getCanRuntime() : null), [usesCan])

  const runtime = useDeviceRuntimeWorkflow({
    action,
    projectId,
    purpose,
    data: device.data,
    reload: device.reload,
    step,
    setStep,
  })
  const saves = useSetupSaves({ action, projectId, setup, reload: device.reload })
  const profile = useDeviceProfileWorkflow({ setup, followerOnly, saves })
  const guide = useInstallGuide(setup, followerOnly)
  // The step alone is not enough: a link can name the ports before the setup has been read, and
  // arms at work must rest first. Port binding and the servo check both go by this flag.
  const showsPorts = entered && step === 'ports' && runtime.arms.atRest
  const ports = usePortBindingWorkflow({
    action,
    saves,
    projectId,
    setup,
    canRuntime: canRuntime.data,
    followerOnly,
    shown: showsPorts,
  })
  // Comes after the port workflow because it needs that workflow's scanAnew.
  const servos = useServoCheck(setup, showsPorts, ports.scanAnew)
  const cameraScan = useCameraScan(step === 'camera')
  // Actions and saves are tracked apart, and either one must hold the controls back.
  const busy = action.busy || saves.saving

  useEffect(() => {
    // It counts once: another project begins at the first step.
    if (linkedStep() !== 'model') window.history.replaceState(null, '', '#/device')
  }, [])

  // Goes by the setup as read, not by a button press, and so runs again with each new setup
  // object.
  useEffect(() => {
    trackDeviceSetupFunnelSuccess(projectId, setup, { projectType: purpose })
  }, [projectId, setup, purpose])

  // A software setup goes straight to teleop, past ports and calibration. Any other setup goes to
  // the ports, where the install guide opens unless it was hidden.
  function continueAfterSavedProfile() {
    if (softwareSetup) return setStep('teleop')
    setStep('ports')
    guide.openUnlessHidden()
  }

  // The step is compared inside the state update because the confirmation takes time: the step
  // captured at the click would still be the ports, even if the operator has since opened the
  // model step.
  async function continueAfterPorts() {
    const confirmed = await ports.confirmConnections()
    // An operator who has gone to another step meanwhile stays there.
    if (confirmed) setStep((current) => (current === 'ports' ? 'calibration' : current))
  }

  // A servo check on this role is stopped before its binding goes away. A check that runs on the
  // other role is left alone.
  function clearPortBinding(role: DevicePortBindingRole) {
    if (servos.activeRole === role) servos.stopServoCheck()
    ports.clearPortBinding(role)
  }

  async function submitAuthorization(password: string) {
    // Asks the backend anew for both answers, since the values held by the component date from
    // before the password was sent. The local names hide the outer ones on purpose of this check
    // alone.
    const isAuthorized = async () => {
      const [setup, cameraAccess] = await Promise.all([api.getSetup(), api.getCameraAccess()])
      return !deviceAuthorizationGuidance({ setup, cameraAccess }).required
    }
    const authorized = await action.run(
      () => writeOrSee(() => api.authorizeDevices(password), isAuthorized),
      t('device.auth.done'),
    )
    if (authorized) {
      // What was seen before the authorization still says that it is missing.
      device.reload({ silent: true })
      cameraAccess.reload({ silent: true })
      // The scan's answer is part of the same guidance, so an old one could keep the form on
      // screen.
      cameraScan.reload()
    }
    return authorized
  }

  // Hooks must all be called above this point, because the returns below would otherwise change
  // their order between renders. Partial data is enough when a task holds the arms: with a holder
  // of device-session-zero the steps and its dialog are drawn, while with no holder the
  // placeholder waits for the rest.
  const isUnread = !device.data || (device.data.isPartial && runtime.arms.holder === null)
  if (isUnread || device.status === 'error') {
    // A failed request comes before a failure reported inside the data. With neither, the reading
    // is still under way and the placeholder gets an empty error.
    const failure = device.error || device.data?.failure
    return (
      <>
        <UnseenArmsStop onArmsAtWork={reload} />
        {failure ? (
          <DeviceSetupFailure action={action} error={failure} onRetry={device.reload} />
        ) : (
          <ScreenPlaceholder title={t('device.title')} error="" onRetry={device.reload} />
        )}
      </>
    )
  }

  // Arms that were left at work come before the question whose they are.
  if (!projectId && runtime.arms.atRest) return withoutProject

  // Judged from the setup, the camera scan and the camera access together, so the form can appear
  // on any step and not just at the cameras.
  const authorization = deviceAuthorizationGuidance({
    setup,
    cameras: cameraScan.answer,
    cameraAccess: cameraAccess.data,
  })
  // One element for the footer of whichever step is shown, so the export and the waiting message
  // stay within reach throughout.
  const diagnostics = (
    <>
      <IconButton
        icon={<FileWarning aria-hidden />}
        label={t('device.diagnostics.export')}
        disabled={busy}
        onClick={runtime.exportDeviceDiagnostics}
      />
      {busy && (
        <p className="device-footer__waiting" role="status">
          {t('device.waiting')}
        </p>
      )}
    </>
  )
  // Counts in the steps visible for this purpose, so hidden ones are skipped: index 3 leads to
  // index 2. The step must be in that list and not be its first, as index 0 would look up -1 and
  // yield undefined, which the assertion hides from the type checker.
  const previousStep = (of: SetupStep) => {
    const steps = visibleSetupSteps(purpose).map(({ id }) => id)
    return steps[steps.indexOf(of) - 1]!
  }

  return (
    <div className="device">
      <h1 className="visually-hidden">{t('device.title')}</h1>
      <DeviceStepper
        cells={buildStepperCells({
          setup,
          purpose,
          errors: { calibration: runtime.calibrationStepError, teleop: runtime.teleopStepError },
          softwareSetup,
        })}
        current={step}
        onSelect={runtime.requestDeviceStep}
      />
      {authorization.required && (
        <DeviceAuthorizationForm busy={busy} paths={authorization.pendingPaths} onSubmit={submitAuthorization} />
      )}
      {device.error && <Notice tone="bad">{device.error}</Notice>}
      {step === 'model' && (
        <DeviceModelSection
          cards={profile.cards}
          followerOnly={followerOnly}
          softwareSetup={softwareSetup}
          savingId={profile.savingId}
          busy={busy}
          footerAccessory={diagnostics}
          onSelectProfile={profile.selectDeviceProfile}
          onOpenInstallGuide={guide.open}
          onContinue={continueAfterSavedProfile}
        />
      )}
      {step === 'ports' && (
        <DeviceConnectionSection
          step={ports.step}
          family={family}
          servoChips={servos.chips}
          servoAskedRoles={servos.askedRoles}
          servoCheckActiveRole={servos.activeRole}
          busy={busy}
          scanning={ports.scanning}
          canDriverUnavailable={ports.pcanUnavailable}
          footerAccessory={diagnostics}
          onScan={ports.scan}
          onBind={ports.saveSelectedPortBinding}
          onRebind={clearPortBinding}
          onOpenServoCheck={setServoDialogRole}
          onOpenGuide={guide.open}
          onBack={() => runtime.requestDeviceStep('model')}
          onContinue={continueAfterPorts}
        />
      )}
      {step === 'calibration' && <DeviceCalibrationSection runtime={runtime} footerAccessory={diagnostics} />}
      {step === 'teleop' && <DeviceTeleopSection runtime={runtime} footerAccessory={diagnostics} />}
      {step === 'camera' && (
        <DeviceCameraStep
          action={action}
          saves={saves}
          projectId={projectId}
          purpose={purpose}
          setup={setup}
          cameraScan={cameraScan}
          family={family}
          busy={busy}
          authorizationRequired={authorization.required}
          footerAccessory={diagnostics}
          onBack={() => runtime.requestDeviceStep(previousStep('camera'))}
          onOpenStep={runtime.requestDeviceStep}
        />
      )}
      <DeviceRuntimeDialogs runtime={runtime} />
      {profile.question && (
        <ResetSetupDialog busy={busy} onClose={profile.question.cancel} onConfirm={profile.question.confirm} />
      )}
      {servoDialogRole && step === 'ports' && (
        <ServoCheckModal
          role={servoDialogRole}
          chips={servos.chips[servoDialogRole]}
          running={servos.activeRole === servoDialogRole}
          failure={servos.failures[servoDialogRole]}
          onClose={() => {
            // Cleared on closing, so that the dialog does not open next time with failures from an
            // earlier check.
            servos.forgetFailures()
            setServoDialogRole(null)
          }}
          onStop={servos.stopServoCheck}
          onRun={() => servos.runServoCheck(servoDialogRole)}
        />
      )}
      {guide.index !== null && (
        <DeviceInstallGuideModal
          pages={guide.pages}
          index={guide.index}
          onTurn={guide.turn}
          onClose={guide.close}
          onHide={guide.hide}
          onSkip={guide.close}
          onFinish={() => {
            // Finishing asks enteredStep where to go, starting from the ports, by the same rule as
            // the first entry. Skipping just closes the guide and leaves the step as it is.
            guide.close()
            setStep(enteredStep('ports', setup, purpose))
          }}
        />
      )}
    </div>
  )
}
