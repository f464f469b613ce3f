/*
 * Fits the shared inline editor to model names, with translated labels and a limit of 60
 * characters. Checking and saving are left to onRename, whose result goes straight back to the
 * editor.
 */
import type { ReactNode } from 'react'
import { useT } from '../../shared/i18n'
import { InlineEditableValue, type InlineEditSaveResult } from '../../shared/kit/InlineEditableValue'

interface ModelNameEditorProps {
  name: string
  disabled: boolean
  display: (name: string) => ReactNode
  onRename: (name: string) => Promise<InlineEditSaveResult>
  className?: string
}

export function ModelNameEditor({ name, onRename, ...editor }: ModelNameEditorProps) {
  const t = useT()
  return (
    <InlineEditableValue
      {...editor}
      value={name}
      ariaLabel={t('model.manage.name')}
      editLabel={t('model.rename')}
      saveLabel={t('common.save')}
      cancelLabel={t('common.cancel')}
      maxLength={60}
      onSave={onRename}
    />
  )
}
