/*
 * Puts the calibration step on screen, from preparation through the running job to the result. The
 * runtime workflow supplies the job, the setup and the actions; buildCalibrationStep turns them
 * into what is to be shown, and this component picks the panels and the footer from that. The
 * operator's clicks go back to the workflow, whose changed state leads to the next render. The
 * button that starts or confirms sits in the footer, apart from the panels it belongs to.
 */
import { Check, Play, RotateCcw } from 'lucide-react'
import type { ReactNode } from 'react'
import { deviceCalibrationGuideUrl } from '../../../shared/device/guides'
import { calibrationStepIndex } from '../../../shared/device/workflowRecords'
import { useT } from '../../../shared/i18n'
import { DeliberateButton } from '../../../shared/kit/Button'
import { ErrorNotice } from '../../../shared/kit/layout'
import { ProgressBar } from '../../../shared/kit/ProgressBar'
import { DeviceStepFooter } from '../steps/DeviceStepFooter'
import { DeviceStepHeading } from '../steps/DeviceStepHeading'
import { visibleSetupSteps } from '../steps/deviceSteps'
import { ArmsPanel } from './ArmsPanel'
import { CalibrationJoints } from './CalibrationJoints'
import { CalibrationPreparation } from './CalibrationPreparation'
import { CalibrationStages } from './CalibrationStages'
import { buildCalibrationStep } from './calibrationStepViewModel'
import { PoseDrawing } from './PoseDrawing'
import type { DeviceRuntimeWorkflow } from './useDeviceRuntimeWorkflow'

interface DeviceCalibrationSectionProps {
  runtime: DeviceRuntimeWorkflow
  footerAccessory: ReactNode
}

export function DeviceCalibrationSection({ runtime, footerAccessory }: DeviceCalibrationSectionProps) {
  const t = useT()
  // While busy is set, starting, confirming, recalibrating and choosing a method are disabled. The
  // stop is not tied to it, so it stays available during a run.
  const { arms, calibration, setup, purpose, busy } = runtime
  // An error here does not end the running view: ArmsPanel keeps the label, switches its tone to
  // unknown and shows the error.
  const unobserved = arms.observationErrors.calibration
  // These three decide which view appears; the rest, such as family, arms and hint, stays together
  // in step because several views share it.
  const { running, calibrated, lastEnding, ...step } = buildCalibrationStep(
    {
      job: arms.tasks.calibration,
      setup,
      purpose,
      starting: arms.starting === 'device-calibration',
      stopping: arms.stopping,
      unobserved: unobserved !== null,
      again: calibration.again,
    },
    t,
  )
  // A refusal takes precedence over the error with which the last run ended. Either is shown in
  // the calibrated and preparation views, not beside a running job.
  const trouble = arms.refusal ?? lastEnding?.error
  // Both conditions matter: if the method is 'auto' but there is no choice, no confirmation is
  // asked for and the start does not wait for one.
  const needsStops = step.canChooseMethod && calibration.method === 'auto'
  const steps = visibleSetupSteps(purpose).map(({ id }) => id)
  // Relies on calibration being among the visible steps with one on either side. If it is at index
  // 2, -1 gives the step at 1 and 1 the step at 3; the exclamation mark only silences the
  // compiler.
  const neighbour = (offset: -1 | 1) => steps[steps.indexOf('calibration') + offset]!

  // The preparation needs both running and calibrated to be absent. Recalibrating calls
  // prepareAgain(true), and the again flag goes into buildCalibrationStep, which decides what is
  // shown next.
  return (
    <>
      <section className="device-step">
        {running && (
          <ArmsPanel
            state={running.state}
            unobserved={unobserved}
            stop={{ label: t('run.stop'), stopping: arms.stopping, onStop: arms.stop }}
            picture={
              <>
                {running.pose && <PoseDrawing family={step.family} {...running.pose} />}
                <CalibrationJoints rows={running.rows} />
              </>
            }
          >
            {running.stages.length > 0 && <CalibrationStages stages={running.stages} />}
            {running.progressPercent !== null && (
              <ProgressBar label={running.state.label} percent={running.progressPercent} />
            )}
          </ArmsPanel>
        )}
        {calibrated && (
          <ArmsPanel state={calibrated} picture={<PoseDrawing family={step.family} arms={step.arms} pose="work" />}>
            {trouble && <ErrorNotice error={trouble} />}
            <div>
              <DeliberateButton
                variant={calibrated.tone === 'good' ? 'secondary' : 'primary'}
                icon={<RotateCcw aria-hidden />}
                disabled={busy}
                onClick={() => calibration.prepareAgain(true)}
              >
                {t('device.calibration.recalibrate')}
              </DeliberateButton>
            </div>
          </ArmsPanel>
        )}
        {!running && !calibrated && (
          <>
            <DeviceStepHeading
              title={t('device.calibration.productTitle')}
              hint={lastEnding?.text ?? step.hint}
              failed={Boolean(lastEnding?.error)}
            />
            {trouble && <ErrorNotice error={trouble} />}
            <CalibrationPreparation
              calibration={calibration}
              family={step.family}
              followerOnly={step.arms.length === 1}
              canChooseMethod={step.canChooseMethod}
              needsStops={needsStops}
              busy={busy}
            />
          </>
        )}
      </section>
      <DeviceStepFooter
        backAction={{ label: t('common.back'), onClick: () => runtime.requestDeviceStep(neighbour(-1)) }}
        leadingAccessory={footerAccessory}
        helpLink={{ label: t('device.footer.howCalibration'), href: deviceCalibrationGuideUrl(step.family) }}
        summary={nextStep()}
        quiet={calibrated?.tone === 'bad' || calibration.again}
        primaryAction={{
          label: t('common.next'),
          // Moving on depends on nextBlockedReason alone: any string disables the button and
          // becomes its tooltip, while undefined leaves it enabled.
          onClick: () => runtime.requestDeviceStep(neighbour(1)),
          disabled: step.nextBlockedReason !== undefined,
          title: step.nextBlockedReason,
        }}
      />
    </>
  )

  // Gives the footer the action that fits the current state, or null when there is none. As a
  // hoisted declaration it can be called in the markup above.
  function nextStep() {
    // Checked before the general running case, which would otherwise return null and leave the
    // operator no way to confirm the pose. The changing key makes React mount a new button for
    // each step, so nothing the old one held carries over.
    if (running?.awaitsOperator) {
      return (
        <DeliberateButton
          // Each pose is to be looked at before it is confirmed.
          key={calibrationStepIndex(arms.tasks.calibration)}
          variant="primary"
          icon={<Check aria-hidden />}
          busy={calibration.continuing}
          disabled={busy}
          onClick={calibration.confirmStep}
        >
          {t('device.calibration.confirmNext')}
        </DeliberateButton>
      )
    }
    // A job that runs by itself needs no action here, and a calibrated arm is started over from
    // its panel.
    if (running || calibrated) return null
    // With the automatic method chosen and the stops unconfirmed, the start stays disabled even
    // when nothing is busy. With the manual method needsStops is false, so only busy counts.
    return (
      <DeliberateButton
        variant="primary"
        icon={<Play aria-hidden />}
        disabled={busy || (needsStops && !calibration.stopsConfirmed)}
        onClick={calibration.start}
      >
        {t('device.calibration.start')}
      </DeliberateButton>
    )
  }
}
