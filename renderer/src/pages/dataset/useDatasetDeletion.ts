import { useState } from 'react'
import { api, type JsonObject } from '../../shared/api'
import { datasetRecordId } from '../../shared/dataset'
import type { AsyncAction } from '../../shared/hooks/useAsyncAction'
import { t } from '../../shared/i18n'

/** Deletes a whole dataset in two steps: choose it, then confirm. */
export function useDatasetDeletion({ action, onDeleted }: { action: AsyncAction; onDeleted: (id: string) => unknown }) {
  const [target, setTarget] = useState<JsonObject | null>(null)

  async function confirm() {
    if (!target || action.busy) return
    const id = datasetRecordId(target)
    if (!(await action.run(() => api.deleteDataset(id), t('data.alert.deleted')))) return
    // By now, the dialog may ask about another dataset.
    setTarget((current) => (current === target ? null : current))
    onDeleted(id)
  }

  return { target, choose: setTarget, cancel: () => setTarget(null), confirm }
}
