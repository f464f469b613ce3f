import { useCallback, useEffect, useRef, useState } from 'react'
import { ApiError, api, describeApiErrorNotice, describeTaskErrorNotice, type JsonObject } from '../../shared/api'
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
  startArms,
  stopStart,
  untilAtRest,
} from '../../shared/arms/armStop'
import { replayWork } from '../../shared/arms/armsWork'
import { isGoneWork, rememberGoneWork } from '../../shared/arms/goneWork'
import { isDampedHoldRuntime } from '../../shared/arms/hardwareSafety'
import { replayHasArm, replayId, replayStatus } from '../../shared/arms/replay'
import { useHeldScreen } from '../../shared/arms/useHeldScreen'
import { useWindowHolder } from '../../shared/arms/useQuitGuard'
import { useStops } from '../../shared/arms/useStops'
import type { AsyncAction } from '../../shared/hooks/useAsyncAction'
import { useFollowed } from '../../shared/hooks/useFollowed'
import { useSilentObservation } from '../../shared/hooks/useSilentObservation'
import { useT } from '../../shared/i18n'
import { dismissToast, pushErrorToast } from '../../shared/kit/toast'
import { asRecord } from '../../shared/records/record'
import {
  DATA_ACTION_ERROR_TOAST_KEY,
  dismissReplayUnread,
  showActionError,
  showActionFailure,
  showActionSuccess,
  showReplayUnread,
} from './dataActionFeedback'
import { presentReplay, replayCanStop } from './datasetReplay'
import type { Episode } from './dataViewModel'

const OBSERVE_MS = 200
const IDLE_LOOK_MS = 2000
const REPLAY_GONE_CODE = 7003
/** A replay may end while the backend or the page is away, and its end is told all the same. */
const REMEMBERED_KEY = 'vantorel.robotics.replay.active'

interface DatasetReplayOptions {
  action: AsyncAction
  /** The replay that the backend named when the datasets were last read; each read brings a record of its own. */
  activeReplay: JsonObject | null
  refreshDatasetsSilently: () => Promise<unknown>
}

export type DatasetReplayWorkspace = ReturnType<typeof useDatasetReplayWorkspace>

/**
 * Replays an episode on the arm. Only the backend says how the replay stands; the operator is kept on the screen until
 * the arm is at rest, and a held arm until it was released.
 */
