/*
 * Renders the teleop step: notices, one panel for the arms and a footer. Two values steer it: the
 * holder of the arms decides whether the gravity panel or the teleop panel is shown, and
 * teleopState decides which actions the panel and footer offer. Buttons call the runtime, whose
 * new state then comes back through the props. Questions that need an answer are not asked here
 * but in DeviceRuntimeDialogs.
 */
import { Play, RotateCcw } from 'lucide-react'
import type { ReactNode } from 'react'
import { describeTaskErrorNotice } from '../../../shared/api'
import { deviceGuideFamily, deviceTeleopGuideUrl } from '../../../shared/device/guides'
import { isK330DmFollower } from '../../../shared/device/profiles'
import { setupRobotType } from '../../../shared/device/setup'
import { useT } from '../../../shared/i18n'
import { Button, DeliberateButton } from '../../../shared/kit/Button'
import { Notice } from '../../../shared/kit/layout'
import { TeleopDrawing } from '../drawings/TeleopDrawing'
import { DeviceStepFooter } from '../steps/DeviceStepFooter'
import { ArmsPanel } from './ArmsPanel'
import { GravityCompensationCard, GravityCompensationPanel } from './GravityCompensation'
import { teleopArmsState } from './teleopStepViewModel'
import type { DeviceRuntimeWorkflow } from './useDeviceRuntimeWorkflow'

interface DeviceTeleopSectionProps {
  runtime: DeviceRuntimeWorkflow
  footerAccessory: ReactNode
}

export function DeviceTeleopSection({ runtime, footerAccessory }: DeviceTeleopSectionProps) {
  const t = useT()
  const { arms, teleop, teleopState, setup, softwareSetup, busy } = runtime
  const robotType = setupRobotType(setup)
  const family = deviceGuideFamily(robotType)
  const isDm = isK330DmFollower(robotType)
  // While this holds, the gravity panel replaces the teleop panel and the footer's primary action
  // stays disabled, even if an earlier test left teleopState at 'verified'.
  const compensates = arms.holder === 'device-gravity'
  // Gates both the observation error and the stop button of the teleop panel. In the other states
  // an error left from observing the task is not shown.
  const isAtWork = ['preparing', 'active', 'stopping'].includes(teleopState)
  // Compensation is asked about first: if it holds the arms while teleopState is 'active', the
  // operator is told to stop the compensation.
  const stopFirst = compensates
    ? 'device.gravity.stopFirst'
    : teleopState === 'active'
      ? 'device.teleop.stopToConfirm'
      : undefined
  const startsNow = teleopState === 'ready'
  const { sessionZero, gravity } = arms.tasks
  // The first one present wins: a refusal, then the session zero error, then the gravity error. It
  // goes into the panel's state and also keeps the drawing still in 'ready', so that no moving
  // picture invites a start that has just failed.
  const trouble = arms.refusal ?? describeTaskErrorNotice(sessionZero.error) ?? describeTaskErrorNotice(gravity.error)
  // Shared by two places: the panel after a 'verified' test and the footer after a 'failed' one.
  // It calls the same startTeleop as the first start.
  const againButton = (
    <DeliberateButton variant="secondary" icon={<RotateCcw aria-hidden />} disabled={busy} onClick={teleop.startTeleop}>
      {t('device.teleop.outcome.success.again')}
    </DeliberateButton>
  )

  // The panel has no stop button while an arm is held or session zero has the arms, because a
  // dialog is then open with its own way out. The gravity card and the footer's next step need
  // arms at rest, so they vanish as soon as something moves.
  return (
    <>
      <section className="device-step">
        {softwareSetup && arms.atRest && <Notice tone="good">{t('device.software.active')}</Notice>}
        {softwareSetup && isDm && arms.atRest && <Notice>{t('device.software.dmHardwareOnly')}</Notice>}
        {isDm && !softwareSetup && arms.atRest && <GravityCompensationCard runtime={runtime} />}
        {compensates ? (
          <GravityCompensationPanel arms={arms} />
        ) : (
          <ArmsPanel
            state={teleopArmsState(teleopState, arms.tasks, trouble, t)}
            unobserved={isAtWork ? (arms.observationErrors.motion ?? arms.observationErrors.sessionZero) : null}
            stop={
              isAtWork && !arms.held && arms.holder !== 'device-session-zero'
                ? { label: t('device.stopTeleop.title'), stopping: arms.stopping, onStop: arms.stop }
                : null
            }
            picture={
              <TeleopDrawing
                family={family}
                follower="follows"
                moving={(startsNow && !trouble) || teleopState === 'active'}
              />
            }
          >
            {startsNow && (
              <ul className="teleop-preparation" aria-label={t('device.teleop.preflightTitle')}>
                <li>{t('device.teleop.preflightArea')}</li>
                <li>{t('device.teleop.preflightStop')}</li>
                <li>{t('device.teleop.guide')}</li>
              </ul>
            )}
            {teleopState === 'verified' && <div>{againButton}</div>}
          </ArmsPanel>
        )}
      </section>
      <DeviceStepFooter
        backAction={{
          label: t('common.back'),
          // The steps in between are closed to arms that exist in software alone.
          onClick: () => runtime.requestDeviceStep(softwareSetup ? 'model' : 'calibration'),
        }}
        leadingAccessory={footerAccessory}
        helpLink={{ label: t('device.footer.howTeleop'), href: deviceTeleopGuideUrl(family) }}
        summary={arms.atRest && nextStep()}
        blockedReason={stopFirst && t(stopFirst)}
        primaryAction={{
          label: t(finishKey()),
          onClick: runtime.finishSetupAndContinue,
          disabled: busy || teleopState !== 'verified' || compensates,
          title: teleopState === 'verified' ? undefined : t('device.footer.teleopBlocked'),
        }}
      />
    </>
  )

  // The purpose is looked at first, so a setup in software alone that is meant for playback gets
  // the playback label and not the software one.
  function finishKey() {
    if (runtime.purpose === 'action_playback') return 'device.teleop.outcome.success.cta.playback'
    // The cameras are still to come, but not to arms that exist in software alone.
    return softwareSetup ? 'device.teleop.outcome.success.cta' : 'common.next'
  }

  function nextStep() {
    // Only states with something to decide get a button here. 'verified' falls to the default,
    // since its repeat button is in the panel and the way on is the footer's primary action.
    switch (teleopState) {
      case 'ready':
        return (
          <DeliberateButton variant="primary" icon={<Play aria-hidden />} disabled={busy} onClick={teleop.startTeleop}>
            {t('device.teleop.start')}
          </DeliberateButton>
        )
      case 'failed':
        return (
          <>
            {/* A cable that came loose says nothing against the calibration. */}
            {againButton}
            <DeliberateButton variant="primary" disabled={busy} onClick={teleop.acknowledgeFailure}>
              {t('device.teleop.outcome.failure.cta')}
            </DeliberateButton>
          </>
        )
      // Another test is not offered in this state. The button only asks for another step, so it
      // stays usable while busy.
      case 'blocked':
        return (
          <Button variant="primary" onClick={() => runtime.requestDeviceStep('calibration')}>
            {t('device.teleop.returnToCalibration')}
          </Button>
        )
      default:
        return null
    }
  }
}
