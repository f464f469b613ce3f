/*
 * Shows what to do before a calibration starts: the pose to bring the arms into, the numbered
 * instructions and, where they apply, the choice of method and the confirmation about the stops.
 * The chosen method and the confirmation live in the calibration workflow, not here. Choosing a
 * method changes the workflow, and the next render derives title, points, arms and pose from it
 * again. Starting is left to the section around it.
 */
import type { DeviceGuideFamily } from '../../../shared/device/guides'
import { useT } from '../../../shared/i18n'
import { ProductCheckboxField } from '../../../shared/kit/layout'
import { calibrationPreparation } from './calibrationStepViewModel'
import { PoseDrawing } from './PoseDrawing'
import type { CalibrationWorkflow } from './useCalibrationWorkflow'

interface CalibrationPreparationProps {
  calibration: CalibrationWorkflow
  family: DeviceGuideFamily
  followerOnly: boolean
  /**
   * Without a choice the radio buttons are left out, and the instructions follow whatever method
   * the workflow holds.
   */
  canChooseMethod: boolean
  /** Arms that calibrate themselves run against the ends of their travel. */
  needsStops: boolean
  /**
   * Locks the choice of method, but not the confirmation checkbox.
   */
  busy: boolean
}

/** How the arms have to stand before their calibration. */
export function CalibrationPreparation({
  calibration,
  family,
  followerOnly,
  canChooseMethod,
  needsStops,
  busy,
}: CalibrationPreparationProps) {
  const t = useT()
  // Text and drawing come from the same call, so the pose shown belongs to the instructions beside
  // it. The points serve as React keys below and must differ from each other.
  const { title, points, arms, pose } = calibrationPreparation(family, calibration.method, followerOnly)
  return (
    <div className="calibration-preparation">
      <div className="calibration-preparation__pose">
        {canChooseMethod && <MethodChoice calibration={calibration} disabled={busy} />}
        <PoseDrawing family={family} arms={arms} pose={pose} />
      </div>
      <div className="calibration-preparation__steps">
        <h3>{t(title)}</h3>
        <ol>
          {points.map((point) => (
            <li key={point}>{t(point)}</li>
          ))}
        </ol>
        {needsStops && (
          <ProductCheckboxField
            className="calibration-preparation__check"
            label={t('device.calibration.autoSafety.confirm')}
            checked={calibration.stopsConfirmed}
            onChange={calibration.setStopsConfirmed}
          />
        )}
      </div>
    </div>
  )
}

/**
 * The const assertion keeps the literal types, so chooseMethod receives 'auto' or 'manual' and t
 * receives known keys instead of plain strings.
 */
const METHODS = [
  { method: 'auto', label: 'device.calibration.autoStart', description: 'device.calibration.autoDescription' },
  { method: 'manual', label: 'device.calibration.manualStart', description: 'device.calibration.manualDescription' },
] as const

function MethodChoice({ calibration, disabled }: { calibration: CalibrationWorkflow; disabled: boolean }) {
  const t = useT()
  // Disabling the fieldset disables both radio buttons natively. Which one is checked comes from
  // the workflow, so a click shows only once chooseMethod has changed the method there.
  return (
    <fieldset className="calibration-methods" disabled={disabled}>
      <legend className="visually-hidden">{t('device.calibration.modeLabel')}</legend>
      {METHODS.map(({ method, label, description }) => (
        <label key={method}>
          <input
            type="radio"
            name="calibration-method"
            checked={calibration.method === method}
            onChange={() => calibration.chooseMethod(method)}
          />
          <span>
            <strong>{t(label)}</strong>
            <small>{t(description)}</small>
          </span>
        </label>
      ))}
    </fieldset>
  )
}
