/*
 * Shows the form that names a new recording and starts or cancels it. The name, its error and its
 * validity come from the `draft` workflow, and edits, blur, cancel and start go straight back to
 * it, so the form keeps no copy of its own. Focusing the field selects its text, so typing
 * replaces a prefilled name.
 */
import { Circle } from 'lucide-react'
import { useId } from 'react'
import { useT } from '../../shared/i18n'
import { Button, DeliberateButton } from '../../shared/kit/Button'
import type { ActionRecordWorkflow } from './useActionRecordWorkflow'

interface ActivityRecordDraftProps {
  draft: ActionRecordWorkflow
  starting: boolean
  /**
   * Blocks typing and starting alike; cancelling depends on `busy` alone.
   */
  locked: boolean
  busy: boolean
}

export function ActivityRecordDraft({ draft, starting, locked, busy }: ActivityRecordDraftProps) {
  const t = useT()
  // Ties the input to the line below the buttons, which holds either the hint or the error, so the
  // description stays valid in both cases.
  const hintId = useId()
  const { name, error, valid } = draft
  return (
    <form
      className="activity-draft"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and reload the page.
        event.preventDefault()
        // Checked here as well as on the button, because a form can be submitted without a click.
        if (valid && !locked) draft.start()
      }}
    >
      <label className="field">
        <span className="field__label">
          {t('activity.actions.name')} <span aria-hidden>*</span>
        </span>
        <input
          type="text"
          required
          // biome-ignore lint/a11y/noAutofocus: the operator has just asked for this field.
          autoFocus
          value={name}
          placeholder={t('activity.actions.defaultName')}
          disabled={locked}
          aria-invalid={error !== ''}
          aria-describedby={hintId}
          onFocus={(event) => event.currentTarget.select()}
          onChange={(event) => draft.change(event.currentTarget.value)}
          onBlur={draft.leaveField}
        />
      </label>
      <div className="activity-draft__actions">
        <Button variant="secondary" disabled={busy} onClick={draft.cancel}>
          {t('activity.actions.cancelCreate')}
        </Button>
        <DeliberateButton
          variant="primary"
          type="submit"
          icon={<Circle fill="currentColor" aria-hidden />}
          busy={starting}
          disabled={locked || !valid}
        >
          {t('activity.actions.startRecording')}
        </DeliberateButton>
      </div>
      <small id={hintId} role={error ? 'alert' : undefined} data-error={error !== ''}>
        {error || t('activity.actions.nameRequired')}
      </small>
    </form>
  )
}
