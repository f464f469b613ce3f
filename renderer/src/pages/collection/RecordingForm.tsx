/*
 * Draws the fields that describe a recording before it starts. The parent owns the draft and the
 * policy: each keystroke goes up as a field name and raw text, and comes back as a new value and a
 * new verdict. The form itself decides only when a required text counts as missing; a shared text
 * field draws the label, the input and the hint or error.
 */
import { type ReactNode, useId } from 'react'
import { useT } from '../../shared/i18n'
import { Button } from '../../shared/kit/Button'
import { Notice } from '../../shared/kit/layout'
import { PanelCard } from '../../shared/kit/PanelCard'
import type { CollectionRecordingStartPolicy, RecordingDraft } from './recordingPlan'

interface RecordingFormProps {
  draft: RecordingDraft
  /** The texts that the operator has edited; an empty one is wrong only then. */
  touched: ReadonlySet<keyof RecordingDraft>
  policy: CollectionRecordingStartPolicy
  disabled: boolean
  /** Why there can be no recording with this setup. */
  setupProblem: string
  /**
   * Passes on the text as typed, also for the number fields, so a half-typed or empty number can
   * stay in the draft until the policy judges it.
   */
  onChange: (field: keyof RecordingDraft, text: string) => void
  onOpenDevice: () => void
  children: ReactNode
}

/** What is to be recorded. */
export function RecordingForm(props: RecordingFormProps) {
  const { draft, touched, policy, disabled, setupProblem, onChange, onOpenDevice, children } = props
  const t = useT()
  // An untouched empty field is no error, so a new form does not open in red. Once edited, '   '
  // counts as missing too, because blanks are trimmed first.
  const isMissing = (field: 'datasetName' | 'taskText') => touched.has(field) && draft[field].trim() === ''
  // Binds an input to one draft entry. Spread first in each field below, so that the props written
  // after it would win.
  const field = (name: keyof RecordingDraft) => ({
    value: draft[name],
    disabled,
    onChange: (text: string) => onChange(name, text),
  })
  // Each row holds the draft field, its verdict, its label and its hint. The const assertion keeps
  // the names literal, which lets them serve as draft keys and text keys.
  const numbers = [
    ['numEpisodes', policy.numEpisodesValid, 'collection.form.episodes', 'collection.form.episodesHint'],
    ['episodeDuration', policy.episodeDurationValid, 'collection.form.duration', 'collection.form.durationHint'],
    ['restDuration', policy.restDurationValid, 'collection.form.rest', 'collection.form.restHint'],
  ] as const

  // A setup problem replaces the introductory hint with a notice, but leaves the fields editable.
  // For the dataset name, a duplicate is reported before a missing name; for the episodes, an
  // invalid number is reported before too many of them.
  return (
    <PanelCard className="recording-form">
      <header>
        <h2>{t('collection.form.title')}</h2>
        {!setupProblem && <p>{t('collection.form.hint')}</p>}
      </header>
      {setupProblem && (
        <Notice tone="warning">
          <p>{setupProblem}</p>
          <div>
            <Button variant="primary" onClick={onOpenDevice}>
              {t('collection.readiness.deviceCta')}
            </Button>
          </div>
        </Notice>
      )}
      <TextField
        {...field('datasetName')}
        label={`${t('collection.form.datasetName')} *`}
        placeholder={t('collection.form.datasetNamePlaceholder')}
        hint={t('collection.form.datasetNameHint')}
        error={
          policy.duplicateDataset
            ? t('collection.error.datasetDuplicate')
            : isMissing('datasetName') && t('collection.error.datasetNameRequired')
        }
      />
      <TextField
        {...field('taskText')}
        label={`${t('collection.form.taskText')} *`}
        placeholder={t('collection.form.taskTextPlaceholder')}
        hint={t('collection.form.taskTextHint')}
        error={isMissing('taskText') && t('collection.error.taskRequired')}
      />
      {numbers.map(([name, valid, label, hint]) => (
        <TextField
          key={name}
          {...field(name)}
          type="number"
          label={t(label)}
          hint={t(hint)}
          error={
            !valid
              ? t('collection.error.positiveInteger')
              : name === 'numEpisodes' && policy.tooManyEpisodes && t('collection.error.tooManyEpisodes')
          }
        />
      ))}
      {children}
    </PanelCard>
  )
}

interface TextFieldProps {
  type?: 'text' | 'number'
  label: string
  value: string
  placeholder?: string
  hint: string
  /** Stands in place of the hint. */
  error: string | false
  disabled: boolean
  onChange: (text: string) => void
}

/**
 * False means no error. An empty error text would still mark the input invalid while the hint
 * stays visible, so callers pass false instead. Number inputs get a minimum of 1, but typed text
 * reaches onChange regardless, so the policy has to check it.
 */
function TextField({ type = 'text', label, hint, error, onChange, ...input }: TextFieldProps) {
  // Generated ids tie the label and the hint to this input, so several fields can stand on one
  // page without clashing.
  const id = useId()
  const hintId = useId()
  return (
    <div className="recording-form__field" data-type={type}>
      <label htmlFor={id}>{label}</label>
      <input
        {...input}
        id={id}
        type={type}
        min={type === 'number' ? 1 : undefined}
        aria-invalid={error !== false}
        aria-describedby={hintId}
        onChange={({ currentTarget }) => onChange(currentTarget.value)}
      />
      <small id={hintId} role={error ? 'alert' : undefined}>
        {error || hint}
      </small>
    </div>
  )
}
