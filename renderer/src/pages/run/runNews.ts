import { describeApiErrorNotice, type ErrorNoticeData } from '../../shared/api'
import { completePendingActiveTaskNavigation } from '../../shared/arms/activeTaskNavigation'
import { isDampedHoldRuntime, isHardwareReleasedRuntime } from '../../shared/arms/hardwareSafety'
import { loadRuns } from '../../shared/arms/runs'
import { asRecord, type JsonObject } from '../../shared/records/record'
import { findRun, isActiveRun, mergeLiveRun, runId, runLiveSnapshotForRuns, runStateIsTerminal } from '../../shared/run'

/** What the backend last said about the runs. */
export interface RunNewsState {
  /** Null until it has said anything. */
  runs: readonly JsonObject[] | null
  /** The run that has the arm, or is about to. */
  active: JsonObject | null
  /** The run that had the arm last, as far as it was seen from here. */
  lastActiveId: string
  /** The run that the live channel is to follow; empty for none. */
  targetId: string
  /** Of which moment this is the truth: milliseconds since the page was opened, which no set clock disturbs. */
  asOf: number
  /** Why nobody knows whether this still holds. */
  failure: ErrorNoticeData | null
  /** Whether every change is told at once; else the backend has to be asked. */
  channel: 'opening' | 'live' | 'lost'
  /** What is wrong with the channel, or what the backend reports through it. */
  channelError: ErrorNoticeData | null
}

export type RunNews = ReturnType<typeof createRunNews>

/**
 * Joins what comes by the live channel, by looking and as the answer to commands. An answer that was overtaken on its
 * way says how it was, not how it is.
 */
export function createRunNews() {
  let state: RunNewsState = {
    runs: null,
    active: null,
    lastActiveId: '',
    targetId: '',
    asOf: 0,
    failure: null,
    channel: 'opening',
    channelError: null,
  }
  let listed: readonly JsonObject[] | null = null
  let live: JsonObject | null = null
  /** The list has been read again since the live record came. */
  let listAdvanced = false
  let received = 0
  const subscribers = new Set<() => void>()

  function publish(changes: Partial<RunNewsState>) {
    state = { ...state, ...changes }
    for (const notify of [...subscribers]) notify()
  }

  function tell(asOf: number, wantedTarget = state.targetId) {
    received++
    const runs = mergeLiveRun(listed ?? [], runLiveSnapshotForRuns(listed ?? [], live, true, listAdvanced))
    const active = runs.find(isActiveRun) ?? null
    const held = isDampedHoldRuntime(state.active) ? runId(state.active) : ''
    // Before the screen knows: it would drop what waits for the release.
    if (held && isHardwareReleasedRuntime(findRun(runs, held))) completePendingActiveTaskNavigation()
    const target = findRun(runs, wantedTarget)
    const targetId = runId(active) || (target && !runStateIsTerminal(target) ? wantedTarget : '')
    const { channelError, lastActiveId } = state
    publish({
      runs,
      active,
      targetId,
      asOf,
      failure: null,
      lastActiveId: runId(active) || lastActiveId,
      channelError: targetId ? channelError : null,
    })
  }

  function keep(run: JsonObject, wantedTarget?: string) {
    if (!runId(run)) return
    // What was last heard of another run still holds.
    if (listed && live && runId(live) !== runId(run)) listed = mergeLiveRun(listed, live)
    live = run
    listAdvanced = false
    tell(performance.now(), wantedTarget)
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
        const runs = await loadRuns()
        if (received !== receivedBefore) return
        listed = runs
        listAdvanced = true
        // Without the channel the list is the newer word. A run that has just been started may not be in it yet.
        const isListed = findRun(runs, runId(live)) !== null
        if (state.channel === 'lost' || (state.channel === 'opening' && isListed)) live = null
        tell(asOf)
      } catch (error) {
        if (received === receivedBefore) publish({ failure: describeApiErrorNotice(error) })
      }
    },

    /** Takes a message of the live channel. */
    hear(run: JsonObject) {
      publish({ channel: 'live', channelError: null })
      keep(run)
    },

    /** Takes the answer to a start. */
    begin: (run: JsonObject) => keep(run, runId(run)),

    /** Sends a command about a run, which the backend answers with its record. */
    async command(send: () => Promise<unknown>): Promise<JsonObject> {
      const receivedBefore = received
      const answer = asRecord(await send())
      if (received === receivedBefore) keep(answer)
      return answer
    },

    openChannel: () => publish({ channel: 'opening', channelError: null }),

    /** The last word stays until the list is read. */
    loseChannel(channelError: ErrorNoticeData | null) {
      publish({
        channel: 'lost',
        failure: channelError ?? state.failure,
        channelError: channelError ?? state.channelError,
      })
    },

    /** The backend no longer knows this run. */
    forget(id: string) {
      if (runId(live) === id) live = null
      listed = (listed ?? []).filter((run) => runId(run) !== id)
      tell(performance.now())
    },

    /** Waits for a run that has the arm, from wherever the word of it comes. */
    untilActive() {
      return new Promise<JsonObject>((resolve) => {
        const check = () => {
          if (!state.active) return
          subscribers.delete(check)
          resolve(state.active)
        }
        subscribers.add(check)
      })
    },
  }
}
