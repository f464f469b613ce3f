import { Check, Pencil, X } from 'lucide-react'
import { type KeyboardEvent, type ReactNode, useEffect, useEffectEvent, useId, useRef, useState } from 'react'
import { IconButton } from './Button'
import { classNames } from './classNames'
import { FieldErrorBubble } from './FieldErrorBubble'
import { isComposingKeyboardEvent, submitOnEnter } from './keyboard'

export type InlineEditSaveResult = boolean | { ok: boolean; fieldError?: string }

interface InlineEditableValueProps {
  value: string
  display?: (value: string) => ReactNode
  ariaLabel: string
  editLabel: string
  saveLabel: string
  cancelLabel: string
  placeholder?: string
  maxLength?: number
  suffix?: ReactNode
  disabled?: boolean
  /** Judges the trimmed text, blank ones included, and reports on its own whatever is not the field's error. */
  onSave: (value: string) => InlineEditSaveResult | Promise<InlineEditSaveResult>
  className?: string
}

/** A value that becomes a small editor where it stands. */
export function InlineEditableValue({
  value,
  display = (text) => (
    <strong className="clamped" title={text}>
      {text}
    </strong>
  ),
  ariaLabel,
  editLabel,
  saveLabel,
  cancelLabel,
  placeholder,
  maxLength,
  suffix,
  disabled = false,
  onSave,
  className,
}: InlineEditableValueProps) {
  /** The edited text, while editing. */
  const [draft, setDraft] = useState<string | null>(null)
  /** The saved text, until the owner has read it again. */
  const [saved, setSaved] = useState<string | null>(null)
  const [saving, setSaving] = useState(false)
  const [fieldError, setFieldError] = useState('')
  const input = useRef<HTMLInputElement>(null)
  const editButton = useRef<HTMLButtonElement>(null)
  const bubbleId = useId()
  if (saved !== null && saved === value) setSaved(null)
  const shown = saved ?? value
  const editing = draft !== null

  const selectText = useEffectEvent(() => {
    input.current?.focus()
    input.current?.select()
  })

  useEffect(() => {
    if (!editing) return
    selectText()
    return () => {
      // The focus went with the editor, unless the operator has moved on.
      setTimeout(() => document.activeElement === document.body && editButton.current?.focus())
    }
  }, [editing])

  useEffect(() => {
    if (saving) return
    if (fieldError) selectText()
    // The input lost the focus when it was disabled, and Escape would reach the dialog around it.
    else if (document.activeElement === document.body) input.current?.focus()
  }, [fieldError, saving])

  function cancel() {
    if (saving) return
    setDraft(null)
    setFieldError('')
  }

  async function save() {
    if (saving || draft === null) return
    const text = draft.trim()
    setSaving(true)
    setFieldError('')
    try {
      const answer = await onSave(text)
      const result = typeof answer === 'boolean' ? { ok: answer } : answer
      if (result.ok) {
        setSaved(text)
        setDraft(null)
      } else {
        setFieldError(result.fieldError ?? '')
      }
    } finally {
      setSaving(false)
    }
  }

  function handleKey(event: KeyboardEvent) {
    submitOnEnter(event, save)
    if (event.key !== 'Escape' || isComposingKeyboardEvent(event)) return
    event.preventDefault()
    cancel()
  }

  if (draft === null) {
    return (
      <span className={classNames('inline-edit', className)}>
        {display(shown)}
        <IconButton
          ref={editButton}
          icon={<Pencil aria-hidden />}
          label={editLabel}
          disabled={disabled}
          onClick={() => setDraft(shown)}
        />
        {suffix}
      </span>
    )
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only keeps the focus in the input when a button is pressed.
    <span
      className={classNames('inline-edit', className)}
      onMouseDown={(event) => event.target !== input.current && event.preventDefault()}
    >
      <input
        ref={input}
        type="text"
        value={draft}
        aria-label={ariaLabel}
        aria-invalid={fieldError !== ''}
        aria-describedby={fieldError ? bubbleId : undefined}
        placeholder={placeholder}
        maxLength={maxLength}
        disabled={saving}
        onChange={(event) => {
          setDraft(event.currentTarget.value)
          setFieldError('')
        }}
        onKeyDown={handleKey}
      />
      <IconButton icon={<Check aria-hidden />} label={saveLabel} disabled={saving || !draft.trim()} onClick={save} />
      <IconButton icon={<X aria-hidden />} label={cancelLabel} disabled={saving} onClick={cancel} />
      {fieldError && <FieldErrorBubble id={bubbleId} input={input} message={fieldError} />}
    </span>
  )
}
