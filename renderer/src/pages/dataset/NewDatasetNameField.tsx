import { useId } from 'react'
import { submitOnEnter } from '../../shared/kit/keyboard'
import { ProductField } from '../../shared/kit/layout'

interface NewDatasetNameFieldProps {
  label: string
  name: string
  placeholder?: string
  /** What speaks against the name; left out where the dialog looks at no name itself. */
  error?: string
  busy: boolean
  onChange: (name: string) => void
  onSubmit: () => unknown
}

export function NewDatasetNameField({
  label,
  name,
  placeholder,
  error,
  busy,
  onChange,
  onSubmit,
}: NewDatasetNameFieldProps) {
  const errorId = useId()
  return (
    <div>
      <ProductField label={label}>
        <input
          type="text"
          value={name}
          placeholder={placeholder}
          // Keeps the focus, so that the name can be changed, or tried again, after a failure.
          readOnly={busy}
          data-autofocus
          aria-invalid={Boolean(error)}
          aria-describedby={error === undefined ? undefined : errorId}
          onChange={(event) => onChange(event.currentTarget.value)}
          onKeyDown={(event) => submitOnEnter(event, onSubmit)}
        />
      </ProductField>
      {error !== undefined && (
        <p id={errorId} className="field-error" role="alert">
          {error}
        </p>
      )}
    </div>
  )
}
