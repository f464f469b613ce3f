import { X } from 'lucide-react'
import { type ReactNode, useEffect, useEffectEvent, useId, useRef } from 'react'
import { createPortal } from 'react-dom'
import { useT } from '../i18n'
import { IconButton } from './Button'
import { classNames } from './classNames'
import { isComposingKeyboardEvent } from './keyboard'
import { isTopDialog, useDialogFocus } from './openDialogs'

export interface ModalProps {
  title: ReactNode
  hint?: ReactNode
  /** Asks the owner to stop showing the dialog; it never hides itself. */
  onClose: () => void
  footer?: ReactNode
  size?: 'medium' | 'wide'
  dismissible?: boolean
  closeOnBackdrop?: boolean
  className?: string
  /** It opens by itself, perhaps under the hands of somebody who types: then the focus comes to none of its buttons. */
  unasked?: boolean
  /** What had the focus may be locked with the other fields, which is known only later: then it goes to what can be used. */
  locked?: boolean
  /** Replaces title and hint. The id goes on the caller's own title; there is no close button when not dismissible. */
  renderHeader?: (titleId: string, closeButton: ReactNode) => ReactNode
  children?: ReactNode
}

/**
 * The element marked with `data-autofocus` has the focus when the dialog opens.
 * It is no native modal dialog, which would put the stop button above it out of reach.
 */
export function Modal({
  title,
  hint,
  onClose,
  footer,
  size = 'medium',
  dismissible = true,
  closeOnBackdrop = false,
  className,
  unasked,
  locked,
  renderHeader,
  children,
}: ModalProps) {
  const t = useT()
  const titleId = useId()
  const hintId = useId()
  const container = useRef<HTMLDivElement>(null)
  useDialogFocus(container, `${dismissible} ${locked}`)

  const closeOnEscape = useEffectEvent((event: KeyboardEvent) => {
    // An editor inside that took the key for itself has prevented its default.
    if (event.key !== 'Escape' || event.defaultPrevented || isComposingKeyboardEvent(event)) return
    if (!dismissible || !isTopDialog(container.current)) return
    event.preventDefault()
    // Held down, it has closed what lay above, and no more than that was meant.
    if (event.repeat) return
    onClose()
  })
  useEffect(() => {
    const listener = (event: KeyboardEvent) => closeOnEscape(event)
    window.addEventListener('keydown', listener)
    return () => window.removeEventListener('keydown', listener)
  }, [])

  const closeButton = dismissible && (
    <IconButton
      className="dialog__close"
      icon={<X aria-hidden />}
      label={t('common.close')}
      onClick={() => onClose()}
    />
  )
  const hasHint = Boolean(hint) && !renderHeader

  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard closes with Escape.
    // biome-ignore lint/a11y/useKeyWithClickEvents: the keyboard closes with Escape.
    <div
      className="dialog-backdrop"
      onClick={(event) => {
        if (closeOnBackdrop && dismissible && event.target === event.currentTarget) onClose()
      }}
    >
      <div
        ref={container}
        className={classNames('dialog', className)}
        data-size={size}
        data-unasked={unasked || undefined}
        role="dialog"
        aria-modal
        aria-labelledby={titleId}
        aria-describedby={hasHint ? hintId : undefined}
        tabIndex={-1}
      >
        {renderHeader ? (
          renderHeader(titleId, closeButton)
        ) : (
          <div className="dialog__header">
            {closeButton}
            <h2 id={titleId}>{title}</h2>
            {hasHint && <p id={hintId}>{hint}</p>}
          </div>
        )}
        {children && <div className="dialog__body">{children}</div>}
        {footer && <div className="dialog__footer">{footer}</div>}
      </div>
    </div>,
    document.body,
  )
}
