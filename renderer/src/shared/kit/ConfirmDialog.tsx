import type { ReactNode } from 'react'
import { useT } from '../i18n'
import { Button } from './Button'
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
  cancelDisabled?: boolean
  busy?: boolean
  disabled?: boolean
}

export function ConfirmDialog({
  onConfirm,
  confirmLabel,
  confirmIcon,
  confirmTone = 'primary',
  cancelLabel,
  cancelDisabled,
  busy,
  disabled,
  className,
  ...modal
}: ConfirmDialogProps) {
  const t = useT()
  return (
    <Modal
      {...modal}
      className={classNames('confirm-dialog', className)}
      footer={
        <>
          <Button variant="secondary" disabled={cancelDisabled} onClick={() => modal.onClose()}>
            {cancelLabel ?? t('common.cancel')}
          </Button>
          <Button variant={confirmTone} icon={confirmIcon} busy={busy} disabled={disabled} onClick={() => onConfirm()}>
            {confirmLabel}
          </Button>
        </>
      }
    />
  )
}
