import { useCallback, useEffect, useRef, useState } from 'react'
import {
  ACTIVE_TASK_RELEASE_REQUIRED,
  type ActiveTaskStopResult,
  completePendingActiveTaskNavigation,
  settleTaskStop,
  useActiveTaskNavigationGuard,
} from '../../shared/activeTaskNavigation'
import { ApiError, api, describeTaskErrorNotice, type JsonObject } from '../../shared/api'
import { isDampedHoldRuntime, isHardwareReleasedRuntime } from '../../shared/hardwareSafety'
import type { AsyncAction } from '../../shared/hooks/useAsyncAction'
import { useSilentObservation } from '../../shared/hooks/useSilentObservation'
import { useT } from '../../shared/i18n'
import { asRecord } from '../../shared/project'
import { showActionError, showActionFailure, showActionSuccess } from './dataActionFeedback'
import {
  type DatasetReplayPresentation,
  presentReplay,
  replayHasArm,
  replayId,
  replayStatus,
  shownEpisode,
} from './datasetReplay'
import type { Episode } from './dataViewModel'

const OBSERVE_MS = 200
const STOP_LIMIT_MS = 10_000
const REPLAY_GONE_CODE = 7003

interface DatasetReplayOptions {
  action: AsyncAction
  /** The replay that the backend named when the datasets were last read; each read brings a record of its own. */
  activeReplay: JsonObject | null
  selectedDatasetId: string
  episodes: readonly Episode[]
  selectedEpisodeKey: string
  datasetFps: number | null
  refreshDatasetsSilently: () => Promise<unknown>
}

/**
 * Replays an episode on the arm. Only the backend says how the replay stands; the operator is kept on the screen until
 * the arm is at rest, and a held arm until it was released.
 */
export function useDatasetReplayWorkspace(options: DatasetReplayOptions) {
  const { action, activeReplay, selectedDatasetId, episodes, selectedEpisodeKey, datasetFps } = options
  const t = useT()
  const [followed, setFollowed] = useState<JsonObject | null>(null)
  const [confirming, setConfirming] = useState<{ datasetId: string; episode: Episode } | null>(null)
  const [starting, setStarting] = useState(false)
  const [stopping, setStopping] = useState(0)
  const [releasing, setReleasing] = useState(false)
  // These are read and written outside the drawing cycle: by a second press, or by an answer that was overtaken.
  const startUnderWay = useRef(false)
  const stops = useRef(0)
  const news = useRef(0)

  const replay = followed ?? activeReplay
  const damped = isDampedHoldRuntime(replay)
  const observedId = replayHasArm(followed) ? replayId(followed) : ''
  // A start whose outcome is not known yet may be moving the arm already.
  const armTaken = starting || observedId !== '' || damped

  const latest = useRef({ observedId, damped, armTaken, refresh: options.refreshDatasetsSilently })
  useEffect(() => {
    latest.current = { observedId, damped, armTaken, refresh: options.refreshDatasetsSilently }
  })

  const keep = useCallback((record: JsonObject | null) => {
    news.current++
    setFollowed(record)
  }, [])

  useEffect(() => {
    if (!replayHasArm(activeReplay)) return
    // The list may have been read before the replay ended.
    setFollowed((known) =>
      known && !replayHasArm(known) && replayId(known) === replayId(activeReplay) ? known : activeReplay,
    )
  }, [activeReplay])

  const observe = useCallback(async () => {
    const id = latest.current.observedId
    const newsBefore = news.current
    const isOvertaken = () => latest.current.observedId !== id || news.current !== newsBefore
    try {
      const record = asRecord(await api.getDatasetReplay(id))
      if (isOvertaken()) return
      setFollowed(record)
      const status = replayStatus(record)
      if (status === 'completed') showActionSuccess(t('data.robotReplay.completed'))
      if (status === 'stopped') showActionSuccess(t('data.action.stopReplay'))
      if (status === 'failed') showActionError(describeTaskErrorNotice(record, t('data.robotReplay.failed'))!)
      if (!replayHasArm(record)) void latest.current.refresh()
    } catch (error) {
      if (isOvertaken()) return
      showActionFailure(error)
      if (!(error instanceof ApiError) || error.code !== REPLAY_GONE_CODE) return
      keep(null)
      void latest.current.refresh()
    }
  }, [t, keep])
  useSilentObservation(observedId !== '', OBSERVE_MS, observe)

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
    await latest.current.refresh()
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
      const answer = await settleTaskStop(api.stopDatasetReplay)
      keep(answer === null ? null : asRecord(answer))
      void latest.current.refresh()
      return answer === null ? 'over' : 'accepted'
    } catch (error) {
      showActionFailure(error)
      return 'failed'
    } finally {
      setStopping((count) => count - 1)
    }
  }

  async function stopAndWait(): Promise<ActiveTaskStopResult> {
    const outcome = await stop()
    if (outcome === 'failed') return false
    if (outcome === 'over' && !startUnderWay.current) return true
    const deadline = Date.now() + STOP_LIMIT_MS
    while (Date.now() < deadline) {
      await new Promise((resolve) => setTimeout(resolve, OBSERVE_MS / 2))
      if (latest.current.damped) return ACTIVE_TASK_RELEASE_REQUIRED
      if (!latest.current.armTaken) return true
    }
    return false
  }

  useActiveTaskNavigationGuard({ active: armTaken, reason: t('navigationGuard.task.replay'), stop: stopAndWait })

  async function confirmRelease() {
    setReleasing(true)
    try {
      const answer = asRecord(await api.confirmDatasetReplayRelease(replayId(replay)))
      if (!isHardwareReleasedRuntime(answer)) return showActionError(t('navigationGuard.releaseFailed'))
      keep(answer)
      completePendingActiveTaskNavigation()
      void latest.current.refresh()
    } catch (error) {
      showActionFailure(error)
    } finally {
      setReleasing(false)
    }
  }

  const selectedEpisode = shownEpisode(replay, selectedDatasetId, episodes, selectedEpisodeKey)
  const presentation: DatasetReplayPresentation = {
    ...presentReplay(replay, datasetFps),
    selectedCanCallBackend: selectedEpisode?.has_backend_index === true && !armTaken,
  }

  return {
    selectedEpisode,
    presentation,
    confirmation: confirming && { episode: confirming.episode, starting, start, close: closeConfirmation },
    /** What stops the arm, as long as there is something to stop. */
    running:
      presentation.showStop && !damped ? { stopping: stopping > 0 || replayStatus(replay) === 'stopping', stop } : null,
    release: damped ? { releasing, confirm: confirmRelease } : null,
    openConfirmation: () =>
      selectedEpisode && setConfirming({ datasetId: selectedDatasetId, episode: selectedEpisode }),
  }
}
