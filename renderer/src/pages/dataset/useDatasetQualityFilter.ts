/*
 * Runs the quality filter of one dataset: it loads an analysis, groups the candidates within a
 * duration range and keeps the set of episodes to leave out. Groups, counts and the selection
 * error are derived anew on each render from the analysis, the typed range and that set. The copy
 * is created from the excluded indices, and its name is asked for only once the selection has no
 * error.
 */
import { useState } from 'react'
import { api, describeApiError, type JsonObject } from '../../shared/api'
import { num } from '../../shared/records/record'
import {
  type DatasetQualityAnalysis,
  normalizeDatasetQualityAnalysis,
  qualityCandidateGroups,
  qualityDurationBounds,
  qualitySelectionCounts,
  qualitySelectionError,
} from './datasetQualityAnalysis'
import type { Episode } from './dataViewModel'
import { useDatasetCopy } from './useDatasetCopy'
import { useNameConflict } from './useNameConflict'

interface DatasetQualityFilterOptions {
  datasetId: string
  datasetName: string
  episodes: readonly Episode[]
  /** Those whose names are taken. */
  datasets: readonly JsonObject[]
  onCreatedCopy: (dataset: JsonObject, isAwaited: boolean) => unknown
}

export type DatasetQualityFilterViewModel = ReturnType<typeof useDatasetQualityFilter>

/** Finds episodes worth a look by their trajectories, and leaves those out of a copy that the operator chooses. */
export function useDatasetQualityFilter(options: DatasetQualityFilterOptions) {
  const { datasetId, datasetName, episodes, datasets, onCreatedCopy } = options
  const [open, setOpen] = useState(false)
  const [analysis, setAnalysis] = useState<DatasetQualityAnalysis | null>(null)
  const [loading, setLoading] = useState(false)
  const [error, setError] = useState('')
  const [excluded, setExcluded] = useState<ReadonlySet<number>>(new Set())
  /** In place of the bounds that the analysis gives. */
  const [typedRange, setTypedRange] = useState<{ min?: string; max?: string }>({})

  const bounds = analysis ? qualityDurationBounds(analysis) : { min: 0, max: 0 }
  // An emptied field is an empty string, not undefined, so it is parsed rather than replaced by
  // the bound. Untouched bounds apply unrounded: 12.344 is shown as 12.34, but the range still
  // reaches 12.344.
  const range = {
    min: typedRange.min === undefined ? bounds.min : num(typedRange.min),
    max: typedRange.max === undefined ? bounds.max : num(typedRange.max),
  }
  // An episode count of zero also falls back to the episodes that the backend can address by
  // index.
  const total = analysis?.episodeCount || episodes.filter((episode) => episode.has_backend_index).length
  const selectionError = qualitySelectionError(total, excluded)

  const copy = useDatasetCopy({
    // The indices are compared as numbers, because a plain sort compares text and would put 10
    // before 2.
    create: (dataset_name) =>
      api.createFilteredDatasetCopy(datasetId, {
        dataset_name,
        exclude_episode_indices: [...excluded].sort((one, other) => one - other),
      }),
    onCreated(dataset, isAwaited) {
      if (isAwaited) setOpen(false)
      onCreatedCopy(dataset, isAwaited)
    },
    conflict: useNameConflict(datasets),
  })

  async function loadQualityAnalysis() {
    setLoading(true)
    setError('')
    try {
      // Only a successful read replaces the analysis and drops the typed range; after a failure
      // both stay, next to the error.
      setAnalysis(normalizeDatasetQualityAnalysis(await api.getDatasetQualityAnalysis(datasetId)))
      setTypedRange({})
    } catch (failure) {
      setError(describeApiError(failure))
    } finally {
      setLoading(false)
    }
  }

  return {
    open,
    loading,
    error,
    warnings: analysis?.warnings ?? [],
    /** Null as long as nothing is analysed. */
    groups: analysis && qualityCandidateGroups(analysis, range),
    /** As the fields show them. */
    durationMin: typedRange.min ?? shownSeconds(bounds.min),
    durationMax: typedRange.max ?? shownSeconds(bounds.max),
    excluded,
    counts: qualitySelectionCounts(total, excluded),
    selectionError,
    copy,
    openQualityFilter() {
      setOpen(true)
      // The analysis outlives closing, so opening again reads only if none has arrived and none is
      // under way. After a failed first read, opening tries again.
      if (!analysis && !loading) void loadQualityAnalysis()
    },
    close: () => setOpen(false),
    loadQualityAnalysis,
    changeDuration: (bound: 'min' | 'max', seconds: string) =>
      setTypedRange((typed) => ({ ...typed, [bound]: seconds })),
    toggleQualityExcluded: (index: number) =>
      setExcluded((current) => {
        const next = new Set(current)
        // Deleting answers false when the index was not in the set, and only then is it added.
        if (!next.delete(index)) next.add(index)
        return next
      }),
    beginCreateFilteredCopy: () => !selectionError && copy.open(`${datasetName}_filtered`),
  }
}

const shownSeconds = (seconds: number) => String(Math.round(seconds * 100) / 100)
