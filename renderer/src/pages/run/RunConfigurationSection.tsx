/*
 * Draws the card on which a run is set up, and keeps showing its settings, locked, while a run has
 * the arm. Form values live in the configuration's draft and return through edit; the hardware
 * choice goes through changeHardware instead. Without models the card shrinks to a skeleton or an
 * empty state; otherwise the model list and mode come first, and the remaining settings sit behind
 * the sign-in gate. The choice between evaluation and other runs decides which pair of number
 * fields appears. Starting and updating the task are left to the callbacks, which the buttons and
 * the Enter key share.
 */
import { type ReactNode, useId } from 'react'
import { computeHardwareTargetId } from '../../shared/computeHardware'
import { useT } from '../../shared/i18n'
import { Button } from '../../shared/kit/Button'
import { CardHeader } from '../../shared/kit/CardHeader'
import { submitOnEnter } from '../../shared/kit/keyboard'
import { EmptyState, Notice, ProductAccessGate, ProductCheckboxField, ProductField } from '../../shared/kit/layout'
import { positiveIntegerDraft } from '../../shared/kit/numberDraft'
import { OperationStartupStatus } from '../../shared/kit/OperationStartupStatus'
import { PanelCard } from '../../shared/kit/PanelCard'
import { Skeleton } from '../../shared/kit/Skeleton'
import { modelCompatibilityWarnings } from '../../shared/runModelCompatibility'
import {
  inferenceHardwareBudgetHint,
  inferenceHardwareBudgetStatus,
  inferenceHardwareQuotable,
  runHardwareLabel,
} from './inferenceHardware'
import { RunModelList } from './RunModelList'
import {
  isEvaluateCollect,
  offersRetainedArtifact,
  runsOnThisComputer,
  validActionsPerChunk,
  validChunkThreshold,
} from './runPlan'
import { modelTaskText, runPolicyUsesLanguage } from './runRecords'
import type { RunConfiguration } from './useRunConfiguration'

/**
 * Both busy and locked disable the inputs, but locked also hides the mode and purpose choices,
 * lifts the sign-in gate and keeps the empty card away. The task input escapes both as long as
 * onTaskUpdate is given, though its button still waits for busy to end.
 */
interface RunConfigurationSectionProps {
  configuration: RunConfiguration
  busy: boolean
  /** A run has the arm, or is about to. */
  locked: boolean
  /**
   * Shows the startup status above the settings. The flag unanswered merely changes the wording of
   * that status, so it has no effect while this is false.
   */
  starting: boolean
  /** Nobody knows what became of the start. */
  unanswered: boolean
  /** The run under way takes another instruction; null when it does not. */
  onTaskUpdate: (() => unknown) | null
  /**
   * Also wired to Enter in the number fields, and to Enter in the task field as long as
   * onTaskUpdate is null.
   */
  onStart: () => unknown
  /**
   * Called by the button of the sign-in gate, so it matters only while signInRequired holds and no
   * run is locked.
   */
  onOpenCloudAuth: () => void
  /** What only experts set. */
  children: ReactNode
  /**
   * Drawn at the foot of both the empty and the full card, outside the sign-in gate, so it is
   * there in either state.
   */
  commands: ReactNode
}

