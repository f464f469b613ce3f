import { useState } from 'react'
import { api, type JsonObject } from '../../shared/api'
import { type Episode, uniqueDatasetName } from './dataViewModel'
import { useDatasetCopy } from './useDatasetCopy'

interface BatchDeleteOptions {
  datasetId: string
  datasetName: string
  episodes: readonly Episode[]
  /** Those in sight. */
  listed: readonly Episode[]
  /** Those whose names are taken. */
  datasets: readonly JsonObject[]
  onCreatedCopy: (dataset: JsonObject, isAwaited: boolean) => unknown
}

/** Leaves episodes out of a copy: they are marked one by one, and the dataset itself keeps them. */
export function useDatasetBatchDeleteWorkspace(options: BatchDeleteOptions) {
  const { datasetId, datasetName, episodes, listed, datasets, onCreatedCopy } = options
  /** Null while no episodes are being marked. */
  const [marked, setMarked] = useState<ReadonlySet<number> | null>(null)
  const availableIndices = backendIndices(episodes)
  const selectedIndices = marked ?? new Set<number>()
  // A copy keeps at least one episode.
  const canContinue = selectedIndices.size > 0 && selectedIndices.size < availableIndices.length

  const copy = useDatasetCopy({
    create: (dataset_name) =>
      api.deleteDatasetEpisodes(datasetId, {
        episode_indices: [...selectedIndices].sort((one, other) => one - other),
        dataset_name,
      }),
    onCreated(dataset, isAwaited) {
      // Whoever has closed the dialog may be marking others by now.
      if (isAwaited) setMarked(null)
      onCreatedCopy(dataset, isAwaited)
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
    /** Nothing is marked that nobody sees. */
    selectAll: () => setMarked(new Set([...selectedIndices, ...backendIndices(listed)])),
    clear: () => setMarked(new Set()),
    toggle: (index: number) =>
      setMarked((current) => {
        const next = new Set(current)
        if (!next.delete(index)) next.add(index)
        return next
      }),
    begin: () => canContinue && copy.open(uniqueDatasetName(`${datasetName || 'dataset'}-cleaned`, datasets)),
  }
}

/** Of those that the backend can be asked about. */
const backendIndices = (episodes: readonly Episode[]) =>
  episodes.filter((episode) => episode.has_backend_index).map((episode) => episode.episode_index)
