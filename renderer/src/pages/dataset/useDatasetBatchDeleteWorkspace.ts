import { useState } from 'react'
import { api, type JsonObject } from '../../shared/api'
import { type Episode, uniqueDatasetName } from './dataViewModel'
import { useDatasetCopy } from './useDatasetCopy'

interface BatchDeleteOptions {
  datasetId: string
  datasetName: string
  episodes: readonly Episode[]
  /** Those whose names are taken. */
  datasets: readonly JsonObject[]
  onCreatedCopy: (dataset: JsonObject, name: string) => unknown
}

/** Leaves episodes out of a copy: they are marked one by one, and the dataset itself keeps them. */
export function useDatasetBatchDeleteWorkspace(options: BatchDeleteOptions) {
  const { datasetId, datasetName, episodes, datasets, onCreatedCopy } = options
  /** Null while no episodes are being marked. */
  const [marked, setMarked] = useState<ReadonlySet<number> | null>(null)
  const availableIndices = episodes
    .filter((episode) => episode.has_backend_index)
    .map((episode) => episode.episode_index)
  const selectedIndices = marked ?? new Set<number>()
  // A copy keeps at least one episode.
  const canContinue = selectedIndices.size > 0 && selectedIndices.size < availableIndices.length

  const copy = useDatasetCopy({
    create: (dataset_name) =>
      api.deleteDatasetEpisodes(datasetId, {
        episode_indices: [...selectedIndices].sort((one, other) => one - other),
        dataset_name,
      }),
    onCreated(dataset, name) {
      setMarked(null)
      onCreatedCopy(dataset, name)
    },
  })

  return {
    mode: marked !== null,
    availableIndices,
    selectedIndices,
    canContinue,
    copy,
    open: () => setMarked(new Set()),
    close: () => setMarked(null),
    selectAll: () => setMarked(new Set(availableIndices)),
    clear: () => setMarked(new Set()),
    toggle(index: number) {
      const next = new Set(selectedIndices)
      if (!next.delete(index)) next.add(index)
      setMarked(next)
    },
    begin: () => canContinue && copy.open(uniqueDatasetName(`${datasetName || 'dataset'}-cleaned`, datasets)),
  }
}
