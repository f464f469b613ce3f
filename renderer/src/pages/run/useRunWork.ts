import { useEffect, useRef, useState, useSyncExternalStore } from 'react'
import { flushSync } from 'react-dom'
import { ApiError, api, describeTaskError, type JsonObject } from '../../shared/api'
import { ACTIVE_TASK_RELEASE_REQUIRED, type ActiveTaskStopResult } from '../../shared/arms/activeTaskNavigation'
import { insistOnStop, releaseArm, untilAtRest } from '../../shared/arms/armStop'
import { isDampedHoldRuntime, isHardwareReleasedRuntime } from '../../shared/arms/hardwareSafety'
import { type AsyncAction, useAsyncAction } from '../../shared/hooks/useAsyncAction'
import { useSilentObservation } from '../../shared/hooks/useSilentObservation'
import { useT } from '../../shared/i18n'
import { pushToast } from '../../shared/kit/toast'
import { findRun, isActiveRun, runId, runStatus } from '../../shared/run'
import { followRun } from './runChannel'
import { createRunNews } from './runNews'
import type { StoppedRunMarks } from './useStoppedRuns'

const ACTIVE_RUN_KEY = 'vantorel.robotics.run.active'

const LOOK_MS = 2500
/** While it is open whether the arm moves at all. */
const URGENT_LOOK_MS = 500
/** How long a start without an answer may still take effect. */
const LOST_START_MS = 10_000

interface StopUnderWay {
  id: string
  answered: boolean
  result: Promise<ActiveTaskStopResult>
}

interface RunWorkOptions {
  /** The screen's one busy action. Stops and releases have their own: they wait for nothing. */
  action: AsyncAction
  marks: StoppedRunMarks
}

export type RunWork = ReturnType<typeof useRunWork>

