import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { api, describeApiError, type JsonObject } from '../../shared/api'
import { writeOrFind } from '../../shared/api/writeOrFind'
import { DatasetDetailRequestFence } from '../../shared/datasetDetailRequestFence'
import { t } from '../../shared/i18n'
import { asRecord } from '../../shared/records/record'
import { showActionFailure, showActionSuccess } from './dataActionFeedback'
import { type Episode, episodesOf } from './dataViewModel'

/** The open dataset, its preview and its diagnosis. None waits for another: each of them can take its time. */
export function useDatasetDetail(datasetId: string, onChanged: () => unknown) {
  const record = useDatasetRead(datasetId, api.getDataset)
  const preview = useDatasetRead(datasetId, api.getDatasetPreview)
  const diagnosis = useDatasetRead(datasetId, api.getDatasetRepairDiagnosis)
  const [reviewingIndex, setReviewingIndex] = useState<number | null>(null)
  /** By episode, whether it shall be marked, as long as the backend has not written that. */
  const [marksWaiting, setMarksWaiting] = useState<ReadonlyMap<number, boolean>>(new Map())
  const latestMarks = useRef(marksWaiting)
  const lastReview = useRef<Promise<unknown>>(Promise.resolve())

  const detail = useMemo(
    () =>
      record.data && diagnosis.data
        ? { ...record.data, summary: { ...asRecord(record.data.summary), repair_diagnosis: diagnosis.data } }
        : record.data,
    [record.data, diagnosis.data],
  )

  /** Sets an episode aside for review, or takes the mark back. Whoever is faster than the backend loses no mark. */
  function toggleEpisodeReview({ episode_index, has_backend_index, flags }: Episode) {
    if (!has_backend_index || record.loading) return
    // Pressed again before its turn, it stays as it is.
    const isWaiting = latestMarks.current.has(episode_index)
    keepMark(episode_index, isWaiting ? null : !flags.includes('review'))
    if (!isWaiting) lastReview.current = lastReview.current.then(() => writeReview(episode_index))
  }

  function keepMark(index: number, review: boolean | null) {
    const marks = new Map(latestMarks.current)
    if (review === null) marks.delete(index)
    else marks.set(index, review)
    latestMarks.current = marks
    setMarksWaiting(marks)
  }

  async function writeReview(episode_index: number) {
    const review = latestMarks.current.get(episode_index)
    if (review === undefined) return
    setReviewingIndex(episode_index)
    try {
      const answer = writeOrFind(
        () => api.setDatasetEpisodeReview(datasetId, episode_index, { review }),
        async () => {
          const seen = asRecord(await api.getDataset(datasetId))
          const episode = episodesOf(seen).find((candidate) => candidate.episode_index === episode_index)
          return episode?.flags.includes('review') === review ? seen : undefined
        },
      )
      if (!(await record.replace(answer))) return
      showActionSuccess(t(review ? 'data.alert.reviewMarked' : 'data.alert.reviewCleared'))
      onChanged()
    } catch (error) {
      showActionFailure(error)
      // The backend may have done it all the same.
      void record.load()
    } finally {
      keepMark(episode_index, null)
      setReviewingIndex(null)
    }
  }

  return {
    detail,
    record,
    preview,
    diagnosis,
    reviewingIndex,
    marksWaiting,
    /** Reads everything again, as after a change. */
    load: () => Promise.all([record.load(), preview.load(), diagnosis.load()]),
    toggleEpisodeReview,
  }
}

interface ReadState {
  /** Null while it is not known. After a failure, how it was before. */
  data: JsonObject | null
  loading: boolean
  /** Why it could not be read. */
  error: string
}

/** One reading of a dataset. An answer that something newer has overtaken is dropped. */
function useDatasetRead(datasetId: string, read: (datasetId: string) => Promise<unknown>) {
  const [state, setState] = useState<ReadState>({ data: null, loading: true, error: '' })
  const [fence] = useState(() => new DatasetDetailRequestFence())

  const load = useCallback(async () => {
    const request = fence.begin(datasetId)
    setState(({ data }) => ({ data, loading: true, error: '' }))
    const next = await read(datasetId).then(
      (data) => ({ data: asRecord(data), loading: false, error: '' }),
      (error) => ({ loading: false, error: describeApiError(error) }),
    )
    // What an open dialog is about stays known.
    if (fence.isCurrent(request)) setState((known) => ({ ...known, ...next }))
  }, [datasetId, read, fence])

  /** Takes the answer to a change in its place; false when that came too late. */
  async function replace(answer: Promise<unknown>): Promise<boolean> {
    const request = fence.begin(datasetId)
    const data = asRecord(await answer)
    if (!fence.isCurrent(request)) return false
    // Its summary may leave out what did not change.
    setState((known) => ({
      data: { ...data, summary: { ...asRecord(known.data?.summary), ...asRecord(data.summary) } },
      loading: false,
      error: '',
    }))
    return true
  }

  useEffect(() => {
    fence.select(datasetId)
    void load()
    return () => fence.select('')
  }, [datasetId, fence, load])

  return { ...state, load, replace }
}
