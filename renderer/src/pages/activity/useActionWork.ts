import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { ApiError, api } from '../../shared/api'
import { type ActionJob, type ActionJobKind, actionJobIsTerminal, readActionJob } from '../../shared/arms/actionJob'
import {
  ACTIVE_TASK_RELEASE_REQUIRED,
  type ActiveTaskStopResult,
  completePendingActiveTaskNavigation,
} from '../../shared/arms/activeTaskNavigation'
import {
  confirmedInTime,
  insistOnStop,
  needsAnotherStop,
  releaseArm,
  START_LIMIT_MS,
  startArms,
  stopStart,
  untilAtRest,
} from '../../shared/arms/armStop'
import { ENDING_ACTION_STATES } from '../../shared/arms/armsWork'
import { isDampedHoldRuntime } from '../../shared/arms/hardwareSafety'
import { type AsyncAction, type AsyncActionResult, useAsyncAction } from '../../shared/hooks/useAsyncAction'
import { useActionToastFeedback } from '../../shared/kit/toast'
import type { ActionRuntimeObservation } from './useActionRuntime'
import { KIND_BY_STATE, type useObservedActionJob } from './useObservedActionJob'

/** A start that the runtime has not confirmed yet. The arm may move already. */
interface PendingActionIntent {
  kind: ActionJobKind
  /** Empty for a recording. */
  actionId: string
  /** When the request was over; null before. */
  settledAt: number | null
  /** Empty while the backend has not named the job. */
  jobId: string
}

/**
 * So long a further press sends nothing to work that is ending: it might be a harder stop, or break off the way home.
 * Whoever means it can, a moment later.
 */
const CALM_MS: Readonly<Record<string, number>> = { stopping: 10_000, homing: 2000 }

interface Dependencies {
  /** The screen's one busy action. */
  action: AsyncAction
  runtime: ActionRuntimeObservation
  jobs: ReturnType<typeof useObservedActionJob>
}

