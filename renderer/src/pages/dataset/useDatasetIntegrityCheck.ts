import { useCallback, useEffect, useRef, useState } from 'react'
import { ApiError, api, describeApiErrorNotice, type JsonObject } from '../../shared/api'
import { writeOrFind } from '../../shared/api/writeOrFind'
import { useSilentObservation } from '../../shared/hooks/useSilentObservation'
import { pushErrorToast } from '../../shared/kit/toast'
import { asRecord, str } from '../../shared/records/record'
import { datasetIntegrityButtonState, isTerminalIntegrityStatus } from './datasetIntegrityViewModel'

const POLL_MS = 1500

/** Follows the latest check of the open dataset, which the backend runs on its own. */
export function useDatasetIntegrityCheck(datasetId: string) {
  const [job, setJob] = useState<JsonObject | null>(null)
  const [reportOpen, setReportOpen] = useState(false)
  // Changed by every new job and by the end of the screen, so that no late answer replaces what came after it.
  const chain = useRef(0)
  const starting = useRef(false)

  useEffect(() => {
    const own = ++chain.current
    api.getLatestDatasetIntegrityCheck(datasetId).then(
      (latest) => own === chain.current && setJob(latest ? asRecord(latest) : null),
      () => {}, // The button then offers a new check.
    )
    return () => {
      chain.current++
    }
  }, [datasetId])

  const jobId = job ? str(job.job_id) : ''
  const observe = useCallback(async () => {
    const own = chain.current
    try {
      const next = asRecord(await api.getDatasetIntegrityCheckJob(jobId))
      if (own === chain.current) setJob(next)
    } catch (error) {
      // The check goes on, unless the backend knows nothing of it any more.
      if (own === chain.current && error instanceof ApiError && error.status === 404) setJob(null)
    }
  }, [jobId])
  useSilentObservation(job !== null && !isTerminalIntegrityStatus(job.status), POLL_MS, observe)

  async function start() {
    // Read by a second press before anything is drawn.
    if (starting.current) return
    starting.current = true
    const own = ++chain.current
    try {
      const started = await writeOrFind(
        async () => asRecord(await api.startDatasetIntegrityCheck(datasetId)),
        async () => {
          const latest = asRecord(await api.getLatestDatasetIntegrityCheck(datasetId))
          return latest.job_id && !isTerminalIntegrityStatus(latest.status) ? latest : undefined
        },
      )
      if (own === chain.current) setJob(started)
    } catch (error) {
      if (own === chain.current) pushErrorToast(describeApiErrorNotice(error), { key: 'data:integrity-check-error' })
    } finally {
      starting.current = false
    }
  }

  const button = datasetIntegrityButtonState(job)
  return {
    job,
    button,
    press() {
      if (button.state === 'report') setReportOpen(true)
      if (button.state === 'idle') void start()
    },
    reportOpen,
    closeReport: () => setReportOpen(false),
    start,
  }
}
