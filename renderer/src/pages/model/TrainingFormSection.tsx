/*
 * Draws the form that configures and starts a training. Values, validity and locks come from form,
 * each change goes back to it through its change methods, and start decides whether the button
 * works. The hardware field lies outside the sign-in gate and the other fields inside it, so where
 * to train can still be changed while a sign-in is required. Field and NumberField give the
 * controls a common frame of label, hint and error.
 */
import { Info, Play, RefreshCw } from 'lucide-react'
import { type ReactNode, useId, useState } from 'react'
import { computeHardwareTargetId } from '../../shared/computeHardware'
import { datasetDisplayName, datasetEpisodeCount, datasetRecordId } from '../../shared/dataset'
import { useT } from '../../shared/i18n'
import { Button, IconButton } from '../../shared/kit/Button'
import { CardHeader } from '../../shared/kit/CardHeader'
import { ErrorNotice, ProductAccessGate } from '../../shared/kit/layout'
import { PanelCard } from '../../shared/kit/PanelCard'
import { Skeleton } from '../../shared/kit/Skeleton'
import { ModelTrainingInfoModal } from './ModelTrainingInfoModal'
import { TrainingPrice } from './TrainingPrice'
import { trainingHardwareAvailable, trainingHardwareLabel } from './trainingHardware'
import { cloudTrainingModelPolicy, trainingPolicyDescription, trainingPolicyLabel } from './trainingPolicy'
import type { TrainingForm } from './useTrainingForm'
import type { TrainingStart } from './useTrainingStart'

interface TrainingFormSectionProps {
  form: TrainingForm
  start: TrainingStart
  /** To train is what comes next, and not to run what was trained. */
  isNext: boolean
  onOpenCloudAuth: () => void
  /**
   * Called from a block that is drawn only for the policy gr00t_n1_7.
   */
  onPrepareGr00t: () => void
}