/** Follows and commands a run. Only the backend says how it stands; until it has, the arm counts as moving. */
export function useRunWork({ action, marks }: RunWorkOptions) {
  const t = useT()
  const [news] = useState(createRunNews)
  const state = useSyncExternalStore(news.subscribe, news.state)
  const activeId = runId(state.active)
  const held = isDampedHoldRuntime(state.active)
  // After a reload the run can be stopped before the backend has told of it.
  const [unseenId] = useState(() => {
    const id = sessionStorage.getItem(ACTIVE_RUN_KEY) ?? ''
    return marks.isStopped({ run_id: id }) ? '' : id
  })
  useEffect(() => {
    if (state.runs !== null) sessionStorage.setItem(ACTIVE_RUN_KEY, activeId)
  }, [state.runs, activeId])

  const [start, setStart] = useState<{ settledAt: number } | null>(null)
  const stopWanted = useRef(false)
  const stopUnderWay = useRef<StopUnderWay | null>(null)
  const [stopsUnderWay, setStopsUnderWay] = useState(0)
  const stopAction = useAsyncAction()
  const releaseAction = useAsyncAction()

  // What became of a start is only known by a look that began after its answer, or after the loss of it.
  const starting = !activeId && start !== null && state.asOf < start.settledAt
  const { setError: setStopError } = stopAction
  const { setError: setReleaseError } = releaseAction
  // biome-ignore lint/correctness/useExhaustiveDependencies: what went wrong with one run is no news of the next.
  useEffect(() => {
    setStopError('')
    setReleaseError('')
  }, [activeId])

  const latest = useRef({ starting })
  useEffect(() => {
    latest.current = { starting }
    return () => {
      latest.current = { starting: false }
    }
  })

  useEffect(() => void news.look(), [news])
  const urgent = state.runs === null || starting
  useSilentObservation(
    urgent || (state.targetId !== '' && state.channel !== 'live'),
    urgent ? URGENT_LOOK_MS : LOOK_MS,
    news.look,
  )
  useEffect(() => (state.targetId ? followRun(state.targetId, news) : undefined), [news, state.targetId])

  async function startRun(request: JsonObject) {
    stopWanted.current = false
    // At once, so that the previews let go of the cameras before the run takes them.
    flushSync(() => setStart({ settledAt: Number.POSITIVE_INFINITY }))
    let startedId = ''
    const result = await action.runResult(async () => {
      // The run itself reports cameras that it cannot have.
      await api.releaseSetupCameraPreview().catch(() => {})
      if (stopWanted.current) return
      // The arm may move before the answer is here, or without one.
      const run = await Promise.race([api.startRun(request), news.untilActive()])
      startedId = runId(run)
      news.begin(run as JsonObject)
    })
    const isRefused = !result.ok && result.error instanceof ApiError && result.error.status !== null
    const isLost = !result.ok && !isRefused
    setStart({ settledAt: performance.now() + (isLost ? LOST_START_MS : 0) })
    void news.look()
    return { result, startedId, cancelled: result.ok && !startedId && stopWanted.current }
  }

  async function sendStop(id: string) {
    const answer = await insistOnStop(
      id,
      () => news.command(() => api.stopRun(id)),
      async () => {
        await news.look()
        return isEnding(id)
      },
    )
    if (answer === null) news.forget(id)
  }

  function isEnding(id: string) {
    const { runs, failure } = news.state()
    const run = findRun(runs ?? [], id)
    return !failure && (!isActiveRun(run) || isDampedHoldRuntime(run) || runStatus(run) === 'stopping')
  }

  /** Waits until the arm is at rest, or holds itself. */
  function untilStopped(id: string): Promise<ActiveTaskStopResult> {
    return untilAtRest(async () => {
      if (news.state().channel !== 'live') await news.look()
      const { runs, failure } = news.state()
      const run = findRun(runs ?? [], id)
      if (failure) return false
      if (isDampedHoldRuntime(run)) return ACTIVE_TASK_RELEASE_REQUIRED
      if (isActiveRun(run)) return false
      marks.remember(id)
      return true
    })
  }

  /**
   * Stops the run, whatever else is under way. The button and the way out of the screen share one stop, until the
   * backend has answered without ending the run.
   */
  function stop(): Promise<ActiveTaskStopResult> {
    const { runs, active } = news.state()
    const id = runs === null ? unseenId : runId(active)
    if (!id) return stopStart()
    const current = stopUnderWay.current
    if (current?.id === id && (!current.answered || isEnding(id))) return current.result

    const underWay: StopUnderWay = { id, answered: false, result: Promise.resolve(false) }
    stopUnderWay.current = underWay
    setStopsUnderWay((count) => count + 1)
    underWay.result = (async () => {
      const accepted = await stopAction.run(() => sendStop(id))
      underWay.answered = true
      setStopsUnderWay((count) => count - 1)
      if (!accepted) return false
      pushToast(t('run.alert.stop'))
      return untilStopped(id)
    })()
    return underWay.result.finally(() => {
      if (stopUnderWay.current === underWay) stopUnderWay.current = null
    })
  }

  /** A run that was stopped before it had a name is stopped as soon as it has one. */
  async function stopStart(): Promise<ActiveTaskStopResult> {
    stopWanted.current = true
    setStopsUnderWay((count) => count + 1)
    while (latest.current.starting && !news.state().active) await delay(50)
    setStopsUnderWay((count) => count - 1)
    return news.state().active ? stop() : true
  }

  /** Lets go of the arm, once the operator has guided it home. */
  async function confirmRelease() {
    const id = activeId
    const released = await releaseAction.run(() =>
      releaseArm(
        async () => {
          const answer = await news.command(() => api.confirmReleaseRun(id))
          if (isHardwareReleasedRuntime(answer)) return answer
          throw new Error(describeTaskError(answer, t('navigationGuard.releaseFailed')))
        },
        async () => {
          await news.look()
          return findRun(news.state().runs ?? [], id)
        },
      ),
    )
    if (!released) return
    marks.remember(id)
    pushToast(t('run.dampedHold.releaseSent'))
  }

  /** Ends what is left of a run that no longer has the arm, such as its place in the cloud. */
  async function stopLeftover(id: string) {
    const sent = await stopAction.run(() => news.command(() => api.stopRun(id)))
    void news.look()
    if (!sent) return
    marks.remember(id)
    pushToast(t('run.alert.stop'))
  }

  return {
    state,
    activeId,
    /** The run that may have the arm, while nothing is known yet. */
    unseenId: state.runs === null ? unseenId : '',
    held,
    starting,
    /** A stop is on its way, or the run is ending. */
    stopping: stopsUnderWay > 0 || runStatus(state.active) === 'stopping',
    releasing: releaseAction.busy,
    error: releaseAction.errorNotice ?? stopAction.errorNotice,
    look: news.look,
    command: news.command,
    startRun,
    stop,
    stopLeftover,
    confirmRelease,
  }
}

const delay = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms))
