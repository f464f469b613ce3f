import { useEffect, useRef, useState } from 'react'
import { api, type JsonObject } from '../../shared/api'
import { writeOrSee } from '../../shared/api/writeOrFind'
import { rememberGoneWork } from '../../shared/arms/goneWork'
import { useLiveWork } from '../../shared/arms/useLiveWork'
import {
  collectionControlPendingActive,
  collectionControlPendingFromRecording,
  collectionDatasetName,
  collectionMissingRecordingIdFromWebSocketPayload,
  collectionObservationInterval,
  collectionRecordingFromWebSocketPayload,
  collectionRecordingId,
} from '../../shared/collection'
import { type AsyncAction, useAsyncAction } from '../../shared/hooks/useAsyncAction'
import { useSilentObservation } from '../../shared/hooks/useSilentObservation'
import { useT } from '../../shared/i18n'
import { parseJson } from '../../shared/records/record'
import { collectionPhaseWasSkipped } from './activeRecordingViewModel'
import { createRecordingNews, type RecordingNews } from './recordingNews'

/** How long a phase control may wait for its effect before another one can be sent. */
const CONTROL_EFFECT_MS = 2000
/** A recording counts as gone when its channel still says so after this time. */
const ASK_AGAIN_MS = 2000
/** No phase that the operator has planned is shorter. */
const SHORTEST_PHASE_MS = 1000

const CONTROLS = {
  advance: { send: api.advanceRecordingPhase, sentKey: 'collection.control.advanceSent' },
  rerecord: { send: api.rerecordEpisode, sentKey: 'collection.control.rerecordSent' },
} as const

export type RecordingControl = keyof typeof CONTROLS

export type RecordingWork = ReturnType<typeof useRecordingWork>

/** Follows and commands a recording. */
export function useRecordingWork(action: AsyncAction) {
  const t = useT()
  const [news] = useState(createRecordingNews)
  const work = useLiveWork({
    records: news,
    idOf: collectionRecordingId,
    rememberAs: 'vantorel.robotics.recording.active',
    sendStop: api.stopRecording,
    sendRelease: api.confirmReleaseRecording,
    savesAtEnd: true,
  })
  const { activeId, starting } = work
  const [startedId, setStartedId] = useState('')
  const command = useAsyncAction()
  const controlUnderWay = useRef(false)
  const [controlling, setControlling] = useState(false)

  useSilentObservation(true, collectionObservationInterval(starting || activeId !== ''), news.look)
  useLiveChannel(news, activeId)

  /** The outcome has no id when the recording was stopped before it was asked for. */
  async function startRecording(request: JsonObject) {
    let recordingId = ''
    const result = await action.runResult(async () => {
      const isOwn = (recording: JsonObject) => ['', request.dataset_name].includes(collectionDatasetName(recording))
      recordingId = (await work.begin(() => api.startRecording(request), isOwn)) ?? ''
      setStartedId(recordingId)
    })
    return { ...result, recordingId }
  }

  /** Changes the phase. The next control waits for the effect of this one, so that a double press skips nothing. */
  async function control(name: RecordingControl) {
    const before = news.state().active
    if (!collectionRecordingId(before) || controlUnderWay.current) return
    // Whoever presses just when a phase has ended by itself means that one.
    if (news.phaseHasJustBegun()) return
    controlUnderWay.current = true
    setControlling(true)
    const sentAt = performance.now()
    await changePhase(name)
    news.expectPhase()
    if (performance.now() - sentAt < SHORTEST_PHASE_MS && collectionPhaseWasSkipped(before, news.state().active)) {
      // An episode has begun before all was put back, or was saved with nothing in it.
      command.setError(t('collection.control.skipped'))
    }
    controlUnderWay.current = false
    setControlling(false)
  }

  async function changePhase(name: RecordingControl) {
    const pending = collectionControlPendingFromRecording(news.state().active)
    if (!pending) return
    const { send, sentKey } = CONTROLS[name]
    const hasEffect = () => !collectionControlPendingActive(pending, news.state().active)
    const change = () =>
      writeOrSee(
        () => news.command(() => send(pending.recordingId)),
        async () => {
          await news.look()
          return hasEffect()
        },
      )
    const sent = await command.run(change, t(sentKey))
    void news.look()
    if (sent) await news.until(hasEffect, CONTROL_EFFECT_MS)
  }

  return {
    ...work,
    /** The recording that was started on this screen last. */
    startedId,
    find: news.find,
    clockAhead: news.clockAhead,
    look: news.look,
    /** What became of the last phase control. */
    command,
    controlling,
    startRecording,
    control,
  }
}

/** Hears of every change of a recording at once, as long as the channel lasts; looking goes on in any case. */
function useLiveChannel(news: RecordingNews, id: string) {
  const [doubtedId, setDoubtedId] = useState('')
  useEffect(() => {
    if (!id) return
    let askingAgain: ReturnType<typeof setTimeout>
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
        const message = parseJson(data)
        if (collectionMissingRecordingIdFromWebSocketPayload(message) === id) {
          leave()
          if (doubtedId === id) {
            rememberGoneWork(id)
            news.forget(id)
          } else {
            // One that has just begun may not be known everywhere yet, and must keep its stop.
            askingAgain = setTimeout(() => setDoubtedId(id), ASK_AGAIN_MS)
          }
          void news.look()
          return
        }
        const recording = collectionRecordingFromWebSocketPayload(message)
        if (recording) news.keep(recording)
      },
      { signal },
    )
    channel.addEventListener('close', () => void news.look(), { signal })
    return () => {
      clearTimeout(askingAgain)
      leave()
    }
  }, [news, id, doubtedId])
}
