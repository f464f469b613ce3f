import { useRef, useState } from 'react'
import { ApiError, api, describeApiErrorNotice, describeTaskErrorNotice } from '../../shared/api'
import { type ActionJob, type ActionJobKind, actionJobIsTerminal, readActionJob } from '../../shared/arms/actionJob'
import type { ActionRuntime } from '../../shared/arms/actionRuntime'
import { isFinishedTaskError } from '../../shared/arms/activeTaskNavigation'
import { useFollowed } from '../../shared/hooks/useFollowed'
import { t } from '../../shared/i18n'
import { dismissToast, pushErrorToast } from '../../shared/kit/toast'
import { asRecord, parseJson } from '../../shared/records/record'

interface ObservedActionJob {
  kind: ActionJobKind
  job: ActionJob
}

export const KIND_BY_STATE: Readonly<Record<string, ActionJobKind>> = {
  recording: 'recording',
  playing_back: 'playback',
}

/** A job may end while the backend or the page is away, and its failure is told all the same. */
const STARTED_KEY = 'vantorel.robotics.action.started'

const toastKey = (jobId: string) => `activity:job:${jobId}`

/** Follows the arm's job to its end, which the runtime no longer tells of. */
export function useObservedActionJob(runtime: ActionRuntime | null, onEnd: () => unknown) {
  const [observed, setObserved] = useState(startedJob)

  // After a reload of the page, or when something else has started it.
  const unknownKind = runtime?.job.id && runtime.job.id !== observed?.job.id && KIND_BY_STATE[runtime.machineState]
  if (runtime && unknownKind) setObserved({ kind: unknownKind, job: runtime.job })

  const generation = useRef(0)

  function keep({ kind, job }: ObservedActionJob) {
    generation.current++
    setObserved({ kind, job })
    if (!actionJobIsTerminal(job)) return
    if (forgetStarted(job.id) && ['failed', 'interrupted'].includes(job.outcome)) {
      const notice = describeTaskErrorNotice(job.record, t('status.error'))
      if (notice) pushErrorToast(notice, { key: toastKey(job.id) })
    }
    onEnd()
  }

  const { kind = 'recording', job } = observed ?? {}
  useFollowed({
    id: job && !actionJobIsTerminal(job) ? job.id : '',
    intervalMs: 1000,
    read: async (id) =>
      readActionJob(await (kind === 'recording' ? api.getActionRecording : api.getActionPlayback)(id)),
    onSeen(seen) {
      if (seen.id !== job?.id) return
      dismissToast(toastKey(seen.id))
      keep({ kind, job: seen })
    },
    onFailure(error) {
      const isGone = isFinishedTaskError(error) || (error instanceof ApiError && error.status === 404)
      // One from before this screen was opened has simply ended meanwhile.
      if (!isGone || job?.outcome) pushErrorToast(describeApiErrorNotice(error), { key: toastKey(job?.id ?? '') })
      if (!isGone) return
      // It will never be found again.
      forgetStarted(job?.id ?? '')
      setObserved(null)
      onEnd()
    },
    generation,
  })

  return {
    observed,
    /** Takes a job that was started from this screen, so that its failure is told here. */
    follow(kind: ActionJobKind, job: ActionJob) {
      if (!job.id) return
      // What ended the job before would be read as the trouble of this one.
      if (observed) dismissToast(toastKey(observed.job.id))
      localStorage.setItem(STARTED_KEY, JSON.stringify({ kind, id: job.id }))
      keep({ kind, job })
    },
  }
}

function startedJob(): ObservedActionJob | null {
  const { kind, id } = asRecord(parseJson(localStorage.getItem(STARTED_KEY) ?? ''))
  return kind === 'recording' || kind === 'playback' ? { kind, job: readActionJob({ id }) } : null
}

/** True when it was started from this screen, and is told of for the first time. */
function forgetStarted(id: string): boolean {
  if (startedJob()?.job.id !== id) return false
  localStorage.removeItem(STARTED_KEY)
  return true
}
