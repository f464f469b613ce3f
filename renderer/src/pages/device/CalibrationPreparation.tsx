/*
 * Shows what the user must do before a calibration run and offers the button that starts it. The
 * component holds no state of its own: the chosen method, the tick for the stops and the start
 * command come from the calibration workflow, and changes go back through its setters. The method
 * and the arm family together decide the heading, the steps and the drawing, so choosing another
 * method redraws them all.
 */
import { Play } from 'lucide-react'
import type { ErrorNoticeData } from '../../shared/api'
import { Button } from '../../shared/Button'
import type { DeviceGuideFamily } from '../../shared/device/guides'
import { useT } from '../../shared/i18n'
import { ErrorNotice, Notice, ProductCheckboxField } from '../../shared/layout'
import { calibrationPreparation } from './calibrationStepViewModel'
import { PoseDrawing } from './PoseDrawing'
import type { CalibrationWorkflow } from './useCalibrationWorkflow'

interface CalibrationPreparationProps {
  calibration: CalibrationWorkflow
  family: DeviceGuideFamily
  followerOnly: boolean
  /**
   * When false, the method choice is hidden, and the confirmation of the stops is dropped with it,
   * even if the workflow's method is 'auto'.
   */
  canChooseMethod: boolean
  /**
   * Null shows no notice; an ending with an error is drawn as bad, one without as a warning.
   */
  lastEnding: { text: string; error: ErrorNoticeData | null } | null
  busy: boolean
}

/** How the arms have to stand, and the start. */
export function CalibrationPreparation({
  calibration,
  family,
  followerOnly,
  canChooseMethod,
  lastEnding,
  busy,
}: CalibrationPreparationProps) {
  const t = useT()
  // The title and the points are translation keys, not finished text. Each point also serves as
  // the React key of its list item, so the points of one preparation must differ.
  const { title, points, arms, pose } = calibrationPreparation(family, calibration.method, followerOnly)
  // With 'auto' on offer and chosen, Start stays disabled until the stops are confirmed; with
  // 'manual' the checkbox is gone and only busy can hold Start back.
  const needsStops = canChooseMethod && calibration.method === 'auto'
  return (
    <>
      {lastEnding && (
        <Notice tone={lastEnding.error ? 'bad' : 'warning'}>
          <strong>{lastEnding.text}</strong>
          {lastEnding.error && <ErrorNotice error={lastEnding.error} />}
        </Notice>
      )}
      {canChooseMethod && <MethodChoice calibration={calibration} disabled={busy} />}
      <div className="calibration-preparation">
        <PoseDrawing family={family} arms={arms} pose={pose} />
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
          <Button
            variant="primary"
            className="arms-panel__next"
            icon={<Play aria-hidden />}
            disabled={busy || (needsStops && !calibration.stopsConfirmed)}
            onClick={calibration.start}
          >
            {t('device.calibration.start')}
          </Button>
        </div>
      </div>
    </>
  )
}

/**
 * The const assertion keeps the literal types, so chooseMethod receives 'auto' or 'manual' rather
 * than any string.
 */
const METHODS = [
  { method: 'auto', label: 'device.calibration.autoStart', description: 'device.calibration.autoDescription' },
  { method: 'manual', label: 'device.calibration.manualStart', description: 'device.calibration.manualDescription' },
] as const

/**
 * The radios are controlled by the workflow's method, and disabling the fieldset locks both of
 * them at once.
 */
function MethodChoice({ calibration, disabled }: { calibration: CalibrationWorkflow; disabled: boolean }) {
  const t = useT()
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
