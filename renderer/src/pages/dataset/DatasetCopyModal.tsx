/*
 * Draws the dialog in which a new dataset name is entered for an operation that copies a dataset.
 * State and actions come from the copy object, while the caller supplies the texts, the icon and
 * the tone; the component keeps no state of its own. The button and the name field both lead to
 * copy.submit.
 */
import type { ReactNode } from 'react'
import { useT } from '../../shared/i18n'
import { Button, DeliberateButton } from '../../shared/kit/Button'
import { ErrorNotice } from '../../shared/kit/layout'
import { Modal } from '../../shared/kit/Modal'
import { NewDatasetNameField } from './NewDatasetNameField'
import type { DatasetCopy } from './useDatasetCopy'

/**
 * The labels in summary serve as React keys, so they must differ within one dialog.
 */
interface DatasetCopyModalProps {
  copy: DatasetCopy
  title: string
  hint: string
  /** What the copy will be like. */
  summary?: readonly { label: string; value: string }[]
  nameLabel: string
  /** That the source stays as it is. */
  note?: string
  /**
   * Gives way to busyLabel while copy.busy is set.
   */
  submitLabel: string
  busyLabel: string
  submitIcon: ReactNode
  submitTone: 'primary' | 'danger'
  children?: ReactNode
}

export function DatasetCopyModal({
  copy,
  title,
  hint,
  summary,
  nameLabel,
  note,
  submitLabel,
  busyLabel,
  submitIcon,
  submitTone,
  children,
}: DatasetCopyModalProps) {
  const t = useT()
  const { name, nameError, error, busy } = copy
  // Null means closed. An empty string is an open dialog: it passes this test, and the trim check
  // below then disables the submit button, as it does for a name of spaces only.
  if (name === null) return null
  return (
    <Modal
      title={title}
      hint={hint}
      onClose={copy.close}
      footer={
        <>
          <Button variant="secondary" disabled={busy} onClick={copy.close}>
            {t('common.cancel')}
          </Button>
          <DeliberateButton
            variant={submitTone}
            icon={submitIcon}
            busy={busy}
            disabled={!name.trim() || Boolean(nameError)}
            onClick={copy.submit}
          >
            {busy ? busyLabel : submitLabel}
          </DeliberateButton>
        </>
      }
    >
      {summary && (
        <dl className="dataset-copy__summary">
          {summary.map(({ label, value }) => (
            <div key={label}>
              <dt>{label}</dt>
              <dd>{value}</dd>
            </div>
          ))}
        </dl>
      )}
      {children}
      <ErrorNotice error={error} />
      <NewDatasetNameField
        label={nameLabel}
        name={name}
        error={nameError}
        busy={busy}
        onChange={copy.rename}
        onSubmit={copy.submit}
      />
      {note && <small>{note}</small>}
    </Modal>
  )
}
