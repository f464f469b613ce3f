/*
 * Keeps the state of the merge dialog: the chosen datasets, the name of the new one and the task
 * breakdowns behind the totals. Toggling a dataset changes the choice at once and reads its
 * breakdown in the background. Submitting sends the chosen ids through the shared action, and a
 * merged dataset goes to onCreated even if the dialog was closed meanwhile.
 */
import { useRef, useState } from 'react'
import { api, type JsonObject } from '../../shared/api'
import { datasetRecordId } from '../../shared/dataset'
import type { AsyncAction } from '../../shared/hooks/useAsyncAction'
import { useT } from '../../shared/i18n'
import { asRecord } from '../../shared/records/record'
import {
  type DatasetTaskBreakdown,
  datasetMergeModalItems,
  datasetMergePreviewTotals,
  datasetTaskBreakdownOf,
  uniqueDatasetName,
} from './dataViewModel'
import { makeDataset } from './makeDataset'
import { useIsAwaited } from './useIsAwaited'
import { useNameConflict } from './useNameConflict'

interface DatasetMergeOptions {
  action: AsyncAction
  datasets: readonly JsonObject[]
  onCreated: (dataset: JsonObject, isAwaited: boolean) => unknown
}

/** Joins datasets into a new one, in the order in which they were chosen. */
export function useDatasetMergeWorkspace({ action, datasets, onCreated }: DatasetMergeOptions) {
  const t = useT()
  const [open, setOpen] = useState(false)
  const [selectedIds, setSelectedIds] = useState<readonly string[]>([])
  const [name, setName] = useState('')
  const conflict = useNameConflict(datasets)
  const [breakdowns, setBreakdowns] = useState<Readonly<Record<string, DatasetTaskBreakdown[] | null>>>({})
  // A ref, so that a second toggle finds the id before anything is drawn. Opening the dialog again
  // empties neither this nor the breakdowns, so what was read stays in use.
  const asked = useRef(new Set<string>())
  const isAwaited = useIsAwaited()

  const items = datasetMergeModalItems(datasets, t)
  const selectable = items.filter(({ disabledReason }) => !disabledReason)
  const selected = selectable.filter(({ id }) => selectedIds.includes(id))
  const nameError = name.trim() ? conflict.messageFor(name) : t('data.merge.nameRequired')
  const canSubmit = !action.busy && selected.length >= 2 && !nameError

  /** Each dataset is read once; of one that can't be read, the list knows the tasks. */
  async function readBreakdown(id: string) {
    if (asked.current.has(id)) return
    asked.current.add(id)
    const breakdown = datasetTaskBreakdownOf(
      await api.getDataset(id).then(asRecord, () => datasets.find((dataset) => datasetRecordId(dataset) === id) ?? {}),
    )
    setBreakdowns((known) => ({ ...known, [id]: breakdown }))
  }

  async function submit() {
    if (!canSubmit) return
    const dataset_name = name.trim()
    // Filters the chosen ids, since selected follows the list: with A, B and C listed and C chosen
    // before A, selected holds A, C but C, A is sent. A dataset that has become disabled since
    // drops out.
    const source_dataset_ids = selectedIds.filter((id) => selected.some((item) => item.id === id))
    let merged: JsonObject | null = null
    isAwaited.current = true
    await action.run(async () => {
      try {
        merged = await makeDataset(dataset_name, () => api.mergeDatasets({ source_dataset_ids, dataset_name }))
      } catch (error) {
        // A conflict taken here leaves merged null, so the dialog stays open for another name.
        // After closing, the error goes on to the action instead.
        if (!isAwaited.current || !conflict.takes(error, dataset_name)) throw error
      }
    })
    if (!merged) return
    if (isAwaited.current) setOpen(false)
    onCreated(merged, isAwaited.current)
  }

  return {
    canOpen: datasets.filter((dataset) => datasetRecordId(dataset)).length >= 2,
    isOpen: open,
    open() {
      setSelectedIds([])
      conflict.forget()
      setName(uniqueDatasetName(t('collection.form.datasetNameDefault'), datasets))
      setOpen(true)
    },
    /** A merge under way goes on. */
    close() {
      // Opening does not set this back, so a merge that ends after the dialog was closed and
      // opened again leaves the new dialog open.
      isAwaited.current = false
      setOpen(false)
    },
    items,
    selectable: selectable.length,
    selected,
    totals: datasetMergePreviewTotals(selected, breakdowns),
    toggle(id: string) {
      setSelectedIds((ids) => (ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id]))
      void readBreakdown(id)
    },
    name,
    rename: setName,
    nameError,
    busy: action.busy,
    canSubmit,
    submit,
  }
}
