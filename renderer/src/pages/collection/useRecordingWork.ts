import { useEffect, useRef, useState } from 'react'
import { api, type JsonObject } from '../../shared/api'
import { writeOrSee } from '../../shared/api/writeOrFind'
import { rememberGoneWork } from '../../shared/arms/goneWork'
import { isDampedHoldRuntime } from '../../shared/arms/hardwareSafety'
import { collectionRecordingStatus } from '../../shared/arms/recording'
import { useLiveWork } from '../../shared/arms/useLiveWork'
import {
  type CollectionControlPending,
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
import { givenNames } from '../../shared/savedDataset'
import {
  collectionControlAstray,
  collectionPhaseWasCut,
  collectionRecordingPhase,
  type RecordingControl,
} from './activeRecordingViewModel'
import { createLiveRecordings, type LiveRecordings } from './liveRecordings'

/** How long the effect of a phase control may follow its answer: the episode before is written first. */
const CONTROL_EFFECT_MS = 60_000
/** A recording counts as gone when its channel still says so after this time. */
const ASK_AGAIN_MS = 2000
/** No phase that the operator has planned is shorter. */
const SHORTEST_PHASE_MS = 1000

export const CONTROLS = {
  advance: { send: api.advanceRecordingPhase, sentKey: 'collection.control.advanceSent' },
  rerecord: { send: api.rerecordEpisode, sentKey: 'collection.control.rerecordSent' },
} as const satisfies Record<RecordingControl, object>

export type RecordingWork = ReturnType<typeof useRecordingWork>

/** Follows and commands a recording. */
export function useRecordingWork(action: AsyncAction) {
  const t = useT()
  const [liveRecordings] = useState(createLiveRecordings)
  const work = useLiveWork({
    screen: 'collection',
    records: liveRecordings,
    idOf: collectionRecordingId,
    rememberAs: 'vantorel.robotics.recording.active',
    sendStop: api.stopRecording,
    sendRelease: api.confirmReleaseRecording,
    savesAtEnd: true,
  })
  const { activeId, starting } = work
  const [startedId, setStartedId] = useState('')
  const command = useAsyncAction()
  const [controlling, setControlling] = useState<RecordingControl | null>(null)
  const controlUnderWay = useRef(false)
  /** The recording as it was when the last control was sent. */
  const controlled = useRef<JsonObject | null>(null)

  useSilentObservation(true, collectionObservationInterval(starting || activeId !== ''), liveRecordings.look)
  useLiveChannel(liveRecordings, activeId)

  /** The outcome has no id when the recording was stopped before it was asked for. */
  async function startRecording(request: JsonObject) {
    givenNames.add(request.dataset_name)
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
    const before = liveRecordings.state().active
    const pending = collectionControlPendingFromRecording(before)
    if (!before || !pending || controlUnderWay.current) return
    if (liveRecordings.phaseHasJustBegun()) {
      // Whoever presses just when a phase has ended by itself means that one. An episode can still be taken again after it.
      if (name === 'advance') return
      if (collectionRecordingPhase(before) === 'record') return command.setError(t('collection.control.missed'))
    }
    controlUnderWay.current = true
    controlled.current = before
    setControlling(name)
    const isOver = (active: JsonObject | null) =>
      collectionRecordingId(active) !== pending.recordingId ||
      collectionRecordingStatus(active) === 'stopping' ||
      isDampedHoldRuntime(active)
    const isSeen = (active: JsonObject | null) =>
      !collectionControlPendingActive(pending, active) && collectionPhaseWasCut(before, active) === true
    const settled = liveRecordings.until(({ active }) => isOver(active) || isSeen(active))
    const isSent = await command.run(() => Promise.race([changePhase(name, before, pending), settled]))
    if (isSent) liveRecordings.expectPhase()
    if (isSent && !isOver(liveRecordings.state().active)) command.setMessage(t(CONTROLS[name].sentKey))
    controlUnderWay.current = false
    setControlling(null)
  }

  async function changePhase(name: RecordingControl, before: JsonObject, pending: CollectionControlPending) {
    const sentAt = performance.now()
    const isChanged = () => !collectionControlPendingActive(pending, liveRecordings.state().active)
    await writeOrSee(
      () => liveRecordings.command(() => CONTROLS[name].send(pending.recordingId)),
      async () => {
        await liveRecordings.look()
        // A phase that ended when it was to end is not the doing of the control.
        return isChanged() && collectionPhaseWasCut(before, liveRecordings.state().active) !== false
      },
    )
    await liveRecordings.look()
    await liveRecordings.until(isChanged, CONTROL_EFFECT_MS)

    const { active } = liveRecordings.state()
    if (controlled.current !== before || collectionRecordingId(active) !== pending.recordingId) return
    const isQuick = performance.now() - sentAt < SHORTEST_PHASE_MS
    const astray = controlUnderWay.current || isQuick ? collectionControlAstray(name, before, active) : null
    if (astray) command.setError(t(astray))
  }

  return {
    ...work,
    /** The recording that was started on this screen last. */
    startedId,
    find: liveRecordings.find,
    clockAhead: liveRecordings.clockAhead,
    look: liveRecordings.look,
    /** What became of the last phase control. */
    command,
    /** The phase control that is under way. */
    controlling,
    startRecording,
    control,
  }
}

/** Hears of every change of a recording at once, as long as the channel lasts; looking goes on in any case. */
function useLiveChannel(liveRecordings: LiveRecordings, id: string) {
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
            liveRecordings.forget(id)
          } else {
            // One that has just begun may not be known everywhere yet, and must keep its stop.
            askingAgain = setTimeout(() => setDoubtedId(id), ASK_AGAIN_MS)
          }
          void liveRecordings.look()
          return
        }
        const recording = collectionRecordingFromWebSocketPayload(message)
        if (recording) liveRecordings.keep(recording)
      },
      { signal },
    )
    channel.addEventListener('close', () => void liveRecordings.look(), { signal })
    return () => {
      clearTimeout(askingAgain)
      leave()
    }
  }, [liveRecordings, id, doubtedId])
}