/** What is run, where it is computed, and how. */
export function RunConfigurationSection(props: RunConfigurationSectionProps) {
  const {
    configuration,
    busy,
    locked,
    starting,
    unanswered,
    onTaskUpdate,
    onStart,
    onOpenCloudAuth,
    children,
    commands,
  } = props
  const t = useT()
  // Ties the label to the task input with an id that stays unique on the page. Like the other
  // hooks it has to run before the early return for an empty model list.
  const taskId = useId()
  const { situation, edit } = configuration
  const { draft, model, setup, expert } = situation
  // For most inputs busy and locked amount to the same. The hardware field is the exception: it
  // gets locked alone and watches its own saving state.
  const disabled = busy || locked
  const isCloud = draft.mode === 'cloud'
  // A run under way keeps the gate open. Were the account to need a sign-in in the middle of a
  // run, the gate would otherwise close over the task input, which may still have to send an
  // instruction.
  const signInRequired = !locked && configuration.signInRequired
  // Decides whose task text is shown. A policy without language shows the model's own text,
  // read-only, unless onTaskUpdate is given, which brings back the editable draft.
  const usesLanguage = runPolicyUsesLanguage(model)

  const { models } = configuration.parts
  // An empty list counts only when nothing is locked, so a run under way keeps its full card even
  // if its models cannot be listed. A reload with models still in the list does not bring back the
  // skeleton either, since the length is checked before loading.
  if (models.value.length === 0 && !locked) {
    return (
      <PanelCard className="run-configuration" busy={models.loading}>
        <CardHeader title={t('run.config.title')} />
        {models.loading ? (
          <Skeleton parts={['control', 'control', 'text', 'control', 'hint']} />
        ) : (
          <EmptyState
            title={t(models.missing ? 'run.modelUnavailable.title' : 'run.noModel.title')}
            message={t(models.missing ? 'run.modelUnavailable.body' : 'run.noModel.body')}
          />
        )}
        {commands}
      </PanelCard>
    )
  }

  // Before the setup is known, nobody can tell what it lacks.
  const warnings = Object.keys(setup).length > 0 ? modelCompatibilityWarnings(model, setup, t) : []
  // The const assertion keeps 'cloud' and 'local' as literal types. Choice then infers their
  // union, and edit gets a valid mode without a cast.
  const modes = [
    ['cloud', t('run.mode.cloud')],
    ['local', t('run.mode.local')],
  ] as const
  // These values are also part of a translation key: 'direct' leads to
  // run.localPurpose.directDescription. Renaming one means renaming its description text too.
  const purposes = [
    ['direct', t('run.localPurpose.direct')],
    ['evaluateCollect', t('run.localPurpose.evaluateCollect')],
  ] as const

  // During a run that takes instructions, the task input stays enabled although disabled is true,
  // and Enter sends the update instead of starting. The update button needs more than blanks: '  '
  // trims to '' and disables it. An evaluation shows run count and time limit; any other run shows
  // the chunk parameters in a fold. The children follow either pair, and the hardware field comes
  // only when the run is not computed on this computer.
  return (
    <PanelCard className="run-configuration">
      <CardHeader title={t('run.config.title')}>
        <span className="project-chip">{t(isCloud ? 'run.mode.cloud' : 'run.mode.evaluation')}</span>
      </CardHeader>
      <RunModelList configuration={configuration} disabled={disabled} />
      {!locked && (
        <Choice
          label={t('run.mode.groupLabel')}
          options={modes}
          value={draft.mode}
          disabled={disabled}
          onChange={(mode) => edit({ mode })}
        />
      )}
      <ProductAccessGate
        locked={signInRequired}
        title={t('run.cloud.loginRequiredTitle')}
        description={t('run.cloud.loginRequiredDescription')}
        actionLabel={t('run.cloud.loginAction')}
        onAction={onOpenCloudAuth}
      >
        <div className="run-configuration__shell">
          {starting && (
            <OperationStartupStatus
              title={t(unanswered ? 'arm.start.unanswered.title' : 'run.startup.title')}
              description={t(
                unanswered ? 'arm.start.unanswered.body' : isCloud ? 'run.startup.cloudBody' : 'run.startup.localBody',
              )}
            />
          )}
          <h3>{t(isCloud ? 'run.config.cloudTitle' : 'run.config.localTitle')}</h3>
          {!isCloud && !locked && (
            <div>
              <Choice
                label={t('run.mode.groupLabel')}
                options={purposes}
                value={draft.purpose}
                disabled={disabled}
                onChange={(purpose) => edit({ purpose })}
              />
              <small>{t(`run.localPurpose.${draft.purpose}Description`)}</small>
            </div>
          )}
          {warnings.map((warning) => (
            <Notice key={warning}>{warning}</Notice>
          ))}
          {(model || onTaskUpdate) && (
            <div className="field">
              <label className="field__label" htmlFor={taskId}>
                {t('run.task')}
              </label>
              <div className="run-configuration__task">
                <input
                  id={taskId}
                  value={usesLanguage || onTaskUpdate ? draft.taskText : modelTaskText(model) || t('common.unknown')}
                  placeholder={t('run.taskPlaceholder')}
                  readOnly={!usesLanguage && !onTaskUpdate}
                  disabled={onTaskUpdate ? false : disabled || !usesLanguage}
                  onChange={({ currentTarget }) => edit({ taskText: currentTarget.value })}
                  onKeyDown={(event) => submitOnEnter(event, onTaskUpdate ?? onStart)}
                />
                {onTaskUpdate && (
                  <Button variant="secondary" disabled={busy || !draft.taskText.trim()} onClick={onTaskUpdate}>
                    {t('run.taskUpdate.action')}
                  </Button>
                )}
              </div>
            </div>
          )}
          {isEvaluateCollect(draft) ? (
            <div className="run-configuration__numbers">
              <NumberField
                label={t('run.local.runCount')}
                value={draft.runCount}
                min={1}
                hint={t('run.local.runCountHint')}
                error={positiveIntegerDraft(draft.runCount) === null && t('run.local.runCountInvalid')}
                disabled={disabled}
                onChange={(runCount) => edit({ runCount })}
                onSubmit={onStart}
              />
              <NumberField
                label={t('run.local.timeLimit')}
                value={draft.episodeDuration}
                min={1}
                hint={t('run.local.timeLimitHint')}
                error={positiveIntegerDraft(draft.episodeDuration) === null && t('run.local.timeLimitInvalid')}
                disabled={disabled}
                onChange={(episodeDuration) => edit({ episodeDuration })}
                onSubmit={onStart}
              />
            </div>
          ) : (
            <details>
              <summary>{t('run.advancedParams')}</summary>
              <div className="run-configuration__numbers">
                <NumberField
                  label={t('run.actionsPerChunk')}
                  value={draft.actionsPerChunk}
                  min={10}
                  max={120}
                  hint={t('run.actionsPerChunkHint')}
                  error={validActionsPerChunk(draft) === null && t('run.validation.actionsPerChunkRange')}
                  disabled={disabled}
                  onChange={(actionsPerChunk) => edit({ actionsPerChunk })}
                  onSubmit={onStart}
                />
                <NumberField
                  label={t('run.chunkThreshold')}
                  value={draft.chunkThreshold}
                  min={0}
                  max={1}
                  step={0.05}
                  hint={t('run.chunkThresholdHint')}
                  error={validChunkThreshold(draft) === null && t('run.validation.fieldZeroToOne')}
                  disabled={disabled}
                  onChange={(chunkThreshold) => edit({ chunkThreshold })}
                  onSubmit={onStart}
                />
              </div>
            </details>
          )}
          {children}
          {!runsOnThisComputer(draft) && <HardwareField configuration={configuration} locked={locked} />}
          {offersRetainedArtifact(situation) && (
            <Option
              label={t('run.cloud.retainedArtifact.label')}
              hint={t('run.cloud.retainedArtifact.hint')}
              checked={draft.retainedArtifact}
              disabled={disabled}
              onChange={(retainedArtifact) => edit({ retainedArtifact })}
            />
          )}
          {expert && isCloud && (
            <Option
              label={t('run.cloud.rpcWatchdog.label')}
              hint={t('run.cloud.rpcWatchdog.hint')}
              checked={draft.rpcWatchdog}
              disabled={disabled}
              onChange={(rpcWatchdog) => edit({ rpcWatchdog })}
            />
          )}
        </div>
      </ProductAccessGate>
      {commands}
    </PanelCard>
  )
}