/** Starts the arm, stops it and lets it go. A stop waits for nothing else that is under way. */
export function useActionWork({ action, runtime, jobs }: Dependencies) {
  const { snapshot, error: readError } = runtime.observation
  const [intent, setIntent] = useState<PendingActionIntent | null>(null)
  /** The arm was seen at work, whether its start is answered or not. */
  const tellSeen = useRef((_job: ActionJob) => {})
  const lastStop = useRef({ at: Number.NEGATIVE_INFINITY, underWay: false })
  /** The work that a stop was accepted for; it may take some seconds to end. */
  const [stoppedWork, setStoppedWork] = useState('')
  const stopping = useAsyncAction()
  const releasing = useAsyncAction()
  useActionToastFeedback(stopping.errorNotice, '', { key: 'activity-stop-feedback' })
  useActionToastFeedback(releasing.errorNotice, '', { key: 'activity-release-feedback' })

  const work = intent ? 'start' : `${snapshot?.machineState} ${snapshot?.job.id}`
  const latest = useRef({ intent, work })
  useEffect(() => {
    latest.current = { intent, work }
  })

  const settleStart = useEffectEvent(() => {
    // What is seen while a stop is under way may be from before it.
    if (!intent || !snapshot || readError || lastStop.current.underWay) return
    const { machineState } = snapshot
    if (machineState !== 'idle') {
      setIntent(null)
      if (snapshot.job.id) tellSeen.current(snapshot.job)
    } else if (intent.settledAt !== null) {
      const { job } = jobs.observed ?? {}
      const isOver = job !== undefined && job.id === intent.jobId && actionJobIsTerminal(job)
      if (isOver || performance.now() - intent.settledAt > START_LIMIT_MS) setIntent(null)
    }
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: each look at the runtime is a reason to decide anew.
  useEffect(() => settleStart(), [runtime.observation])

  /** `name` is the one that a new recording gets. */
  async function start(
    kind: ActionJobKind,
    { actionId = '', name = '' },
    send: () => Promise<unknown>,
  ): Promise<AsyncActionResult> {
    const isOwn = (job: ActionJob) => (actionId ? job.actionId === actionId : ['', name].includes(job.name))
    setStoppedWork('')
    setIntent({ kind, actionId, settledAt: null, jobId: '' })
    let jobId = ''
    let isGivenUp = false
    const result = await action.runResult(async () => {
      const started = startArms({
        screen: 'activity',
        send: async () => readActionJob(await sendStart(send, isOwn)),
        stop: ({ id }) => sendStop(jobStop(kind, id)),
      })
      const seen = new Promise<ActionJob>((resolve) => {
        tellSeen.current = (job) => isOwn(job) && resolve(job)
      })
      const job = await Promise.race([started, seen])
      if (job === null) {
        isGivenUp = true
        return
      }
      jobId = job.id
      jobs.follow(kind, job)
    })
    const isRefused = !result.ok && result.error instanceof ApiError && (result.error.status ?? 0) >= 400
    if (isGivenUp || isRefused) {
      setIntent(null)
    } else {
      // Also without an answer: the start may have arrived.
      setIntent((current) => current && { ...current, settledAt: performance.now(), jobId })
      runtime.awaitTruth()
    }
    void runtime.refresh()
    return result
  }

  /** The browser repeats a request whose answer got lost, and the second one is told that the first is at work. */
  async function sendStart(send: () => Promise<unknown>, isOwn: (job: ActionJob) => boolean): Promise<unknown> {
    try {
      return await send()
    } catch (error) {
      const now = await runtime.refresh()
      if (now?.active && isOwn(now.job)) return now.job.record
      throw error
    }
  }

  async function sendStop({ jobId, send }: ReturnType<typeof jobStop>) {
    let answer: unknown = null
    lastStop.current = { at: performance.now(), underWay: true }
    await stopping.run(async () => {
      answer = await insistOnStop(jobId || 'action', send, () => isEnding(jobId))
    })
    lastStop.current = { at: performance.now(), underWay: false }
    runtime.awaitTruth()
    void runtime.refresh()
    return answer
  }

  async function isEnding(jobId: string): Promise<boolean> {
    const now = await runtime.refresh()
    if (!now) return false
    // What has come after it was not asked to stop.
    if (jobId && now.job.id !== jobId) return true
    // Before its start has arrived, an arm at rest says nothing about the stop.
    return ENDING_ACTION_STATES.includes(now.machineState) || (now.machineState === 'idle' && !latest.current.intent)
  }

  /** By its id, once the work has one: a stop that comes late must not meet what follows. */
  function stopRequest() {
    const { machineState = '', job } = snapshot ?? {}
    // What was last seen may be over by now, and something else under way.
    const jobId = intent || readError ? '' : (job?.id ?? '')
    const observedKind = jobs.observed?.job.id === jobId ? jobs.observed?.kind : undefined
    const kind = KIND_BY_STATE[machineState] ?? observedKind
    return jobStop(kind, jobId)
  }

  async function stop() {
    const calmMs = CALM_MS[snapshot?.machineState ?? ''] ?? 0
    if (isSeenEnding() && performance.now() - lastStop.current.at < calmMs) return
    if (intent) stopStart()
    setStoppedWork(work)
    await sendStop(stopRequest())
  }

  /** Stops the arm before the operator leaves, and waits until it rests or holds itself. */
  async function stopAndWait(): Promise<ActiveTaskStopResult> {
    const isStuck = snapshot?.machineState === 'stopping' && needsAnotherStop(work)
    if (!isSeenEnding() || isStuck) {
      if (intent) stopStart()
      const answer = await confirmedInTime(sendStop(stopRequest()))
      if (answer === false) return false
      if (isDampedHoldRuntime(answer)) {
        runtime.show({ machine_state: 'damped_hold', active_job: answer })
        return ACTIVE_TASK_RELEASE_REQUIRED
      }
    }
    for (;;) {
      let isHoming = false
      const result = await untilAtRest(
        async () => {
          const now = await runtime.refresh()
          isHoming = now?.machineState === 'homing'
          if (now?.dampedHold) return ACTIVE_TASK_RELEASE_REQUIRED
          return now !== null && !latest.current.intent && !now.hasArm
        },
        () => latest.current.work,
      )
      if (result !== false || !isHoming) return result
    }
  }

  /** Another stop might be a harder one, or end the way home. */
  const isSeenEnding = () => !intent && !readError && ENDING_ACTION_STATES.includes(snapshot?.machineState ?? '')

  async function confirmRelease() {
    await releasing.run(async () => {
      await releaseArm(api.confirmReleaseActionRuntime, async () => {
        // An arm that rests is held by nothing any more.
        const now = await runtime.refresh()
        return { released: now !== null && !now.active }
      })
      completePendingActiveTaskNavigation()
    })
    void runtime.refresh()
  }

  return {
    intent,
    start,
    stop,
    stopAndWait,
    /** A stop is on its way, or was accepted while the arm still works. It can be asked again. */
    stopPending: stopping.busy || stoppedWork === work || snapshot?.machineState === 'stopping',
    confirmRelease,
    releasing: releasing.busy,
  }
}

function jobStop(kind: ActionJobKind | undefined, jobId: string) {
  if (!jobId || !kind) return { jobId, send: api.stopActiveAction }
  const send = kind === 'recording' ? api.stopActionRecording : api.stopActionPlayback
  return { jobId, send: () => send(jobId) }
}
