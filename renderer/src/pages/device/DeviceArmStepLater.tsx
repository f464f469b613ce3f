/*
 * Fills the place of the calibration or teleop step with a notice that it is not available yet,
 * and keeps the footer working so that the user can move around it. Back and forward targets are
 * computed from the steps visible for the project's purpose, and both are reported through onStep.
 */
import type { ReactNode } from 'react'
import { type DeviceGuideFamily, deviceCalibrationGuideUrl, deviceTeleopGuideUrl } from '../../shared/device/guides'
import { useT } from '../../shared/i18n'
import { NotAvailableYet } from '../../shared/NotAvailableYet'
import type { ProjectPurpose, ProjectRecord } from '../../shared/project'
import { DeviceStepFooter } from './DeviceStepFooter'
import { enteredStep, type SetupStep, visibleSetupSteps } from './deviceSteps'

interface DeviceArmStepLaterProps {
  step: 'calibration' | 'teleop'
  setup: ProjectRecord
  purpose: ProjectPurpose
  family: DeviceGuideFamily
  footerAccessory: ReactNode
  onStep: (step: SetupStep) => void
}

/** Stands in for the steps that move the arms, and leads past them as far as the backend allows. */
export function DeviceArmStepLater({ step, setup, purpose, family, footerAccessory, onStep }: DeviceArmStepLaterProps) {
  const t = useT()
  const steps = visibleSetupSteps(purpose)
  const position = steps.findIndex(({ id }) => id === step)
  // The assertion holds as long as the given step is among the visible ones and is not the first
  // of them.
  const previous = steps[position - 1]!
  // Takes the first later step that enteredStep gives back unchanged. If it answers with another
  // id for the following step, that one is passed over and the one after it is tried.
  const next = steps.slice(position + 1).find(({ id }) => enteredStep(id, setup, purpose) === id)
  return (
    <>
      <section className="device-step">
        <NotAvailableYet title={`device.step.${step}`} />
      </section>
      <DeviceStepFooter
        backAction={{ label: t('common.back'), onClick: () => onStep(previous.id) }}
        leadingAccessory={footerAccessory}
        helpLink={
          step === 'calibration'
            ? { label: t('device.footer.howCalibration'), href: deviceCalibrationGuideUrl(family) }
            : { label: t('device.footer.howTeleop'), href: deviceTeleopGuideUrl(family) }
        }
        primaryAction={{
          label: t(next?.key ?? 'device.model.nextShort'),
          // Without a reachable step the button is disabled and bears the general label; the check
          // also narrows the type of next.
          onClick: () => next && onStep(next.id),
          disabled: !next,
        }}
      />
    </>
  )
}
