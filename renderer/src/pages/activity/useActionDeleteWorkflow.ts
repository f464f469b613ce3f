import { useState } from 'react'
import { api } from '../../shared/api'
import { writeOrSee } from '../../shared/api/writeOrFind'
import type { AsyncAction } from '../../shared/hooks/useAsyncAction'
import { useT } from '../../shared/i18n'
import { actionListItems } from './actionRecord'

interface DeleteActionTarget {
  id: string
  name: string
}

/** Deletes an action in two steps: choose it, then confirm. */
export function useActionDeleteWorkflow(action: AsyncAction, onDeleted: () => unknown) {
  const t = useT()
  const [target, setTarget] = useState<DeleteActionTarget | null>(null)

  async function confirm() {
    if (!target || action.busy) return
    const deletion = () =>
      writeOrSee(
        () => api.deleteAction(target.id),
        async () => !actionListItems(await api.getActions()).some(({ id }) => id === target.id),
      )
    const deleted = await action.run(deletion, t('activity.actions.alert.deleted'))
    if (!deleted) return // The dialog stays open, so the operator can try again.
    setTarget(null)
    onDeleted()
  }

  return { target, choose: setTarget, cancel: () => setTarget(null), confirm }
}
