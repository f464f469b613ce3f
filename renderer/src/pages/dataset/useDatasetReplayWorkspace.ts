import { useCallback, useEffect, useRef, useState } from 'react'
import { ApiError, api, describeTaskErrorNotice, type JsonObject } from '../../shared/api'
import {
  ACTIVE_TASK_RELEASE_REQUIRED,
  type ActiveTaskStopResult,
  completePendingActiveTaskNavigation,
} from '../../shared/arms/activeTaskNavigation'
import { insistOnStop, releaseArm, untilAtRest } from '../../shared/arms/armStop'
import { isDampedHoldRuntime } from '../../shared/arms/hardwareSafety'
import { replayHasArm, replayId, replayStatus } from '../../shared/arms/replay'
import { useHeldScreen } from '../../shared/arms/useHeldScreen'
import type { AsyncAction } from '../../shared/hooks/useAsyncAction'
import { useSilentObservation } from '../../shared/hooks/useSilentObservation'
import { useT } from '../../shared/i18n'
import { asRecord } from '../../shared/records/record'
import { showActionError, showActionFailure, showActionSuccess } from './dataActionFeedback'
import { replayCanStop } from './datasetReplay'
import type { Episode } from './dataViewModel'
import { useFollowedJob } from './useFollowedJob'

const OBSERVE_MS = 200
const REPLAY_GONE_CODE = 7003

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
  // These are read and written outside the drawing cycle: by a second press, or by an answer that was overtaken.
  const startUnderWay = useRef(false)
  const stops = useRef(0)

  const { job: followed, keep } = useFollowedJob({
    intervalMs: OBSERVE_MS,
    followedId: (record) => (replayHasArm(record) ? replayId(record) : ''),
    read: api.getDatasetReplay,
    onSeen(record) {
      const status = replayStatus(record)
      if (status === 'completed') showActionSuccess(t('data.robotReplay.completed'))
      if (status === 'stopped') showActionSuccess(t('status.stopped'))
      if (status === 'failed') showActionError(describeTaskErrorNotice(record, t('data.robotReplay.failed'))!)
      if (!replayHasArm(record)) void refreshDatasetsSilently()
    },
    onFailure(error) {
      showActionFailure(error)
      if (!(error instanceof ApiError) || error.code !== REPLAY_GONE_CODE) return
      keep(null)
      void refreshDatasetsSilently()
    },
  })

  const replay = followed ?? activeReplay
  const damped = isDampedHoldRuntime(replay)
  // A start whose outcome is not known yet may be moving the arm already.
  const armTaken = starting || replayHasArm(followed) || damped

  const latest = useRef({ followed, damped, armTaken })
  useEffect(() => {
    latest.current = { followed, damped, armTaken }
  })

  useEffect(() => {
    const known = latest.current.followed
    // The list may have been read before a replay ended that is known to be over.
    const isOutdated = !replayHasArm(known) && replayId(known) === replayId(activeReplay)
    if (replayHasArm(activeReplay) && !isOutdated) keep(activeReplay)
  }, [activeReplay, keep])

  const adopt = useCallback(
    (seen: JsonObject) => {
      // What was started or stopped here in the meantime is newer.
      if (!latest.current.followed && !startUnderWay.current && stops.current === 0) keep(seen)
    },
    [keep],
  )
  const unknown = useUnseenReplay(adopt)

  async function start() {
    if (!confirming || startUnderWay.current) return
    const { datasetId, episode } = confirming
    const stopsBefore = stops.current
    startUnderWay.current = true
    setStarting(true)
    const started = await action.run(async () => {
      keep(asRecord(await api.replayDatasetEpisode(datasetId, episode.episode_index)))
    })
    if (started) setConfirming(null)
    // What was stopped before it had begun begins all the same, and is stopped then.
    if (stops.current !== stopsBefore) await stop()
    // Also tells what became of a start whose answer was lost.
    await refreshDatasetsSilently()
    startUnderWay.current = false
    setStarting(false)
  }

  /** Whoever turns back while the arm is about to move means that it shall not. */
  function closeConfirmation() {
    if (startUnderWay.current) void stop()
    setConfirming(null)
  }

  /** Stops whatever replay has the arm, whatever else is under way; it can be asked again at any time. */
  async function stop(): Promise<'accepted' | 'over' | 'failed'> {
    stops.current++
    setStopping((count) => count + 1)
    try {
      const answer = await insistOnStop('replay', api.stopDatasetReplay, isEnding)
      if (answer !== undefined) keep(answer === null ? null : asRecord(answer))
      void refreshDatasetsSilently()
      return answer === null ? 'over' : 'accepted'
    } catch (error) {
      showActionFailure(error)
      return 'failed'
    } finally {
      setStopping((count) => count - 1)
    }
  }

  async function isEnding(): Promise<boolean> {
    const known = latest.current.followed
    if (!known || startUnderWay.current) return false
    const seen = await api.getDatasetReplay(replayId(known)).then(asRecord, () => null)
    return seen !== null && (replayStatus(seen) !== 'running' || isDampedHoldRuntime(seen))
  }

  async function stopAndWait(): Promise<ActiveTaskStopResult> {
    const outcome = await stop()
    if (outcome === 'failed') return false
    if (outcome === 'over' && !startUnderWay.current) return true
    return untilAtRest(() => (latest.current.damped ? ACTIVE_TASK_RELEASE_REQUIRED : !latest.current.armTaken))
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
      (replayCanStop(replay) && !damped) || unknown
        ? { stopping: stopping > 0 || replayStatus(replay) === 'stopping', stop }
        : null,
    release: damped ? { releasing, confirm: confirmRelease } : null,
  }
}

/**
 * Asks whether a replay has the arm until the backend has told once, however long the list of datasets takes. True after
 * a look that failed: the arm may then be moving.
 */
function useUnseenReplay(adopt: (replay: JsonObject) => void): boolean {
  const [state, setState] = useState<'unasked' | 'unknown' | 'known'>('unasked')
  const look = useCallback(async () => {
    try {
      const seen = asRecord(await api.getActiveDatasetReplay())
      if (replayHasArm(seen)) adopt(seen)
      setState('known')
    } catch {
      setState('unknown') // The list tells why.
    }
  }, [adopt])
  useSilentObservation(state !== 'known', state === 'unknown' ? 1000 : OBSERVE_MS, look)
  return state === 'unknown'
}
