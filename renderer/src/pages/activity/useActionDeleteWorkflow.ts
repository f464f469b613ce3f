import { useState } from 'react'
import { api } from '../../shared/api'
import { writeOrSee } from '../../shared/api/writeOrFind'
import { useT } from '../../shared/i18n'
import { useToldAction } from '../../shared/useToldAction'
import { actionListItems } from './actionRecord'

interface DeleteActionTarget {
  id: string
  name: string
}

/** Deletes an action in two steps: choose it, then confirm. */
export function useActionDeleteWorkflow(onDeleted: () => unknown) {
  const t = useT()
  const [target, setTarget] = useState<DeleteActionTarget | null>(null)
  const { busy, run } = useToldAction('activity-deletion-feedback')

  async function confirm() {
    if (!target || busy) return
    const deletion = () =>
      writeOrSee(
        () => api.deleteAction(target.id),
        async () => !actionListItems(await api.getActions()).some(({ id }) => id === target.id),
      )
    const deleted = await run(deletion, t('activity.actions.alert.deleted'))
    if (!deleted) return // The dialog stays open, so the operator can try again.
    // Another one may have been chosen meanwhile.
    setTarget((current) => (current === target ? null : current))
    onDeleted()
  }

  return { target, busy, choose: setTarget, cancel: () => setTarget(null), confirm }
}
