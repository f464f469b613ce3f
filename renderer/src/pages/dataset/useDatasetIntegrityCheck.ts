import { useEffect, useRef, useState } from 'react'
import { ApiError, api, describeApiErrorNotice, type JsonObject } from '../../shared/api'
import { writeOrFind } from '../../shared/api/writeOrFind'
import { useFollowed } from '../../shared/hooks/useFollowed'
import { pushErrorToast } from '../../shared/kit/toast'
import { asRecord, str } from '../../shared/records/record'
import { datasetIntegrityButtonState, isTerminalIntegrityStatus } from './datasetIntegrityViewModel'

const POLL_MS = 1500

/** Follows the latest check of the open dataset, which the backend runs on its own. */
export function useDatasetIntegrityCheck(datasetId: string) {
  const [job, setJob] = useState<JsonObject | null>(null)
  const [reportOpen, setReportOpen] = useState(false)
  // Changed by every new job and by the end of the screen, so that no late answer replaces what came after it.
  const generation = useRef(0)
  const starting = useRef(false)

  useEffect(() => {
    const own = ++generation.current
    api.getLatestDatasetIntegrityCheck(datasetId).then(
      (latest) => own === generation.current && setJob(latest ? asRecord(latest) : null),
      () => {}, // The button then offers a new check.
    )
    return () => {
      generation.current++
    }
  }, [datasetId])

  useFollowed({
    id: job && !isTerminalIntegrityStatus(job.status) ? str(job.job_id, '') : '',
    intervalMs: POLL_MS,
    read: async (id) => asRecord(await api.getDatasetIntegrityCheckJob(id)),
    onSeen: setJob,
    onFailure(error) {
      // The check goes on, unless the backend knows nothing of it any more.
      if (error instanceof ApiError && error.status === 404) setJob(null)
    },
    generation,
  })

  async function start() {
    // Read by a second press before anything is drawn.
    if (starting.current) return
    starting.current = true
    const own = ++generation.current
    try {
      const started = await writeOrFind(
        async () => asRecord(await api.startDatasetIntegrityCheck(datasetId)),
        async () => {
          const latest = asRecord(await api.getLatestDatasetIntegrityCheck(datasetId))
          return latest.job_id && !isTerminalIntegrityStatus(latest.status) ? latest : undefined
        },
      )
      if (own === generation.current) setJob(started)
    } catch (error) {
      if (own === generation.current)
        pushErrorToast(describeApiErrorNotice(error), { key: 'data:integrity-check-error' })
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
