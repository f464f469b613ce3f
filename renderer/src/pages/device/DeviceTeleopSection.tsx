/*
 * Draws the teleop step from a single state, teleopState, which the runtime workflow owns. That
 * state picks the arms panel's content, its one next button, the stop and whether the footer lets
 * the operator go on. Buttons call back into the workflow, and the state it then reports redraws
 * the step. While gravity work holds the arms, the panel and the drawing give way to the gravity
 * card.
 */
import { Play, RotateCcw } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '../../shared/Button'
import { deviceGuideFamily, deviceTeleopGuideUrl } from '../../shared/device/guides'
import { isK330DmFollower } from '../../shared/device/profiles'
import { setupRobotType } from '../../shared/device/setup'
import { useT } from '../../shared/i18n'
import { Notice } from '../../shared/layout'
import { ArmsPanel } from './ArmsPanel'
import { DeviceGravityCard } from './DeviceGravityCard'
import { DeviceStepFooter } from './DeviceStepFooter'
import { DeviceStepHeading } from './DeviceStepHeading'
import { TeleopDrawing } from './TeleopDrawing'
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
  // During these three states the heading and the gravity card are left out and the stop is
  // offered. The result state is not among them: the arms panel then has neither a stop nor a next
  // button, and the verdict dialog asks its question instead.
  const isAtWork = ['preparing', 'active', 'stopping'].includes(teleopState)
  // This robot type gets the gravity card on real hardware. With a software setup it gets a notice
  // in the card's place.
  const isDm = isK330DmFollower(robotType)

  return (
    <>
      <section className="device-step">
        {softwareSetup && <Notice tone="good">{t('device.software.active')}</Notice>}
        {softwareSetup && isDm && <Notice>{t('device.software.dmHardwareOnly')}</Notice>}
        {!isAtWork && <DeviceStepHeading title={t('device.step.teleop')} hint={t('device.teleop.guide')} />}
        {isDm && !softwareSetup && !isAtWork && <DeviceGravityCard runtime={runtime} />}
        {arms.holder !== 'device-gravity' && (
          <div className="arms-work">
            <ArmsPanel
              state={teleopArmsState(teleopState, arms.tasks, t)}
              unobserved={arms.observationErrors.motion ?? arms.observationErrors.sessionZero}
              stop={
                isAtWork && !arms.held
                  ? { label: t('device.stopTeleop.title'), stopping: arms.stopping, onStop: arms.stop }
                  : null
              }
              action={nextStep()}
            >
              {teleopState === 'ready' && (
                <ul className="teleop-preparation" aria-label={t('device.teleop.preflightTitle')}>
                  <li>{t('device.teleop.preflightArea')}</li>
                  <li>{t('device.teleop.preflightStop')}</li>
                </ul>
              )}
            </ArmsPanel>
            <TeleopDrawing
              family={family}
              follower="follows"
              moving={teleopState === 'active' || teleopState === 'ready'}
            />
          </div>
        )}
      </section>
      <DeviceStepFooter
        backAction={{ label: t('common.back'), onClick: () => runtime.requestDeviceStep('calibration') }}
        leadingAccessory={footerAccessory}
        helpLink={{ label: t('device.footer.howTeleop'), href: deviceTeleopGuideUrl(family) }}
        blockedReason={teleopState === 'verified' ? undefined : t('device.footer.teleopBlocked')}
        primaryAction={{
          label: t(
            runtime.purpose === 'action_playback'
              ? 'device.teleop.outcome.success.cta.playback'
              : 'device.teleop.outcome.success.cta',
          ),
          onClick: runtime.finishSetupAndContinue,
          disabled: busy || teleopState !== 'verified',
        }}
      />
    </>
  )

  // Gives the panel at most one button. It can be called in the markup above because function
  // declarations are hoisted. States without a case, such as active or result, get null: there the
  // stop or the verdict dialog is what the operator needs.
  function nextStep() {
    switch (teleopState) {
      case 'ready':
        return (
          <Button variant="primary" icon={<Play aria-hidden />} disabled={busy} onClick={teleop.startTeleop}>
            {t('device.teleop.start')}
          </Button>
        )
      // Starting again uses the same call as the first start. The button is secondary because the
      // footer's continue button is enabled in this very state and is the main way on.
      case 'verified':
        return (
          <Button variant="secondary" icon={<RotateCcw aria-hidden />} disabled={busy} onClick={teleop.startTeleop}>
            {t('device.teleop.outcome.success.again')}
          </Button>
        )
      // A failure has to be acknowledged before a start is offered again. This is the same
      // callback that the verdict dialog uses for an abnormal result.
      case 'failed':
        return (
          <Button variant="primary" disabled={busy} onClick={teleop.acknowledgeFailure}>
            {t('device.teleop.outcome.failure.cta')}
          </Button>
        )
      // No start is offered here, just the way back to calibration. The button is not tied to
      // busy, as it asks for another step and starts no motion itself.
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
