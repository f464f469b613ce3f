/*
 * Draws the folded expert options of a run and, beneath them, the picker for the device that
 * computes the policy. Shown values come from the draft inside the run configuration, and each
 * change goes back through edit as a patch with a single key, so the controls hold no values of
 * their own. One check, hasRobotClientChoice, splits the options: with it come client mode and
 * gravity feedforward, without it action smoothing and output rate. The device picker appears only
 * when the run is computed on this computer, and its entries come from the local device options.
 */
import { api } from '../../shared/api'
import { isK330RsFollower } from '../../shared/device/profiles'
import { useResource } from '../../shared/hooks/useResource'
import { useT } from '../../shared/i18n'
import { ProductField } from '../../shared/kit/layout'
import { asRecord } from '../../shared/records/record'
import { runSetupRobotType } from '../../shared/runModelCompatibility'
import { Option } from './RunConfigurationSection'
import { hasRobotClientChoice, type RunDraft, runsOnThisComputer } from './runPlan'
import { modelPolicy } from './runRecords'
import type { RunConfiguration } from './useRunConfiguration'

interface RunAdvancedSettingsSectionProps {
  /**
   * Read for the situation and edited through edit; nothing is copied into local state, so the
   * draft stays the one source of the values.
   */
  configuration: RunConfiguration
  /**
   * Reaches each control here. The gravity scale and the output rate are also disabled while the
   * switch they depend on is off.
   */
  disabled: boolean
}

/** Only for those who have found the hidden switch. */
export function RunAdvancedSettingsSection({ configuration, disabled }: RunAdvancedSettingsSectionProps) {
  // The hooks stand before the early return below, because React needs the same hooks in the same
  // order on each render. Moving useLocalDevices under that return would break this once the model
  // or setup changes.
  const t = useT()
  const { situation, edit } = configuration
  const { draft, setup, model } = situation
  const devices = useLocalDevices()
  const hasClientChoice = hasRobotClientChoice(draft, setup)
  // One of the three is enough to show the section: a setup without a client choice still gets it
  // when modelPolicy finds something for the model. Returning null also takes away the device
  // picker, although that stands outside the fold.
  if (!hasClientChoice && !modelPolicy(model) && !isK330RsFollower(runSetupRobotType(setup))) return null

  // The scale shows only in links_mit mode and is enabled only with gravity feedforward on, while
  // the output rate stays visible but disabled when smoothing is off. Hiding or disabling a
  // control does not touch the draft: a scale of '0.5' is still there after switching to
  // lerobot_native and back.
  return (
    <>
      <details>
        <summary>{t('run.advanced.title')}</summary>
        <div className="run-advanced">
          {hasClientChoice && (
            <>
              <Select
                label={t('run.advanced.robotClientMode')}
                value={draft.robotClientMode}
                options={[
                  ['lerobot_native', t('run.advanced.robotClientMode.lerobotNative')],
                  ['links_mit', t('run.advanced.robotClientMode.linksMit')],
                ]}
                hint={t(
                  draft.robotClientMode === 'links_mit'
                    ? 'run.advanced.robotClientMode.linksMitHint'
                    : 'run.advanced.robotClientMode.lerobotNativeHint',
                )}
                disabled={disabled}
                onChange={(robotClientMode) => edit({ robotClientMode })}
              />
              <Option
                label={t('run.advanced.gravityFeedforward')}
                hint={t('run.advanced.gravityFeedforwardHint')}
                checked={draft.gravityFeedforward}
                disabled={disabled}
                onChange={(gravityFeedforward) => edit({ gravityFeedforward })}
              />
              {draft.robotClientMode === 'links_mit' && (
                <Select
                  label={t('run.advanced.gravityFeedforwardScale')}
                  value={draft.gravityScale}
                  options={[
                    ['0.25', '0.25'],
                    ['0.5', '0.5'],
                    ['0.75', '0.75'],
                    ['1', '1.0'],
                  ]}
                  hint={t('run.advanced.gravityFeedforwardScaleHint')}
                  disabled={disabled || !draft.gravityFeedforward}
                  onChange={(gravityScale) => edit({ gravityScale })}
                />
              )}
            </>
          )}
          {draft.mode === 'cloud' && (
            <Option
              label={t('run.advanced.localExecution')}
              hint={t('run.advanced.localExecutionHint')}
              checked={draft.localExecution}
              disabled={disabled}
              onChange={(localExecution) => edit({ localExecution })}
            />
          )}
          <Option
            label={t('run.advanced.transferOptimization')}
            hint={t('run.advanced.transferOptimizationHint')}
            checked={draft.transferOptimization}
            disabled={disabled}
            onChange={(transferOptimization) => edit({ transferOptimization })}
          />
          {!hasClientChoice && (
            <>
              <Option
                label={t('run.advanced.actionSmoothing')}
                hint={t('run.advanced.actionSmoothingHint')}
                checked={draft.actionSmoothing}
                disabled={disabled}
                onChange={(actionSmoothing) => edit({ actionSmoothing })}
              />
              <Select
                label={t('run.advanced.actionOutputHz')}
                value={draft.actionOutputHz}
                options={[
                  ['auto', t('run.advanced.actionOutputHzAuto')],
                  ['60', '60 Hz'],
                  ['30', '30 Hz'],
                ]}
                hint={t('run.advanced.actionOutputHzHint')}
                disabled={disabled || !draft.actionSmoothing}
                onChange={(actionOutputHz: RunDraft['actionOutputHz']) => edit({ actionOutputHz })}
              />
            </>
          )}
        </div>
      </details>
      {runsOnThisComputer(draft) && (
        <Select
          label={t('run.advanced.policyDevice')}
          value={draft.policyDevice}
          options={[
            ['', t('run.advanced.policyDeviceAuto')],
            ...devices.map((device) => [device, device.toUpperCase()] as const),
          ]}
          hint={t('run.advanced.policyDeviceHint')}
          disabled={disabled}
          onChange={(policyDevice) => edit({ policyDevice })}
        />
      )}
    </>
  )
}

/** What this computer can run a policy on. */
function useLocalDevices(): string[] {
  const { data } = useResource(api.getLocalDeviceOptions, [])
  const { devices } = asRecord(data)
  // Unknown names are dropped, so ['cuda', 'tpu'] becomes ['cuda']. An answer without an array
  // falls back to the CPU, but an empty array stays empty and leaves just the automatic entry in
  // the picker.
  return Array.isArray(devices) ? devices.filter((device) => ['cpu', 'mps', 'cuda'].includes(device)) : ['cpu']
}

/**
 * Value ties the current value, the options and the callback to one union of strings, so a
 * caller's edit receives the draft's own type instead of a plain string.
 */
interface SelectProps<Value extends string> {
  label: string
  value: Value
  options: readonly (readonly [value: Value, label: string])[]
  hint: string
  disabled: boolean
  onChange: (value: Value) => void
}

/**
 * The DOM hands back a plain string, and the cast holds because the select offers nothing but
 * options of type Value. Option values double as React keys and must therefore be unique within
 * one list.
 */
function Select<Value extends string>({ label, value, options, hint, disabled, onChange }: SelectProps<Value>) {
  return (
    <div>
      <ProductField label={label}>
        <select
          value={value}
          disabled={disabled}
          onChange={({ currentTarget }) => onChange(currentTarget.value as Value)}
        >
          {options.map(([option, text]) => (
            <option key={option} value={option}>
              {text}
            </option>
          ))}
        </select>
      </ProductField>
      <small>{hint}</small>
    </div>
  )
}