export function useDatasetReplayWorkspace({ action, activeReplay, refreshDatasetsSilently }: DatasetReplayOptions) {
  const t = useT()
  const [confirming, setConfirming] = useState<{ datasetId: string; episode: Episode } | null>(null)
  const [starting, setStarting] = useState(false)
  const [stopping, setStopping] = useState(0)
  const [releasing, setReleasing] = useState(false)
  /** Told while a start is under way, as soon as the arm is seen at work. */
  const begun = useRef<(() => void) | null>(null)
  const stops = useStops()

  const [followed, setFollowed] = useState<JsonObject | null>(null)
  const generation = useRef(0)
  /** Takes what a command has answered, or what a list says. */
  const keep = useCallback((next: JsonObject | null) => {
    generation.current++
    setFollowed(next)
  }, [])

  /** The replay that had the arm before this screen was opened, until its end was heard of. */
  const [untoldId, setUntoldId] = useState(() => localStorage.getItem(REMEMBERED_KEY) ?? '')
  const movingId = replayHasArm(followed) ? replayId(followed) : ''
  useEffect(() => {
    if (movingId || !untoldId) localStorage.setItem(REMEMBERED_KEY, movingId)
  }, [movingId, untoldId])

  useFollowed({
    id: movingId || untoldId,
    intervalMs: movingId ? OBSERVE_MS : IDLE_LOOK_MS / 2,
    read: async (id) => asRecord(await api.getDatasetReplay(id)),
    onSeen(record) {
      setUntoldId('')
      setFollowed(record)
      dismissReplayUnread()
      const status = replayStatus(record)
      if (status === 'completed') showActionSuccess(t('data.robotReplay.completed'))
      if (status === 'stopped') showActionSuccess(t('status.stopped'))
      if (status === 'failed') showActionError(describeTaskErrorNotice(record, t('data.robotReplay.failed'))!)
      if (!replayHasArm(record)) void refreshDatasetsSilently()
    },
    onFailure(error) {
      if (!(error instanceof ApiError) || error.code !== REPLAY_GONE_CODE) {
        if (movingId) showReplayUnread(error)
        return
      }
      setUntoldId('')
      dismissReplayUnread()
      showActionFailure(error)
      rememberGoneWork(movingId || untoldId)
      keep(null)
      void refreshDatasetsSilently()
    },
    generation,
  })

  const replay = followed ?? (isGoneWork(replayId(activeReplay), activeReplay) ? null : activeReplay)
  const damped = isDampedHoldRuntime(replay)
  // A start whose outcome is not known yet may be moving the arm already.
  const armHeld = replayHasArm(followed) || damped
  const armTaken = starting || armHeld

  const latest = useRef({ followed, damped, armHeld, armTaken })
  useEffect(() => {
    latest.current = { followed, damped, armHeld, armTaken }
  })

  useEffect(() => {
    const known = latest.current.followed
    // The list may have been read before a replay ended that is known to be over.
    const isOutdated = !replayHasArm(known) && replayId(known) === replayId(activeReplay)
    if (replayHasArm(activeReplay) && !isOutdated) keep(activeReplay)
  }, [activeReplay, keep])

  const look = useCallback(async () => {
    const wasStopped = stops.watch()
    const seen = asRecord(await api.getActiveDatasetReplay())
    dismissReplayUnread()
    // An answer from before a stop says how it was.
    if (replayHasArm(seen) && !latest.current.armHeld && !wasStopped()) keep(seen)
  }, [keep, stops])
  const unknown = useReplayFromElsewhere(!armHeld, look)

  useEffect(() => {
    if (!armHeld) return
    // Whatever its start has answered: it has begun, and only its stop ends it.
    begun.current?.()
    setConfirming(null)
    // What ended or refused the replay before would be read as the trouble of this one.
    dismissToast(DATA_ACTION_ERROR_TOAST_KEY)
  }, [armHeld])

  async function start() {
    if (!confirming || begun.current) return
    const { datasetId, episode } = confirming
    const wasStopped = stops.watch()
    const hasBegun = new Promise<null>((resolve) => {
      begun.current = () => resolve(null)
    })
    setStarting(true)
    const started = await action.run(async () => {
      try {
        const send = () => api.replayDatasetEpisode(datasetId, episode.episode_index)
        const answer = await Promise.race([startArms({ screen: 'data', send, stop }), hasBegun])
        if (answer !== null) keep(asRecord(answer))
      } catch (error) {
        // The browser repeats a request whose answer got lost, and the second one is told that the first is at work.
        const seen = asRecord(await api.getActiveDatasetReplay().catch(() => null))
        if (!replayHasArm(seen)) throw error
        if (!wasStopped()) keep(seen)
        const { datasetId: replayedId, episodeIndex } = presentReplay(seen)
        // Somebody else was quicker, and it is his replay that has the arm.
        if (replayedId !== datasetId || episodeIndex !== episode.episode_index) {
          pushErrorToast(describeApiErrorNotice(error), { key: 'data:replay-refused' })
        }
      }
    })
    if (started) setConfirming(null)
    // Also tells what became of a start whose answer was lost.
    await refreshDatasetsSilently()
    begun.current = null
    setStarting(false)
  }

  /** Whoever turns back while the arm is about to move means that it shall not. */
  function closeConfirmation() {
    if (begun.current) void stop()
    setConfirming(null)
  }

  /** Stops whatever replay has the arm, whatever else is under way; it can be asked again at any time. */
  async function stop(): Promise<'accepted' | 'over'> {
    stops.tell()
    setStopping((count) => count + 1)
    const id = latest.current.armHeld ? replayId(latest.current.followed) : ''
    if (!id) stopStart()
    const answer = await insistOnStop(id || 'replay', api.stopDatasetReplay, () => isEnding(id))
    if (answer === null) rememberGoneWork(id) // The stop names no replay, so nobody else knows which one is meant.
    if (answer !== undefined) keep(answer === null ? null : asRecord(answer))
    void refreshDatasetsSilently()
    setStopping((count) => count - 1)
    return answer === null ? 'over' : 'accepted'
  }

  /** The stop carries no id, so it is not sent again once another replay may have begun. */
  async function isEnding(id: string): Promise<boolean> {
    const seen = replayWork(await (id ? api.getDatasetReplay(id) : api.getActiveDatasetReplay()))
    // Before its start has arrived, an arm at rest says nothing about the stop.
    return seen ? seen.isEnding : id !== '' || !begun.current
  }

  async function stopAndWait(): Promise<ActiveTaskStopResult> {
    const followedId = () => replayId(latest.current.followed)
    const isEnding = latest.current.armHeld && replayStatus(latest.current.followed) === 'stopping'
    const isLeftToEnd = isEnding && !needsAnotherStop(followedId())
    const outcome = isLeftToEnd ? 'accepted' : await confirmedInTime(stop())
    if (outcome === false) return false
    if (outcome === 'over' && !begun.current) return true
    return untilAtRest(
      () => (latest.current.damped ? ACTIVE_TASK_RELEASE_REQUIRED : !latest.current.armTaken),
      followedId,
    )
  }

  useHeldScreen({ held: armTaken, task: 'navigationGuard.task.replay', quitReason: 'replay', stop: stopAndWait })

  async function confirmRelease() {
    setReleasing(true)
    try {
      const id = replayId(replay)
      const released = await releaseArm(
        () => api.confirmDatasetReplayRelease(id),
        () => api.getDatasetReplay(id),
      )
      keep(asRecord(released))
      dismissToast(DATA_ACTION_ERROR_TOAST_KEY) // It may tell of a release that was refused.
      completePendingActiveTaskNavigation()
      void refreshDatasetsSilently()
    } catch (error) {
      showActionFailure(error)
    } finally {
      setReleasing(false)
    }
  }

  return {
    record: replay,
    canStart: !armTaken,
    openConfirmation: (datasetId: string, episode: Episode) => setConfirming({ datasetId, episode }),
    confirmation: confirming && { episode: confirming.episode, starting, start, close: closeConfirmation },
    /** What stops the arm, as long as there is something to stop. */
    running:
      (replayCanStop(replay) && !damped) || unknown || (starting && !confirming)
        ? { stopping: stopping > 0 || replayStatus(replay) === 'stopping', stop }
        : null,
    release: damped ? { releasing, confirm: confirmRelease } : null,
  }
}

/**
 * Looks for a replay that this screen does not follow: from before a reload, from a start without an answer, or from
 * elsewhere. True while the arm may be moving: after a look that failed while nothing is known, or before the first one
 * when an arm was at work before the page was loaded.
 */
function useReplayFromElsewhere(enabled: boolean, look: () => Promise<void>): boolean {
  const [state, setState] = useState<'unasked' | 'unknown' | 'known'>('unasked')
  const observe = useCallback(async () => {
    try {
      await look()
      setState('known')
    } catch {
      setState((before) => (before === 'known' ? before : 'unknown')) // The list tells why.
    }
  }, [look])
  useSilentObservation(enabled, { unasked: OBSERVE_MS, unknown: 1000, known: IDLE_LOOK_MS }[state], observe)
  const wasAtWork = useWindowHolder() !== null
  return enabled && (state === 'unknown' || (state === 'unasked' && wasAtWork))
}
