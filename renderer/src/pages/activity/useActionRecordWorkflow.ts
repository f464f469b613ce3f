/*
 * Keeps the name and the errors of a recording dialog and starts the recording through the arm's
 * shared start. Success closes the dialog and reloads the list; a failure leaves it open with the
 * name intact. A stored error goes before the duplicate hint, which is worked out anew on each
 * render.
 */
import { useState } from 'react'
import { api } from '../../shared/api'
import type { AsyncAction } from '../../shared/hooks/useAsyncAction'
import { useT } from '../../shared/i18n'
import { inlineNameConflictMessage } from '../../shared/nameEdit'
import { isActionNameTaken, type RecordedAction } from './actionRecord'
import type { useActionWork } from './useActionWork'

export type ActionRecordWorkflow = ReturnType<typeof useActionRecordWorkflow>

interface Dependencies {
  actions: readonly RecordedAction[]
  action: AsyncAction
  arm: ReturnType<typeof useActionWork>
  reload: () => unknown
}

/** Names a new action and starts to record it. */
export function useActionRecordWorkflow({ actions, action, arm, reload }: Dependencies) {
  const t = useT()
  const [open, setOpen] = useState(false)
  /** Null until the operator types: the proposal then follows the language. */
  const [typedName, setTypedName] = useState<string | null>(null)
  const [error, setError] = useState('')
  const name = typedName ?? t('activity.actions.recordNameDefault')
  const taken = isActionNameTaken(actions, name)

  async function start() {
    setError('')
    // The same trimmed name goes to both, because the arm recognises its own job by comparing the
    // job's name with it.
    const result = await arm.start('recording', { name: name.trim() }, () => api.startActionRecording(name.trim()))
    if (result.ok) {
      setTypedName(null)
      setOpen(false)
      reload()
      return
    }
    const conflict = inlineNameConflictMessage(result.error, t('common.nameDuplicate'))
    // Other failures stay with the shared action; a name conflict moves to the field and is
    // cleared there.
    if (!conflict) return
    setError(conflict)
    action.setError('')
  }

  return {
    open,
    name,
    error: error || (taken ? t('common.nameDuplicate') : ''),
    valid: name.trim() !== '' && !taken,
    show() {
      setError('')
      setOpen(true)
    },
    // The typed name survives a cancel and is there again at the next opening.
    cancel() {
      setError('')
      setOpen(false)
    },
    change(text: string) {
      setError('')
      setTypedName(text)
    },
    leaveField() {
      if (!name.trim()) setError(t('activity.actions.nameRequired'))
    },
    start,
  }
}
