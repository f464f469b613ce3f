import { useEffect, useEffectEvent, useRef, useState, useSyncExternalStore } from 'react'
import { flushSync } from 'react-dom'
import { api, type JsonObject } from '../../shared/api'
import { ACTIVE_TASK_RELEASE_REQUIRED, type ActiveTaskStopResult } from '../../shared/arms/activeTaskNavigation'
import { confirmedInTime, insistOnStop, releaseArm, untilAtRest } from '../../shared/arms/armStop'
import { isDampedHoldRuntime } from '../../shared/arms/hardwareSafety'
import { collectionRecordingStatus, isActiveRecording } from '../../shared/arms/recording'
import {
  collectionControlPendingActive,
  collectionControlPendingFromRecording,
  collectionMissingRecordingIdFromWebSocketPayload,
  collectionObservationInterval,
  collectionRecordingFromWebSocketPayload,
  collectionRecordingId,
} from '../../shared/collection'
import type { AsyncAction } from '../../shared/hooks/useAsyncAction'
import { useSilentObservation } from '../../shared/hooks/useSilentObservation'
import { useT } from '../../shared/i18n'
import { asRecord } from '../../shared/records/record'
import { createRecordingNews, find, type RecordingNews } from './recordingNews'

/** How long a phase control may wait for its effect before another one can be sent. */
const CONTROL_EFFECT_MS = 2000

const CONTROLS = {
  advance: { send: api.advanceRecordingPhase, sentKey: 'collection.control.advanceSent' },
  rerecord: { send: api.rerecordEpisode, sentKey: 'collection.control.rerecordSent' },
} as const

export type RecordingControl = keyof typeof CONTROLS

export type RecordingWork = ReturnType<typeof useRecordingWork>

