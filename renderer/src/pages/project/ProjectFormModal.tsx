/*
 * Draws the form for a project's name and description, and for its purpose when one is given. All
 * values come from the caller: each keystroke or choice goes out through onChange and must come
 * back as new props to become visible. Cancelling and submitting are only reported, so trimming,
 * checking and saving are left to the caller.
 */
import { Check } from 'lucide-react'
import { useT } from '../../shared/i18n'
import { Button } from '../../shared/kit/Button'
import { submitOnEnter } from '../../shared/kit/keyboard'
import { ProductField } from '../../shared/kit/layout'
import { Modal } from '../../shared/kit/Modal'
import { ProjectPurposeIcon, PURPOSE_KEYS } from '../../shared/project/ProjectPurposeChip'
import type { ProjectPurpose } from '../../shared/project/project'

export interface ProjectDetails {
  name: string
  description: string
}

interface ProjectFormModalProps {
  title: string
  hint: string
  cancelLabel: string
  submitLabel: string
  busy: boolean
  values: ProjectDetails
  /** Chosen once, when the project is created. */
  purpose?: ProjectPurpose
  /**
   * Gets only the field that changed, such as { name: 'Bricks' }, so the caller has to merge it
   * into what it holds.
   */
  onChange: (change: Partial<ProjectDetails & { purpose: ProjectPurpose }>) => void
  onClose: () => void
  /**
   * Can be called with a blank name or while busy: the button is blocked then, but Enter in the
   * name field goes through submitOnEnter, which is told of neither. The caller has to guard
   * against both.
   */
  onSubmit: () => void
}

export function ProjectFormModal({
  title,
  hint,
  cancelLabel,
  submitLabel,
  busy,
  values,
  purpose,
  onChange,
  onClose,
  onSubmit,
}: ProjectFormModalProps) {
  const t = useT()
  // A given purpose both widens the dialog and adds the choice; without one the form edits name
  // and description only. A name of spaces alone counts as empty for the submit button.
  return (
    <Modal
      title={title}
      hint={hint}
      size={purpose ? 'wide' : 'medium'}
      className="project-form"
      onClose={onClose}
      footer={
        <>
          <Button variant="secondary" onClick={onClose}>
            {cancelLabel}
          </Button>
          <Button
            variant="primary"
            icon={<Check aria-hidden />}
            busy={busy}
            disabled={!values.name.trim()}
            onClick={onSubmit}
          >
            {submitLabel}
          </Button>
        </>
      }
    >
      <ProductField label={t('projects.modal.name')}>
        <input
          data-autofocus
          value={values.name}
          maxLength={40}
          placeholder={t('projects.modal.namePlaceholder')}
          onChange={(event) => onChange({ name: event.currentTarget.value })}
          onKeyDown={(event) => submitOnEnter(event, onSubmit)}
        />
      </ProductField>
      <ProductField label={t('projects.modal.desc')}>
        <textarea
          rows={3}
          value={values.description}
          placeholder={t('projects.modal.descPlaceholder')}
          onChange={(event) => onChange({ description: event.currentTarget.value })}
        />
      </ProductField>
      {purpose && <PurposeChoice selected={purpose} onSelect={(choice) => onChange({ purpose: choice })} />}
    </Modal>
  )
}

/**
 * The keys of PURPOSE_KEYS set which purposes are offered and in which order. Object.keys returns
 * plain strings, hence the cast.
 */
const PURPOSES = Object.keys(PURPOSE_KEYS) as ProjectPurpose[]

interface PurposeChoiceProps {
  selected: ProjectPurpose
  onSelect: (purpose: ProjectPurpose) => void
}

/**
 * The radios are controlled by selected, and their shared name makes them one group for the arrow
 * keys.
 */
function PurposeChoice({ selected, onSelect }: PurposeChoiceProps) {
  const t = useT()
  return (
    <fieldset className="project-purposes">
      <legend className="field__label">{t('projects.modal.purpose')}</legend>
      {PURPOSES.map((purpose) => (
        <label key={purpose} className="project-purposes__choice">
          <input type="radio" name="purpose" checked={purpose === selected} onChange={() => onSelect(purpose)} />
          <ProjectPurposeIcon purpose={purpose} />
          <span>
            <strong>{t(`projects.modal.purpose.${PURPOSE_KEYS[purpose]}`)}</strong>
            <small>{t(`projects.modal.purpose.${PURPOSE_KEYS[purpose]}Desc`)}</small>
          </span>
        </label>
      ))}
    </fieldset>
  )
}