/**
 * Options are pairs of value and visible text, in the order in which the buttons appear.
 */
interface ChoiceProps<Value extends string> {
  label: string
  options: readonly (readonly [value: Value, label: string])[]
  value: Value
  disabled: boolean
  onChange: (value: Value) => void
}

/**
 * Holds no selection of its own: the pressed button is the one whose value equals the prop, so a
 * click shows only after the parent has passed the new value down. Clicking the pressed button
 * calls onChange again with the same value. Each button has type "button" so that it never submits
 * a form around it.
 */
function Choice<Value extends string>({ label, options, value, disabled, onChange }: ChoiceProps<Value>) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would draw a frame of its own.
    <div className="run-choice" role="group" aria-label={label}>
      {options.map(([option, text]) => (
        <button
          key={option}
          type="button"
          aria-pressed={option === value}
          disabled={disabled}
          onClick={() => onChange(option)}
        >
          {text}
        </button>
      ))}
    </div>
  )
}

/**
 * The value stays text, so an emptied or half-typed field survives a render instead of being
 * forced into a number. The caller does the checking and passes the error as "check === null &&
 * text", which gives false for a valid draft.
 */
interface NumberFieldProps {
  label: string
  value: string
  /**
   * Together with max and step this guides the browser's number input but does not stop somebody
   * from typing 500 where 120 is the limit. The message for that comes from the caller's own
   * check.
   */
  min: number
  max?: number
  step?: number
  hint: string
  /** Stands in place of the hint. */
  error: string | false
  disabled: boolean
  onChange: (text: string) => void
  onSubmit: () => unknown
}

