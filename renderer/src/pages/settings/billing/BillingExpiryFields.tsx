/*
 * Lets the operator choose how an expiry is given, as a duration or as a date and time, and type
 * its value. It holds no state: selection and error come from the parent, and each change goes
 * back as a whole new selection.
 */
import { useT } from '../../../shared/i18n'
import { ProductField } from '../../../shared/kit/layout'
import type { BillingCheckoutExpirySelection } from './billingCheckoutExpiry'

interface BillingExpiryFieldsProps {
  /**
   * The mode says how the value is to be read, so the two belong together. Changing the mode sends
   * an empty value along, because text such as P30D means nothing to a date field.
   */
  selection: BillingCheckoutExpirySelection
  /** Empty when the selection is valid. */
  error: string
  disabled: boolean
  onChange: (selection: BillingCheckoutExpirySelection) => void
}

export function BillingExpiryFields({ selection, error, disabled, onChange }: BillingExpiryFieldsProps) {
  const t = useT()
  // The constant assertion keeps each mode as its literal type, which lets it go straight into a
  // selection. The input attributes sit beside the labels, so one entry describes a choice
  // completely.
  const choices = [
    {
      mode: 'duration',
      label: t('settings.checkout.expiry.duration'),
      hint: t('settings.checkout.expiry.durationHint'),
      field: t('settings.checkout.expiry.durationLabel'),
      input: { type: 'text', placeholder: 'P30D', autoComplete: 'off', spellCheck: false },
    },
    {
      mode: 'date_time',
      label: t('settings.checkout.expiry.dateTime'),
      hint: t('settings.checkout.expiry.dateTimeHint'),
      field: t('settings.checkout.expiry.dateTimeLabel'),
      input: { type: 'datetime-local', step: 60 },
    },
  ] as const
  // The entry's mode is also the key of the field below, so a change of mode builds a new input
  // and does not turn a text field into a date field.
  const chosen = choices.find(({ mode }) => mode === selection.mode)
  return (
    <fieldset className="billing-choices billing-expiry" disabled={disabled} aria-describedby="billing-expiry-error">
      <legend>{t('settings.checkout.expiry.title')}</legend>
      <p>{t('settings.checkout.expiry.hint')}</p>
      {choices.map(({ mode, label, hint }) => (
        <label key={mode}>
          <input
            type="radio"
            name="billing-expiry"
            checked={mode === selection.mode}
            onChange={() => onChange({ mode, value: '' })}
          />
          <span>
            <strong>{label}</strong>
            <small>{hint}</small>
          </span>
        </label>
      ))}
      {chosen && (
        <ProductField key={chosen.mode} label={chosen.field}>
          <input
            {...chosen.input}
            required
            aria-invalid={Boolean(error)}
            aria-describedby="billing-expiry-error"
            value={selection.value}
            onChange={(event) => onChange({ ...selection, value: event.currentTarget.value })}
          />
        </ProductField>
      )}
      <p id="billing-expiry-error" className="billing-choices__error" role="alert">
        {error}
      </p>
    </fieldset>
  )
}
