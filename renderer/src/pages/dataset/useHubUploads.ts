import { useCallback, useEffect, useRef, useState } from 'react'
import { api, type JsonObject } from '../../shared/api'
import { readJob } from '../../shared/api/readJob'
import { datasetRecordId } from '../../shared/dataset'
import { useSilentObservation } from '../../shared/hooks/useSilentObservation'
import { showActionFailure } from './dataActionFeedback'
import { datasetUploadJob, hfJobDatasetId, hfJobId, uploadIsActive } from './dataViewModel'

const OBSERVE_MS = 1500

/** The uploads that the backend has under way, also those of an earlier visit, each followed to its own end. */
export function useHubUploads(datasets: readonly JsonObject[], onSeen: (job: JsonObject) => void) {
  const [jobs, setJobs] = useState<ReadonlyMap<string, JsonObject>>(new Map())
  // Also read outside the drawing cycle, so that an answer knows whether it comes too late.
  const known = useRef(jobs)
  const tell = useRef(onSeen)
  useEffect(() => {
    tell.current = onSeen
  })

  /** Takes what a command has answered, or what a list says. */
  const keep = useCallback((job: JsonObject) => {
    known.current = new Map(known.current).set(hfJobId(job), job)
    setJobs(known.current)
  }, [])

  useEffect(() => {
    // The list may have been read before an upload ended that is known to be over.
    for (const job of datasets.map(ownedUpload)) {
      if (uploadIsActive(job) && !known.current.has(hfJobId(job))) keep(job)
    }
  }, [datasets, keep])

  const observe = useCallback(async () => {
    const look = async (job: JsonObject) => {
      const id = hfJobId(job)
      const isOvertaken = () => known.current.get(id) !== job
      try {
        const seen = { ...job, ...(await readJob(api.getHuggingFaceUploadJob, id)) }
        if (isOvertaken()) return
        keep(seen)
        tell.current(seen)
      } catch (error) {
        if (!isOvertaken()) showActionFailure(error)
      }
    }
    await Promise.all([...known.current.values()].filter(uploadIsActive).map(look))
  }, [keep])
  useSilentObservation([...jobs.values()].some(uploadIsActive), OBSERVE_MS, observe)

  return {
    keep,
    /** The latest upload of a dataset, as far as this screen has followed any. */
    latestOf: (datasetId: string) => [...jobs.values()].findLast((job) => hfJobDatasetId(job) === datasetId) ?? null,
  }
}

/** The upload that a dataset's record remembers, and whose it is. */
function ownedUpload(dataset: JsonObject): JsonObject {
  return { ...datasetUploadJob(dataset), dataset_id: datasetRecordId(dataset) }
}