export function TrainingFormSection(props: TrainingFormSectionProps) {
  const { form, start, isNext, onOpenCloudAuth, onPrepareGr00t } = props
  const t = useT()
  // Names the subject of the open info dialog. One value for both means they cannot be open
  // together.
  const [info, setInfo] = useState<'dataset' | 'policy' | null>(null)
  const { locked, parts } = form
  // Serves the link back to the data and the button that replaces start when the dataset is
  // damaged. The id is encoded because signs such as "&" would end the parameter: "a&b" becomes
  // "a%26b". Without an id the plain data page opens.
  const openDataset = () => {
    window.location.hash = form.datasetId ? `#/data?dataset_id=${encodeURIComponent(form.datasetId)}` : '#/data'
  }
  // Text of the placeholder, an option that cannot be picked and shows while no hardware is
  // matched. Loading comes first, so nobody is asked to choose from a list that is not there yet.
  const hardwareText = form.hardwareLoading
    ? 'common.loading'
    : form.trainsHere
      ? 'model.hardware.choose'
      : 'model.hardware.selectRequired'
  // Hardware and dataset fall back to an empty value when the stored id has no record, so the
  // placeholder shows instead of an id that no option has. A dataset without an id gets a made-up
  // key but keeps an empty value and is disabled, so the made-up key never reaches changeDataset.
  // The start button calls start.start through an arrow function, because start takes an options
  // object and would otherwise be handed the click event.
  return (
    <PanelCard className="training-form">
      <CardHeader title={t('model.config')}>
        <button type="button" className="training-form__back" onClick={openDataset}>
          {t('model.backToData')}
        </button>
      </CardHeader>
      {form.unread && (
        <div className="training-form__unread">
          <ErrorNotice error={form.unread} />
          <Button variant="secondary" compact icon={<RefreshCw aria-hidden />} onClick={form.readAgain}>
            {t('common.refresh')}
          </Button>
        </div>
      )}
      <Field label={t('model.hardware')} hint={<TrainingPrice form={form} />}>
        {(id) => (
          <select
            id={id}
            value={form.hardware ? form.hardwareId : ''}
            disabled={locked || form.savingHardware}
            onChange={(event) => form.changeHardware(event.currentTarget.value)}
          >
            <option value="" disabled>
              {t(hardwareText)}
            </option>
            {form.hardwareOptions.map((hardware, index) => {
              // A row without a target id is listed but cannot be picked; its empty value would be
              // the same as the placeholder's. Its key falls back to the position, such as
              // "hardware-row-2", so several of these rows stay distinct. Hardware that is not
              // available is listed and disabled too.
              const target = computeHardwareTargetId(hardware)
              return (
                <option
                  key={target || `hardware-row-${index}`}
                  value={target}
                  disabled={!target || !trainingHardwareAvailable(hardware)}
                >
                  {trainingHardwareLabel(hardware, t)}
                </option>
              )
            })}
          </select>
        )}
      </Field>
      <ProductAccessGate
        locked={form.signInRequired}
        title={t('model.cloud.loginRequiredTitle')}
        description={t('model.cloud.loginRequiredDescription')}
        actionLabel={t('model.cloud.loginAction')}
        onAction={onOpenCloudAuth}
      >
        <div className="training-form__fields">
          <Field
            label={t('model.dataset')}
            hint={t('model.dataset.hint')}
            loading={parts.datasets.loading}
            info={{ label: t('model.dataset.card.title'), open: () => setInfo('dataset') }}
          >
            {(id) => (
              <select
                id={id}
                value={form.dataset ? form.datasetId : ''}
                disabled={locked}
                onChange={(event) => form.changeDataset(event.currentTarget.value)}
              >
                <option value="">{t('model.dataset')}</option>
                {parts.datasets.value.map((dataset, index) => (
                  <option
                    key={datasetRecordId(dataset, `dataset-row-${index}`)}
                    value={datasetRecordId(dataset)}
                    disabled={!datasetRecordId(dataset)}
                  >
                    {datasetDisplayName(dataset)} · {datasetEpisodeCount(dataset) ?? t('common.unknown')}
                  </option>
                ))}
              </select>
            )}
          </Field>
          <Field
            label={t('model.policy')}
            hint={trainingPolicyDescription(form.policy, form.cloudModel)}
            loading={form.catalogLoading}
            info={{ label: t('model.policy.card.title'), open: () => setInfo('policy') }}
          >
            {(id) => (
              <select
                id={id}
                value={form.policy}
                disabled={locked || form.policiesUnavailable}
                onChange={(event) => form.changePolicy(event.currentTarget.value)}
              >
                {form.policyOptions.map((policy) => {
                  // The options are bare policy names, so the cloud model is looked up to help
                  // with the label. The first match wins; a policy that no cloud model offers
                  // passes undefined.
                  const model = form.cloudModels.find((candidate) => cloudTrainingModelPolicy(candidate) === policy)
                  return (
                    <option key={policy} value={policy}>
                      {trainingPolicyLabel(policy, model, t)}
                    </option>
                  )
                })}
              </select>
            )}
          </Field>
          {form.policy === 'gr00t_n1_7' && (
            <div className="training-form__gr00t">
              <strong>{t('model.gr00t.prepareTitle')}</strong>
              <small>{t('model.gr00t.prepareHint')}</small>
              <Button variant="secondary" disabled={locked} onClick={onPrepareGr00t}>
                {t('model.gr00t.openPrepare')}
              </Button>
            </div>
          )}
          {form.mode === 'cloud' && form.advanced && (
            <details>
              <summary>{t('model.advancedParams')}</summary>
              <NumberField
                label={t('model.trainBatchSize')}
                hint={t('model.trainBatchSize.hint')}
                placeholder={t('model.trainBatchSize.default')}
                draft={form.batchDraft}
                valid={form.batchSizeValid}
                disabled={locked}
                onChange={form.changeBatchSize}
              />
            </details>
          )}
          <div className="training-form__start">
            <NumberField
              label={t('model.trainSteps')}
              hint={t('model.trainSteps.hint')}
              draft={form.stepsDraft}
              valid={form.trainSteps !== null}
              disabled={locked}
              onChange={form.changeSteps}
            />
            {form.isDamaged ? (
              <Button variant="danger" onClick={openDataset}>
                {t('data.action.corrupted')}
              </Button>
            ) : (
              <Button
                variant={isNext ? 'primary' : 'secondary'}
                icon={<Play aria-hidden />}
                busy={start.busy}
                disabled={!start.canStart}
                title={form.obstacle || undefined}
                onClick={() => start.start()}
              >
                {t('model.start')}
              </Button>
            )}
            {form.lacksCredits && <p className="model-field__error">{t('model.hardware.insufficientCredits')}</p>}
            {form.unavailable && <p className="model-field__error">{form.unavailable}</p>}
          </div>
        </div>
      </ProductAccessGate>
      {info && <ModelTrainingInfoModal subject={info} form={form} onClose={() => setInfo(null)} />}
    </PanelCard>
  )
}

