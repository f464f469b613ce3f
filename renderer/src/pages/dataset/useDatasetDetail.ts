import { useCallback, useEffect, useRef, useState } from 'react'
import { api, describeApiError, type JsonObject } from '../../shared/api'
import { DatasetDetailRequestFence } from '../../shared/datasetDetailRequestFence'
import { t } from '../../shared/i18n'
import { asRecord } from '../../shared/records/record'
import { showActionFailure, showActionSuccess } from './dataActionFeedback'
import type { Episode } from './dataViewModel'

/** What was read of the open dataset. What could not be read is null. */
export function useDatasetDetail(datasetId: string, onChanged: () => unknown) {
  const [detail, setDetail] = useState<JsonObject | null>(null)
  const [preview, setPreview] = useState<JsonObject | null>(null)
  const [loading, setLoading] = useState(true)
  const [diagnosisLoading, setDiagnosisLoading] = useState(true)
  const [diagnosisError, setDiagnosisError] = useState('')
  const [reviewingIndex, setReviewingIndex] = useState<number | null>(null)
  // The diagnosis is also read on its own; a review mark set meanwhile must not retire its answer.
  const [fences] = useState(() => ({
    detail: new DatasetDetailRequestFence(),
    diagnosis: new DatasetDetailRequestFence(),
  }))
  const reviewUnderWay = useRef(false)

  const load = useCallback(async () => {
    const request = fences.detail.begin(datasetId)
    const diagnosisRequest = fences.diagnosis.begin(datasetId)
    setLoading(true)
    setDiagnosisLoading(true)
    setDiagnosisError('')
    const [detailResult, previewResult, diagnosisResult] = await Promise.allSettled([
      api.getDataset(datasetId),
      api.getDatasetPreview(datasetId),
      api.getDatasetRepairDiagnosis(datasetId),
    ])
    if (fences.detail.isCurrent(request)) {
      const read = detailResult.status === 'fulfilled' ? asRecord(detailResult.value) : null
      const diagnosis = diagnosisResult.status === 'fulfilled' ? diagnosisResult.value : undefined
      setDetail(read && diagnosis !== undefined ? withDiagnosis(read, diagnosis) : read)
      setPreview(previewResult.status === 'fulfilled' ? asRecord(previewResult.value) : null)
      setLoading(false)
      const failed = [detailResult, previewResult].find((result) => result.status === 'rejected')
      if (failed) showActionFailure(failed.reason)
    }
    if (fences.diagnosis.isCurrent(diagnosisRequest)) {
      setDiagnosisLoading(false)
      if (diagnosisResult.status === 'rejected') setDiagnosisError(describeApiError(diagnosisResult.reason))
    }
  }, [datasetId, fences])

  useEffect(() => {
    const select = (id: string) => {
      fences.detail.select(id)
      fences.diagnosis.select(id)
    }
    select(datasetId)
    void load()
    return () => select('')
  }, [datasetId, fences, load])

  async function retryDiagnosis() {
    if (diagnosisLoading) return
    const request = fences.diagnosis.begin(datasetId)
    setDiagnosisLoading(true)
    setDiagnosisError('')
    let failure = ''
    try {
      const diagnosis = await api.getDatasetRepairDiagnosis(datasetId)
      if (fences.diagnosis.isCurrent(request)) setDetail((known) => known && withDiagnosis(known, diagnosis))
    } catch (error) {
      failure = describeApiError(error)
    }
    if (!fences.diagnosis.isCurrent(request)) return
    setDiagnosisError(failure)
    setDiagnosisLoading(false)
  }

  /** Sets an episode aside for review, or takes the mark back. */
  async function toggleEpisodeReview({ has_backend_index, episode_index, flags }: Episode) {
    if (!has_backend_index || loading || reviewUnderWay.current) return
    const review = !flags.includes('review')
    const request = fences.detail.begin(datasetId)
    reviewUnderWay.current = true
    setReviewingIndex(episode_index)
    try {
      const answer = asRecord(await api.setDatasetEpisodeReview(datasetId, episode_index, { review }))
      if (!fences.detail.isCurrent(request)) return
      // The summary keeps what was added to it here.
      setDetail((known) => ({ ...answer, summary: { ...asRecord(known?.summary), ...asRecord(answer.summary) } }))
      showActionSuccess(t(review ? 'data.alert.reviewMarked' : 'data.alert.reviewCleared'))
      onChanged()
    } catch (error) {
      showActionFailure(error)
    } finally {
      reviewUnderWay.current = false
      setReviewingIndex(null)
    }
  }

  return {
    detail,
    preview,
    loading,
    diagnosisLoading,
    diagnosisError,
    reviewingIndex,
    load,
    retryDiagnosis,
    toggleEpisodeReview,
  }
}

function withDiagnosis(detail: JsonObject, diagnosis: unknown): JsonObject {
  return { ...detail, summary: { ...asRecord(detail.summary), repair_diagnosis: diagnosis } }
}
