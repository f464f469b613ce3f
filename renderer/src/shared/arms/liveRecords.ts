import { describeApiErrorNotice, type ErrorNoticeData } from '../api'
import { createListeners } from '../api/listeners'
import { asRecord, type JsonObject } from '../records/record'

/** What the backend last said about its runs, or its recordings. */
export interface LiveRecordsState {
  /** Null until it has said anything. */
  records: readonly JsonObject[] | null
  /** The one that has the arms, or is about to. */
  active: JsonObject | null
  /** The one that had the arms last, as far as it was seen from here. */
  lastActiveId: string
  /** Of which moment this is the truth: milliseconds since the page was opened, which no set clock disturbs. */
  asOf: number
  /** Why nobody knows whether this still holds. */
  failure: ErrorNoticeData | null
}

interface LiveRecordsOptions {
  idOf: (record: unknown) => string
  isActive: (record: JsonObject) => boolean
  /** Reads all records; fails when the list may be incomplete. */
  load: () => Promise<JsonObject[]>
  /** Puts the record that was heard last into the list. The list may have been read again since. */
  merge: (listed: readonly JsonObject[], heard: JsonObject | null, isListNewer: boolean) => readonly JsonObject[]
  /** Whether what was heard counts more than a newer list: a live channel is ahead of it. */
  isHeardAhead?: () => boolean
}

export type LiveRecords = ReturnType<typeof createLiveRecords>

/**
 * Joins what comes by a live channel, by looking and as the answer to commands. An answer that was overtaken on its way
 * says how it was, not how it is.
 */
export function createLiveRecords({ idOf, isActive, load, merge, isHeardAhead }: LiveRecordsOptions) {
  let state: LiveRecordsState = { records: null, active: null, lastActiveId: '', asOf: 0, failure: null }
  let listed: readonly JsonObject[] = []
  let heard: JsonObject | null = null
  let isListNewer = false
  /** Started, but not in the backend's list yet. */
  let unlistedId = ''
  let received = 0
  const listeners = createListeners<[]>()

  function publish(changes: Partial<LiveRecordsState>) {
    state = { ...state, ...changes }
    listeners.notify()
  }

  function tell(asOf: number) {
    received++
    const records = merge(listed, heard, isListNewer)
    const active = records.find(isActive) ?? null
    publish({ records, active, asOf, failure: null, lastActiveId: idOf(active) || state.lastActiveId })
  }

  function keep(record: JsonObject) {
    if (!idOf(record)) return
    // What was last heard of another one still holds.
    if (heard && idOf(heard) !== idOf(record)) listed = merge(listed, heard, false)
    heard = record
    isListNewer = false
    tell(performance.now())
  }

  const find = (records: readonly JsonObject[], id: string) =>
    (id && records.find((record) => idOf(record) === id)) || null

  return {
    state: () => state,
    isActive,
    subscribe: listeners.subscribe,
    /** Draws again what depends on more than the records. */
    notify: () => publish({}),
    find: (id: string) => find(state.records ?? [], id),
    keep,

    /** Asks the backend how things stand. Never fails: the state tells why nobody knows. */
    async look(): Promise<void> {
      const receivedBefore = received
      const asOf = performance.now()
      try {
        const records = await load()
        if (received !== receivedBefore) return
        listed = records
        isListNewer = true
        if (find(listed, unlistedId)) unlistedId = ''
        if (!isHeardAhead?.() && (!unlistedId || idOf(heard) !== unlistedId)) heard = null
        tell(asOf)
      } catch (error) {
        if (received === receivedBefore) publish({ failure: describeApiErrorNotice(error) })
      }
    },

    /** Takes the answer to a start. */
    begin(record: JsonObject) {
      const id = idOf(record)
      if (!find(state.records ?? [], id)) unlistedId = id
      keep(record)
    },

    /** Sends a command about a record, which the backend answers with the record. */
    async command(send: () => Promise<unknown>): Promise<JsonObject> {
      const receivedBefore = received
      const answer = asRecord(await send())
      if (received === receivedBefore) keep(answer)
      return answer
    },

    /** Nobody knows whether what was said last still holds. */
    doubt: (failure: ErrorNoticeData) => publish({ failure }),

    /** The backend no longer knows this one. */
    forget(id: string) {
      if (unlistedId === id) unlistedId = ''
      if (idOf(heard) === id) heard = null
      listed = listed.filter((record) => idOf(record) !== id)
      tell(performance.now())
    },

    /** Waits until things are as wished, or until the time is over. */
    until(isWished: (state: LiveRecordsState) => boolean, limitMs?: number) {
      return new Promise<void>((resolve) => {
        const timer = limitMs === undefined ? undefined : setTimeout(finish, limitMs)
        const check = () => isWished(state) && finish()
        const unsubscribe = listeners.subscribe(check)
        function finish() {
          unsubscribe()
          clearTimeout(timer)
          resolve()
        }
        check()
      })
    },
  }
}
