import type { ReactNode } from 'react'
import { useT } from '../i18n'
import { Button, DeliberateButton } from './Button'
import { classNames } from './classNames'
import { Modal, type ModalProps } from './Modal'

interface ConfirmDialogProps
  extends Pick<ModalProps, 'title' | 'hint' | 'onClose' | 'size' | 'dismissible' | 'className' | 'children'> {
  /** The dialog stays open afterwards; its owner decides when it goes. */
  onConfirm: () => unknown
  confirmLabel: string
  confirmIcon?: ReactNode
  confirmTone?: 'primary' | 'danger'
  cancelLabel?: string
  /**
   * While it is busy there is nothing to cancel any more, unless the caller says that turning back still helps. Long work
   * goes on behind a dialog that is `dismissible` all the same.
   */
  cancelDisabled?: boolean
  busy?: boolean
  disabled?: boolean
  /** It stops something that moves, and so takes the first press. */
  stops?: boolean
}

export function ConfirmDialog({
  onConfirm,
  confirmLabel,
  confirmIcon,
  confirmTone = 'primary',
  cancelLabel,
  busy = false,
  cancelDisabled = busy,
  dismissible = !cancelDisabled,
  disabled,
  stops,
  className,
  ...modal
}: ConfirmDialogProps) {
  const t = useT()
  const ConfirmButton = stops ? Button : DeliberateButton
  return (
    <Modal
      {...modal}
      dismissible={dismissible}
      className={classNames('confirm-dialog', className)}
      footer={
        <>
          <Button variant="secondary" disabled={cancelDisabled} onClick={() => modal.onClose()}>
            {cancelLabel ?? t('common.cancel')}
          </Button>
          <ConfirmButton
            variant={confirmTone}
            icon={confirmIcon}
            busy={busy}
            disabled={disabled}
            onClick={() => onConfirm()}
          >
            {confirmLabel}
          </ConfirmButton>
        </>
      }
    />
  )
}
