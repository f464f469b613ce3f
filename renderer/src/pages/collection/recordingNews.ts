import { describeApiErrorNotice, type ErrorNoticeData } from '../../shared/api'
import { completePendingActiveTaskNavigation } from '../../shared/arms/activeTaskNavigation'
import { isDampedHoldRuntime, isHardwareReleasedRuntime } from '../../shared/arms/hardwareSafety'
import { isActiveRecording, loadRecordings } from '../../shared/arms/recording'
import { collectionMergeLiveRecording, collectionRecordingId } from '../../shared/collection'
import { asRecord, type JsonObject } from '../../shared/records/record'
import { firstOptionalNumber } from './collectionRecords'

/** What the backend last said about the recordings. */
export interface RecordingNewsState {
  /** Null until it has said anything. */
  recordings: readonly JsonObject[] | null
  /** The recording that has the arms. */
  active: JsonObject | null
  /** Of which moment this is the truth: milliseconds since the page was opened, which no set clock disturbs. */
  asOf: number
  /** What makes the backend's time of the page's own. */
  clockAhead: number
  /** Why the last look failed. */
  failure: ErrorNoticeData | null
}

export type RecordingNews = ReturnType<typeof createRecordingNews>

/**
 * Joins what comes by the live channel, by looking and as the answer to commands. The newest word counts: an answer that
 * was overtaken on its way says how it was, not how it is.
 */
export function createRecordingNews() {
  let state: RecordingNewsState = {
    recordings: null,
    active: null,
    asOf: 0,
    clockAhead: performance.timeOrigin,
    failure: null,
  }
  let received = 0
  /** Started, but not in the backend's list yet. */
  let unlistedId = ''
  const subscribers = new Set<() => void>()

  function publish(next: RecordingNewsState) {
    state = next
    for (const notify of [...subscribers]) notify()
  }

  function receive(recordings: readonly JsonObject[], asOf: number) {
    received++
    const active = recordings.find(isActiveRecording) ?? null
    const held = isDampedHoldRuntime(state.active) ? collectionRecordingId(state.active) : ''
    // Before the screen knows: it would drop what waits for the release.
    if (held && isHardwareReleasedRuntime(find(recordings, held))) completePendingActiveTaskNavigation()
    publish({ recordings, active, asOf, clockAhead: clockAhead(active), failure: null })
  }

  /** Time spent on the way makes the backend's clock seem late, so the word that came fastest is the best. */
  function clockAhead(active: JsonObject | null) {
    const backendTime = active && firstOptionalNumber(active, 'server_now_ms', 'serverNowMs')
    const isSame = collectionRecordingId(active) === collectionRecordingId(state.active)
    if (backendTime === null) return isSame ? state.clockAhead : performance.timeOrigin
    const ahead = backendTime - performance.now()
    return isSame ? Math.max(ahead, state.clockAhead) : ahead
  }

  function keep(recording: unknown) {
    receive(collectionMergeLiveRecording(state.recordings ?? [], asRecord(recording)), performance.now())
  }

  /** A recording that has just been started stays, even while the list does not name it yet. */
  function withUnlisted(listed: readonly JsonObject[]) {
    const unlisted = find(state.recordings ?? [], unlistedId)
    if (unlisted && !find(listed, unlistedId)) return collectionMergeLiveRecording(listed, unlisted)
    unlistedId = ''
    return listed
  }

  return {
    state: () => state,
    subscribe(notify: () => void) {
      subscribers.add(notify)
      return () => subscribers.delete(notify)
    },

    /** Asks the backend how things stand. Never fails: the state tells why nobody knows. */
    async look(): Promise<void> {
      const receivedBefore = received
      const asOf = performance.now()
      try {
        const listed = await loadRecordings()
        if (received === receivedBefore) receive(withUnlisted(listed), asOf)
      } catch (error) {
        if (received === receivedBefore) publish({ ...state, failure: describeApiErrorNotice(error) })
      }
    },

    /** Takes a message of the live channel. */
    keep,

    /** Sends a command about a recording, which the backend answers with its record. */
    async command(send: () => Promise<unknown>): Promise<JsonObject> {
      const receivedBefore = received
      const answer = asRecord(await send())
      if (received === receivedBefore && collectionRecordingId(answer)) keep(answer)
      return answer
    },

    /** Waits until things are as wished, or until the time is over. */
    until(isWished: (state: RecordingNewsState) => boolean, limitMs?: number) {
      return new Promise<void>((resolve) => {
        const timer = limitMs === undefined ? undefined : setTimeout(finish, limitMs)
        const check = () => isWished(state) && finish()
        function finish() {
          subscribers.delete(check)
          clearTimeout(timer)
          resolve()
        }
        subscribers.add(check)
        check()
      })
    },

    /** Takes the answer to a start. */
    begin(recording: JsonObject) {
      const id = collectionRecordingId(recording)
      if (!id || find(state.recordings ?? [], id)) return
      unlistedId = id
      keep(recording)
    },

    /** The backend no longer knows this recording. */
    forget(id: string) {
      if (unlistedId === id) unlistedId = ''
      receive(
        (state.recordings ?? []).filter((recording) => collectionRecordingId(recording) !== id),
        performance.now(),
      )
    },
  }
}

export function find(recordings: readonly JsonObject[], id: string): JsonObject | null {
  return (id && recordings.find((recording) => collectionRecordingId(recording) === id)) || null
}
