/*
 * Offers the default hardware for trainings and for runs in two selects fed by one list of rows.
 * Runs draw on all rows, trainings on those that trainingHardwareOptions keeps, and a change is
 * written to the preferences at once. If the preferences or the hardware list could not be read,
 * the heading stays and an error with a retry replaces both selects.
 */
import { useT } from '../../shared/i18n'
import { Unavailable } from '../../shared/kit/Unavailable'
import { settingsListItems } from '../../shared/records/settingsRecord'
import type { PreferencesState } from './data/usePreferences'
import { type SettingsParts, unreadPart } from './data/useSettingsParts'
import { SettingsRow } from './SettingsRow'
import {
  type HardwareSelectOption,
  runHardwareSelectOptions,
  trainingHardwareOptions,
  trainingHardwareSelectOptions,
} from './settingsViewModel'

interface SettingsComputeHardwareProps {
  parts: SettingsParts
  preferences: PreferencesState
  busy: boolean
  onRetry: () => void
}

/** Where trainings and runs begin unless their screen says otherwise. */
export function SettingsComputeHardware({ parts, preferences, busy, onRetry }: SettingsComputeHardwareProps) {
  const t = useT()
  // The helper looks the list up by name in a record, hence the wrapping object.
  const rows = settingsListItems({ computeHardware: parts.computeHardware.value }, 'computeHardware')
  // Also decides whether the training select is enabled, so that one can be disabled while the run
  // select still works.
  const local = trainingHardwareOptions(rows)
  const heading = (
    <div className="settings-heading">
      <h3>{t('settings.hardware.title')}</h3>
      <p>{t('settings.hardware.desc')}</p>
    </div>
  )
  // An automatic choice must not stand for one that was not read.
  const error = preferences.error || unreadPart(parts, 'computeHardware', t)
  // An error of the preferences comes first; the one for the hardware part shows only without it.
  if (error) {
    return (
      <>
        {heading}
        <Unavailable text={error} onRetry={onRetry} />
      </>
    )
  }
  return (
    <>
      {heading}
      <HardwareSelect
        label={t('settings.hardware.training')}
        value={preferences.trainingHardware}
        options={trainingHardwareSelectOptions(local, t)}
        disabled={busy || local.length === 0}
        onChange={(value) => preferences.change('trainingHardware', value)}
      />
      <HardwareSelect
        label={t('settings.hardware.run')}
        value={preferences.runHardware}
        options={runHardwareSelectOptions(rows, t)}
        disabled={busy || rows.length === 0}
        onChange={(value) => preferences.change('runHardware', value)}
      />
      {rows.length === 0 && (
        <p className="settings-row__below">
          <small>{t('settings.hardware.unavailable')}</small>
        </p>
      )}
    </>
  )
}

/**
 * Shared by both selects; the automatic choice is added by the component, so options must not
 * contain it.
 */
interface HardwareSelectProps {
  label: string
  value: string
  options: HardwareSelectOption[]
  disabled: boolean
  onChange: (value: string) => void
}

function HardwareSelect({ label, value, options, disabled, onChange }: HardwareSelectProps) {
  const t = useT()
  // A stored value that is missing from the options gets an extra one showing the raw value.
  // Without it React would find no match and select the first enabled option, which is the
  // automatic one. With options 'a' and 'b' and a stored 'c', the list ends with 'c'.
  const listed = value === '' || options.some((option) => option.value === value)
  return (
    <SettingsRow as="label" title={label}>
      <select value={value} disabled={disabled} onChange={({ currentTarget }) => onChange(currentTarget.value)}>
        <option value="">{t('settings.hardware.auto')}</option>
        {options.map((option) => (
          <option key={option.key} value={option.value} disabled={option.disabled}>
            {option.label}
          </option>
        ))}
        {/* Chosen on the screen of a training or a run, which offers more. */}
        {!listed && <option value={value}>{value}</option>}
      </select>
    </SettingsRow>
  )
}
