/*
 * Lists the calibration stages in the order given, with a check mark on the complete ones. The
 * active stage also gets aria-current, so that screen readers announce it; the states themselves
 * are worked out by the caller.
 */
import { Check } from 'lucide-react'
import { useT } from '../../../shared/i18n'
import type { CalibrationStages as Stages } from './calibrationStepViewModel'

/** Which arm's zero is set now, and what is still to come. */
export function CalibrationStages({ stages }: { stages: Stages }) {
  const t = useT()
  return (
    <ol className="calibration-stages" aria-label={t('device.calibration.k330.progressLabel')}>
      {stages.map(({ id, labelKey, state }) => (
        <li key={id} data-state={state} aria-current={state === 'active' ? 'step' : undefined}>
          <span className="calibration-stages__mark">{state === 'complete' && <Check aria-hidden />}</span>
          {t(labelKey)}
        </li>
      ))}
    </ol>
  )
}
