import { useCallback, useEffect, useRef, useState } from 'react'
import { ApiError, api, describeApiErrorNotice, describeTaskErrorNotice } from '../../shared/api'
import { type ActionJob, type ActionJobKind, actionJobIsTerminal, readActionJob } from '../../shared/arms/actionJob'
import type { ActionRuntime } from '../../shared/arms/actionRuntime'
import { useSilentObservation } from '../../shared/hooks/useSilentObservation'
import { t } from '../../shared/i18n'
import { dismissToast, pushErrorToast } from '../../shared/kit/toast'

interface ObservedActionJob {
  kind: ActionJobKind
  job: ActionJob
}

export const KIND_BY_STATE: Readonly<Record<string, ActionJobKind>> = {
  recording: 'recording',
  playing_back: 'playback',
}

const toastKey = (jobId: string) => `activity:job:${jobId}`

/** Follows the arm's job to its end, which the runtime no longer tells of. */
export function useObservedActionJob(runtime: ActionRuntime | null, onEnd: () => unknown) {
  const [observed, setObserved] = useState<ObservedActionJob | null>(null)
  const startedHere = useRef(new Set<string>())

  // After a reload of the page, or when something else has started it.
  const unknownKind = runtime?.job.id && runtime.job.id !== observed?.job.id && KIND_BY_STATE[runtime.machineState]
  if (runtime && unknownKind) setObserved({ kind: unknownKind, job: runtime.job })

  const latest = useRef({ observed, onEnd })
  useEffect(() => {
    latest.current = { observed, onEnd }
  })

  const keep = useCallback(({ kind, job }: ObservedActionJob) => {
    setObserved({ kind, job })
    if (!actionJobIsTerminal(job)) return
    if (startedHere.current.delete(job.id) && job.outcome === 'failed') {
      const notice = describeTaskErrorNotice(job.record, t('status.error'))
      if (notice) pushErrorToast(notice, { key: toastKey(job.id) })
    }
    latest.current.onEnd()
  }, [])

  const observe = useCallback(async () => {
    const target = latest.current.observed
    if (!target) return
    const { kind, job } = target
    const isOvertaken = () => latest.current.observed?.job.id !== job.id
    try {
      const read = kind === 'recording' ? api.getActionRecording : api.getActionPlayback
      const answer = readActionJob(await read(job.id))
      if (isOvertaken() || answer.id !== job.id) return
      dismissToast(toastKey(job.id))
      keep({ kind, job: answer })
    } catch (error) {
      if (isOvertaken()) return
      pushErrorToast(describeApiErrorNotice(error), { key: toastKey(job.id) })
      if (!(error instanceof ApiError) || error.status !== 404) return
      // It will never be found again.
      setObserved(null)
      latest.current.onEnd()
    }
  }, [keep])
  useSilentObservation(observed !== null && observed.job.id !== '' && !actionJobIsTerminal(observed.job), 1000, observe)

  return {
    observed,
    /** Takes a job that was started from this screen, so that its failure is told here. */
    follow(kind: ActionJobKind, job: ActionJob) {
      if (!job.id) return
      startedHere.current.add(job.id)
      keep({ kind, job })
    },
  }
}
