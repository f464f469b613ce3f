/*
 * Draws the setup steps as an ordered list of buttons and passes the id of a clicked step to
 * onSelect. It keeps no state of its own: the caller supplies each cell's state, decides which are
 * disabled and moves the current step.
 */
import { Check, TriangleAlert } from 'lucide-react'
import { useT } from '../../../shared/i18n'
import type { SetupStep, StepperCell } from './deviceSteps'

interface DeviceStepperProps {
  cells: StepperCell[]
  current: SetupStep
  onSelect: (step: SetupStep) => void
}

/**
 * An 'error' or 'done' cell shows an icon in place of its number. The icons are hidden from
 * assistive technology, so the text beside the label has to carry the same meaning.
 */
export function DeviceStepper({ cells, current, onSelect }: DeviceStepperProps) {
  const t = useT()
  return (
    <nav aria-label={t('device.stepsLabel')}>
      <ol className="device-stepper">
        {cells.map(({ id, key, position, state, disabled }) => (
          <li key={id}>
            <button
              type="button"
              className="device-stepper__cell"
              data-state={state}
              disabled={disabled}
              aria-current={id === current ? 'step' : undefined}
              onClick={() => onSelect(id)}
            >
              <span className="device-stepper__mark">
                {state === 'error' ? (
                  <TriangleAlert aria-hidden />
                ) : state === 'done' ? (
                  <Check aria-hidden />
                ) : (
                  position
                )}
              </span>
              <span>
                {t(key)}
                {state === 'error' && <small>{t('device.step.error')}</small>}
                {state === 'done' && <span className="visually-hidden"> · {t('status.done')}</span>}
              </span>
            </button>
          </li>
        ))}
      </ol>
    </nav>
  )
}
