import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { ApiError, api } from '../../shared/api'
import { type ActionJobKind, actionJobIsTerminal, readActionJob } from '../../shared/arms/actionJob'
import {
  ACTIVE_TASK_RELEASE_REQUIRED,
  type ActiveTaskStopResult,
  completePendingActiveTaskNavigation,
} from '../../shared/arms/activeTaskNavigation'
import { insistOnStop, releaseArm, untilAtRest } from '../../shared/arms/armStop'
import { isDampedHoldRuntime } from '../../shared/arms/hardwareSafety'
import { type AsyncAction, type AsyncActionResult, useAsyncAction } from '../../shared/hooks/useAsyncAction'
import { useT } from '../../shared/i18n'
import { useActionToastFeedback } from '../../shared/kit/toast'
import type { ActionRuntimeObservation } from './useActionRuntime'
import type { useObservedActionJob } from './useObservedActionJob'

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

/** How long the runtime may stay idle after it has accepted a start. */
const START_LIMIT_MS = 10_000
const ENDING_STATES = ['stopping', 'homing', 'damped_hold']
/** The second click would already stop the way home. */
const DOUBLE_CLICK_MS = 600

interface Dependencies {
  /** The screen's one busy action. */
  action: AsyncAction
  runtime: ActionRuntimeObservation
  jobs: ReturnType<typeof useObservedActionJob>
}

/** Starts the arm, stops it and lets it go. A stop waits for nothing else that is under way. */
export function useArmWork({ action, runtime, jobs }: Dependencies) {
  const t = useT()
  const { snapshot, error: readError } = runtime.observation
  const [intent, setIntent] = useState<PendingActionIntent | null>(null)
  const stopWanted = useRef(false)
  const lastStop = useRef({ at: Number.NEGATIVE_INFINITY, underWay: false })
  /** The work that a stop was accepted for; it may take some seconds to end. */
  const [stoppedWork, setStoppedWork] = useState('')
  const stopping = useAsyncAction()
  const releasing = useAsyncAction()
  useActionToastFeedback(stopping.errorNotice, stopping.message, { key: 'activity-stop-feedback' })
  useActionToastFeedback(releasing.errorNotice, releasing.message, { key: 'activity-release-feedback' })

  const work = intent ? 'start' : `${snapshot?.machineState} ${snapshot?.job.id}`
  const latest = useRef({ intent })
  useEffect(() => {
    latest.current = { intent }
  })

  const settleStart = useEffectEvent(() => {
    // What is seen while a stop is under way may be from before it.
    if (!intent || !snapshot || readError || lastStop.current.underWay) return
    const { machineState } = snapshot
    if (machineState !== 'idle') {
      setIntent(null)
      // The stop came to the backend before the start did.
      const isStopped = ENDING_STATES.includes(machineState)
      if (stopWanted.current && !isStopped) void sendStop(api.stopActiveAction, t('activity.actions.alert.stopSent'))
    } else if (intent.settledAt !== null) {
      const { job } = jobs.observed ?? {}
      const isOver = job !== undefined && job.id === intent.jobId && actionJobIsTerminal(job)
      if (isOver || Date.now() - intent.settledAt > START_LIMIT_MS) setIntent(null)
    }
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: each look at the runtime is a reason to decide anew.
  useEffect(() => settleStart(), [runtime.observation])

  async function start(
    kind: ActionJobKind,
    actionId: string,
    send: () => Promise<unknown>,
    startedText: string,
  ): Promise<AsyncActionResult> {
    stopWanted.current = false
    setStoppedWork('')
    setIntent({ kind, actionId, settledAt: null, jobId: '' })
    let jobId = ''
    const result = await action.runResult(async () => {
      const job = readActionJob(await send())
      jobId = job.id
      jobs.follow(kind, job)
      if (!stopWanted.current) action.setMessage(startedText)
    })
    if (!result.ok && result.error instanceof ApiError && (result.error.status ?? 0) >= 400) {
      setIntent(null)
    } else {
      // Also without an answer: the start may have arrived.
      setIntent((current) => current && { ...current, settledAt: Date.now(), jobId })
      runtime.awaitTruth()
    }
    void runtime.refresh()
    return result
  }

  async function sendStop(send: () => Promise<unknown>, sentText: string) {
    let answer: unknown = null
    lastStop.current = { at: performance.now(), underWay: true }
    const result = await stopping.runResult(async () => {
      answer = await insistOnStop('action', send, isEnding)
    }, sentText)
    lastStop.current = { at: performance.now(), underWay: false }
    if (result.ok) runtime.awaitTruth()
    void runtime.refresh()
    return { ok: result.ok, answer }
  }

  async function isEnding(): Promise<boolean> {
    const now = await runtime.refresh()
    if (!now) return false
    // Before its start has arrived, an arm at rest says nothing about the stop.
    return ENDING_STATES.includes(now.machineState) || (now.machineState === 'idle' && !latest.current.intent)
  }

  function stopRequest() {
    const { machineState, job } = snapshot ?? { machineState: '', job: { id: '' } }
    // What was last seen may be over by now, and something else under way.
    const isCertain = !intent && !readError
    if (isCertain && machineState === 'recording') {
      return {
        send: () => (job.id ? api.stopActionRecording(job.id) : api.stopActiveActionRecording()),
        sentText: t('activity.actions.alert.recordStopSent'),
      }
    }
    if (isCertain && machineState === 'playing_back') {
      return {
        send: () => (job.id ? api.stopActionPlayback(job.id) : api.stopActiveActionPlayback()),
        sentText: t('activity.actions.alert.playbackStopSent'),
      }
    }
    return { send: api.stopActiveAction, sentText: t('activity.actions.alert.stopSent') }
  }

  async function stop() {
    const { at, underWay } = lastStop.current
    if (underWay || performance.now() - at < DOUBLE_CLICK_MS) return
    stopWanted.current = intent !== null
    setStoppedWork(work)
    const { send, sentText } = stopRequest()
    const { ok } = await sendStop(send, sentText)
    if (!ok) setStoppedWork('')
  }

  /** Stops the arm before the operator leaves, and waits until it rests, goes home or holds itself. */
  async function stopAndWait(): Promise<ActiveTaskStopResult> {
    stopWanted.current = intent !== null
    const { ok, answer } = await sendStop(api.stopActiveAction, '')
    if (!ok) return false
    if (isDampedHoldRuntime(answer)) {
      runtime.show({ machine_state: 'damped_hold', active_job: answer })
      return ACTIVE_TASK_RELEASE_REQUIRED
    }
    return untilAtRest(async () => {
      const now = await runtime.refresh()
      if (now?.dampedHold) return ACTIVE_TASK_RELEASE_REQUIRED
      return now !== null && !latest.current.intent && (!now.active || now.machineState === 'homing')
    })
  }

  async function confirmRelease() {
    if (releasing.busy) return
    await releasing.run(async () => {
      const { kind, job } = jobs.observed ?? {}
      const readJob = kind === 'playback' ? api.getActionPlayback : api.getActionRecording
      await releaseArm(api.confirmReleaseActionRuntime, async () => job && readJob(job.id))
      completePendingActiveTaskNavigation()
    }, t('activity.actions.dampedHold.releaseSent'))
    void runtime.refresh()
  }

  return {
    intent,
    start,
    stop,
    stopAndWait,
    /** A stop is on its way, or was accepted while the arm still works. It can be asked again. */
    stopPending: stopping.busy || stoppedWork === work,
    confirmRelease,
    releasing: releasing.busy,
  }
}