interface FieldProps {
  label: string
  /**
   * A node and not just a string, because the hardware field puts the live price here. An empty
   * hint draws nothing.
   */
  hint: ReactNode
  /**
   * Without it the field has no info button.
   */
  info?: { label: string; open: () => void }
  /** What can be chosen is still being read. */
  loading?: boolean
  /**
   * Gets the id that the label points to. The control must carry it, or a click on the label does
   * not reach the control and screen readers miss its name.
   */
  children: (id: string) => ReactNode
}

/**
 * While loading, children is not called and a skeleton stands in for the control, so nobody can
 * choose from a half-read list. Label, info button and hint stay in place.
 */
function Field({ label, hint, info, loading, children }: FieldProps) {
  const id = useId()
  return (
    <div className="model-field">
      <div className="model-field__head">
        <label className="field__label" htmlFor={id}>
          {label}
        </label>
        {info && <IconButton icon={<Info aria-hidden />} label={info.label} onClick={info.open} />}
      </div>
      {loading ? <Skeleton parts={['control']} /> : children(id)}
      {hint && <small>{hint}</small>}
    </div>
  )
}

interface NumberFieldProps {
  label: string
  hint: string
  placeholder?: string
  /**
   * The text as typed, not a number. Input such as "12a" stays visible beside its error instead of
   * being dropped or corrected.
   */
  draft: string
  /**
   * Decided by the caller, since the rules differ: steps are valid when the form could read a
   * number from them, while the batch size has a flag of its own.
   */
  valid: boolean
  disabled: boolean
  onChange: (draft: string) => void
}

/**
 * Nothing is parsed or limited here. Each keystroke hands the whole text to onChange, and the form
 * answers with a new draft and a new valid, so a caller that does not store the draft would leave
 * the field unchangeable.
 */
function NumberField({ label, hint, placeholder, draft, valid, disabled, onChange }: NumberFieldProps) {
  const t = useT()
  // Referred to only while the field is invalid, because the error paragraph exists only then and
  // aria-describedby should not point to a missing element. It is separate from the id Field makes
  // for the input.
  const errorId = useId()
  return (
    <Field label={label} hint={hint}>
      {(id) => (
        <>
          {/* Not of type "number": such a field hides what it cannot read, and a turn of the wheel changes it. */}
          <input
            id={id}
            type="text"
            inputMode="numeric"
            value={draft}
            placeholder={placeholder}
            disabled={disabled}
            aria-invalid={!valid}
            aria-describedby={valid ? undefined : errorId}
            onChange={(event) => onChange(event.currentTarget.value)}
          />
          {!valid && (
            <p id={errorId} className="model-field__error">
              {t('model.trainStepsPositive')}
            </p>
          )}
        </>
      )}
    </Field>
  )
}
