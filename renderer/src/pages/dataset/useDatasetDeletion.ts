import { useState } from 'react'
import { api, type JsonObject } from '../../shared/api'
import { writeOrSee } from '../../shared/api/writeOrFind'
import { datasetRecordId } from '../../shared/dataset'
import type { AsyncAction } from '../../shared/hooks/useAsyncAction'
import { t } from '../../shared/i18n'
import { readDatasets } from '../../shared/readDatasets'

const isListed = async (id: string) => (await readDatasets()).some((dataset) => datasetRecordId(dataset) === id)

/** Deletes a whole dataset in two steps: choose it, then confirm. */
export function useDatasetDeletion({ action, onDeleted }: { action: AsyncAction; onDeleted: (id: string) => unknown }) {
  const [target, setTarget] = useState<JsonObject | null>(null)
  /** Their deletion is under way, and may take long. */
  const [deletingIds, setDeletingIds] = useState<readonly string[]>([])
  const busy = deletingIds.includes(datasetRecordId(target))

  async function confirm() {
    if (!target || busy) return
    const id = datasetRecordId(target)
    const deletion = () =>
      writeOrSee(
        () => api.deleteDataset(id),
        async () => !(await isListed(id)),
      )
    setDeletingIds((ids) => [...ids, id])
    const deleted = await action.run(deletion, t('data.alert.deleted'))
    setDeletingIds((ids) => ids.filter((other) => other !== id))
    if (!deleted) return
    // By now, the dialog may ask about another dataset.
    setTarget((asked) => (asked === target ? null : asked))
    onDeleted(id)
  }

  return { target, busy, choose: setTarget, cancel: () => setTarget(null), confirm }
}
