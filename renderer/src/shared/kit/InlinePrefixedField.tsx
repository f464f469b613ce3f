/*
 * Draws a fixed prefix and an input as one field. The prefix is for display only: the caller gets
 * the bare input text and joins the two itself. `autoFocus` merely sets the `data-autofocus` mark,
 * by which a dialog finds its first field.
 */
import { submitOnEnter } from './keyboard'

interface InlinePrefixedFieldProps {
  value: string
  prefix: string
  label: string
  placeholder?: string
  disabled?: boolean
  autoFocus?: boolean
  onChange: (value: string) => void
  /**
   * Without it the input has no key handler, and Enter is left to the browser.
   */
  onSubmit?: () => unknown
}

/** A text field after a fixed beginning, such as a repository name after its owner. */
export function InlinePrefixedField({
  value,
  prefix,
  label,
  placeholder,
  disabled = false,
  autoFocus = false,
  onChange,
  onSubmit,
}: InlinePrefixedFieldProps) {
  // "owner/" is split into "owner" and "/", so the slash stands outside the inner span.
  const slash = prefix.endsWith('/')
  return (
    <div className="prefixed-field" data-disabled={disabled}>
      <span className="prefixed-field__prefix" title={prefix}>
        <span>{slash ? prefix.slice(0, -1) : prefix}</span>
        {slash && '/'}
      </span>
      <input
        type="text"
        value={value}
        aria-label={label}
        placeholder={placeholder}
        disabled={disabled}
        data-autofocus={autoFocus || undefined}
        onChange={(event) => onChange(event.currentTarget.value)}
        onKeyDown={onSubmit && ((event) => submitOnEnter(event, onSubmit))}
      />
    </div>
  )
}
