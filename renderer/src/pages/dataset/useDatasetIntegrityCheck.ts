import { useCallback, useEffect, useRef, useState } from 'react'
import { api, describeApiErrorNotice, type JsonObject } from '../../shared/api'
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
    const next = await api.getDatasetIntegrityCheckJob(jobId).then(asRecord, () => null)
    if (own === chain.current) setJob(next)
  }, [jobId])
  useSilentObservation(job !== null && !isTerminalIntegrityStatus(job.status), POLL_MS, observe)

  async function start() {
    const own = ++chain.current
    try {
      const started = asRecord(await api.startDatasetIntegrityCheck(datasetId))
      if (own === chain.current) setJob(started)
    } catch (error) {
      if (own === chain.current) pushErrorToast(describeApiErrorNotice(error), { key: 'data:integrity-check-error' })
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
