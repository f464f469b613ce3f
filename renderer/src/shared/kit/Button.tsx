import { LoaderCircle } from 'lucide-react'
import { type ComponentProps, type MouseEvent, type ReactNode, useEffect, useState } from 'react'
import { classNames } from './classNames'

export interface ButtonProps extends ComponentProps<'button'> {
  variant: 'primary' | 'secondary' | 'danger'
  compact?: boolean
  /** Its action runs: the button is disabled and shows a spinner. */
  busy?: boolean
  icon?: ReactNode
}

export function Button({
  variant,
  compact = false,
  busy = false,
  icon,
  disabled = false,
  type = 'button',
  className,
  children,
  ...attributes
}: ButtonProps) {
  return (
    <button
      {...attributes}
      type={type}
      className={classNames('button', className)}
      data-variant={variant}
      data-compact={compact}
      data-icon={Boolean(icon)}
      disabled={busy || disabled}
      aria-busy={busy || attributes['aria-busy']}
    >
      {busy ? <LoaderCircle className="spinner" aria-hidden /> : icon}
      {children}
    </button>
  )
}

/**
 * For what an answer may bring under a resting pointer, as when a row has gone and the next one moves up: the second click
 * of a double one was meant for what was there before.
 */
export const onFirstClick =
  (press: () => unknown) =>
  ({ detail: clicks }: MouseEvent): void => {
    if (clicks < 2) press()
  }

/** The same for all that lies in an element, its links too: as `onClickCapture`, where a first click moves everything there. */
export function dropSecondClick(event: MouseEvent): void {
  if (event.detail < 2) return
  event.preventDefault()
  event.stopPropagation()
}

/** Longer than a double click takes. */
export const READING_MS = 600

/**
 * For what deletes, overwrites, pays or moves an arm, and appears by a press: it can be under the pointer already, and so
 * takes no press until somebody can have read it. Never for what stops an arm.
 */
export function DeliberateButton({ disabled, ...button }: ButtonProps) {
  const isRead = useReadingTime()
  return <Button {...button} disabled={disabled || !isRead} />
}

/** Whether what appeared with this component can have been read by now. */
export function useReadingTime(): boolean {
  const [isRead, setIsRead] = useState(false)
  useEffect(() => {
    const timer = setTimeout(() => setIsRead(true), READING_MS)
    return () => clearTimeout(timer)
  }, [])
  return isRead
}

export interface IconButtonProps extends Omit<ButtonProps, 'children' | 'variant' | 'compact' | 'aria-label'> {
  icon: ReactNode
  label: string
  variant?: ButtonProps['variant']
}

/** A button that shows only its icon; the label is its name and tooltip. */
export function IconButton({ label, variant = 'secondary', title = label, className, ...button }: IconButtonProps) {
  return (
    <Button
      {...button}
      variant={variant}
      compact
      className={classNames('icon-button', className)}
      title={title}
      aria-label={label}
    >
      <span className="visually-hidden">{label}</span>
    </Button>
  )
}