/**
 * What is not named here, such as value, min, max, step and disabled, goes straight onto the input
 * element, so a new prop that is no HTML attribute must be taken out first. The line below the
 * input is tied to it by aria-describedby and holds either the error or the hint; as an error it
 * also becomes an alert, which screen readers announce.
 */
function NumberField({ label, hint, error, onChange, onSubmit, ...input }: NumberFieldProps) {
  const id = useId()
  const hintId = useId()
  return (
    <div className="field">
      <label className="field__label" htmlFor={id}>
        {label}
      </label>
      <input
        {...input}
        id={id}
        type="number"
        aria-invalid={error !== false}
        aria-describedby={hintId}
        onChange={({ currentTarget }) => onChange(currentTarget.value)}
        onKeyDown={(event) => submitOnEnter(event, onSubmit)}
      />
      <small id={hintId} role={error ? 'alert' : undefined}>
        {error || hint}
      </small>
    </div>
  )
}

/**
 * Apart from hint, these are the props of the checkbox field and are passed to it unchanged.
 */
interface OptionProps {
  label: string
  hint: string
  checked: boolean
  disabled: boolean
  onChange: (checked: boolean) => void
}

/**
 * Takes the hint out and draws it below the checkbox. It is exported because the advanced settings
 * use the same row, so a change here shows in both places.
 */
export function Option({ hint, ...checkbox }: OptionProps) {
  return (
    <div className="run-option">
      <ProductCheckboxField {...checkbox} />
      <small>{hint}</small>
    </div>
  )
}

/**
 * Chooses the cloud hardware. It takes no busy flag: besides a locked run, it is disabled while a
 * choice is being saved and while there is nothing to select.
 */
function HardwareField({ configuration, locked }: { configuration: RunConfiguration; locked: boolean }) {
  const t = useT()
  const { situation, selectable, changeHardware, savingHardware, hardwareLoading, catalogFailed, walletLoading } =
    configuration
  const { hardware, balance } = situation
  // The first case that applies wins. With a failed catalog and too little balance, the text says
  // that the hardware is unavailable and the link for topping up stays away, since that link needs
  // a working catalog and a chosen hardware. An empty hint draws no line at all.
  const hint = catalogFailed
    ? t('run.hardware.unavailable')
    : inferenceHardwareBudgetStatus(hardware, balance) === 'insufficient'
      ? t('model.hardware.insufficientCredits')
      : inferenceHardwareBudgetHint(hardware, { balance, walletLoading }, t)

  // The placeholder option exists only while no hardware is chosen. Its text goes from loading to
  // a request to choose, or to the fetch placeholder when nothing is selectable. Entries that
  // cannot be quoted stay in the list but are disabled, so they can be seen and not picked.
  return (
    <div>
      <ProductField label={t('run.hardware.label')}>
        <select
          value={computeHardwareTargetId(hardware)}
          disabled={savingHardware || locked || selectable.length === 0}
          onChange={({ currentTarget }) => changeHardware(currentTarget.value)}
        >
          {!hardware && (
            <option value="">
              {t(
                hardwareLoading
                  ? 'common.loading'
                  : selectable.length > 0
                    ? 'run.hardware.choose'
                    : 'run.hardware.fetchPlaceholder',
              )}
            </option>
          )}
          {selectable.map((entry) => (
            <option
              key={computeHardwareTargetId(entry)}
              value={computeHardwareTargetId(entry)}
              disabled={!inferenceHardwareQuotable(entry)}
            >
              {runHardwareLabel(entry, t)}
            </option>
          ))}
        </select>
      </ProductField>
      {hint && (
        <small role="status">
          {hint} {!catalogFailed && hardware && <a href="#/settings?section=billing">{t('model.hardware.topUp')}</a>}
        </small>
      )}
    </div>
  )
}