/** Follows and commands a recording. Only the backend says how it stands; until it has, the arms count as moving. */
export function useRecordingWork(action: AsyncAction) {
  const t = useT()
  const [news] = useState(createRecordingNews)
  const state = useSyncExternalStore(news.subscribe, news.state)
  const { active } = state
  const activeId = collectionRecordingId(active)

  const [start, setStart] = useState<{ settledAt: number } | null>(null)
  const [startedId, setStartedId] = useState('')
  const [stopWanted, setStopWanted] = useState(false)
  const [stopsUnderWay, setStopsUnderWay] = useState(0)
  const [releasing, setReleasing] = useState(false)
  const controlUnderWay = useRef(false)
  const [controlling, setControlling] = useState(false)

  // What became of a start is only known by a look that began after its answer, or after the loss of it.
  const starting = start !== null && state.asOf < start.settledAt

  useEffect(() => void news.look(), [news])
  useSilentObservation(true, collectionObservationInterval(starting || activeId !== ''), news.look)
  useLiveChannel(news, activeId)

  const latest = useRef({ starting })
  useEffect(() => {
    latest.current = { starting }
  })

  async function startRecording(request: JsonObject) {
    // At once, so that the previews let go of the cameras before the recorder takes them.
    flushSync(() => setStart({ settledAt: Number.POSITIVE_INFINITY }))
    let recordingId = ''
    const result = await action.runResult(async () => {
      // The recorder itself reports cameras that it cannot have.
      await api.releaseSetupCameraPreview().catch(() => {})
      // The arms may move before the answer is here, or without one.
      const answer = await Promise.race([api.startRecording(request), news.until(({ active }) => active !== null)])
      news.begin(asRecord(answer))
      recordingId = collectionRecordingId(answer ?? news.state().active)
      setStartedId(recordingId)
    }, t('collection.alert.started'))
    setStart({ settledAt: performance.now() })
    void news.look()
    return { ...result, recordingId }
  }

  // A recording that was stopped before it had a name is stopped as soon as it has one.
  const stopNamed = useEffectEvent(() => {
    setStopWanted(false)
    if (activeId) void stop()
  })
  useEffect(() => {
    if (stopWanted && (activeId || !starting)) stopNamed()
  }, [stopWanted, activeId, starting])

  /** Stops the recording, whatever else is under way; it can be asked again at any time. */
  async function stop(): Promise<boolean> {
    const id = collectionRecordingId(news.state().active)
    if (!id) {
      setStopWanted(latest.current.starting)
      return true
    }
    setStopsUnderWay((count) => count + 1)
    const accepted = await action.run(async () => {
      const answer = await insistOnStop(
        id,
        () => news.command(() => api.stopRecording(id)),
        async () => {
          await news.look()
          return isEnding(news, id)
        },
      )
      if (answer === null) news.forget(id)
    }, t('collection.stopConfirm.sent'))
    setStopsUnderWay((count) => count - 1)
    void news.look()
    return accepted
  }

  /** As `stop`, but waits until the arms are at rest, or hold themselves. */
  async function stopAndWait(): Promise<ActiveTaskStopResult> {
    if (!(await confirmedInTime(stop()))) return false
    const look = () => {
      const { active } = news.state()
      return isDampedHoldRuntime(active) ? ACTIVE_TASK_RELEASE_REQUIRED : !active && !latest.current.starting
    }
    for (;;) {
      const result = await untilAtRest(look)
      const { active, failure } = news.state()
      // Once the arms are at rest, the episodes are still saved, which takes as long as it takes.
      if (result !== false || failure || collectionRecordingStatus(active) !== 'stopping') return result
    }
  }

  /** Changes the phase. The next control waits for the effect of this one, so that a double press skips nothing. */
  async function control(name: RecordingControl) {
    const pending = collectionControlPendingFromRecording(news.state().active)
    if (!pending || controlUnderWay.current) return
    const { send, sentKey } = CONTROLS[name]
    controlUnderWay.current = true
    setControlling(true)
    const sent = await action.run(() => news.command(() => send(pending.recordingId)), t(sentKey))
    void news.look()
    if (sent) await news.until(({ active }) => !collectionControlPendingActive(pending, active), CONTROL_EFFECT_MS)
    controlUnderWay.current = false
    setControlling(false)
  }

  /** Lets go of the arm, once the operator has guided it home. */
  async function confirmRelease() {
    setReleasing(true)
    const release = () =>
      releaseArm(
        () => news.command(() => api.confirmReleaseRecording(activeId)),
        async () => {
          await news.look()
          return find(news.state().recordings ?? [], activeId)
        },
      )
    await action.run(release, t('collection.dampedHold.releaseSent'))
    setReleasing(false)
    void news.look()
  }

  return {
    state,
    activeId,
    /** The recording that was started on this screen last. */
    startedId,
    held: isDampedHoldRuntime(active),
    starting,
    stopping: stopsUnderWay > 0 || stopWanted,
    controlling,
    releasing,
    look: news.look,
    startRecording,
    stop,
    stopAndWait,
    control,
    confirmRelease,
  }
}

function isEnding(news: RecordingNews, id: string): boolean {
  const recording = find(news.state().recordings ?? [], id)
  return (
    !recording ||
    !isActiveRecording(recording) ||
    isDampedHoldRuntime(recording) ||
    collectionRecordingStatus(recording) === 'stopping'
  )
}

/** Hears of every change of a recording at once, as long as the channel lasts; looking goes on in any case. */
function useLiveChannel(news: RecordingNews, id: string) {
  useEffect(() => {
    if (!id) return
    const channel = new WebSocket(api.getRecordingWebSocketUrl(id))
    const listening = new AbortController()
    const { signal } = listening
    const leave = () => {
      listening.abort()
      channel.close()
    }
    channel.addEventListener(
      'message',
      ({ data }) => {
        const message = parse(data)
        if (collectionMissingRecordingIdFromWebSocketPayload(message) === id) {
          leave()
          news.forget(id)
          void news.look()
          return
        }
        const recording = collectionRecordingFromWebSocketPayload(message)
        if (recording) news.keep(recording)
      },
      { signal },
    )
    channel.addEventListener('close', () => void news.look(), { signal })
    return leave
  }, [news, id])
}

function parse(text: unknown): unknown {
  try {
    return JSON.parse(String(text))
  } catch {
    return null // The next message, or the next look, tells the same.
  }
}
