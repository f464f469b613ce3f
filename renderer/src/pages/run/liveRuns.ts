import type { ErrorNoticeData } from '../../shared/api'
import { createLiveRecords } from '../../shared/arms/liveRecords'
import { loadRuns } from '../../shared/arms/runs'
import type { JsonObject } from '../../shared/records/record'
import { isActiveRun, mergeLiveRun, runId, runLiveSnapshotForRuns } from '../../shared/run'

export interface RunChannel {
  /** Whether every change is told at once; else the backend has to be asked. */
  status: 'opening' | 'live' | 'lost'
  /** What is wrong with the channel, or what the backend reports through it. */
  error: ErrorNoticeData | null
}

export type LiveRuns = ReturnType<typeof createLiveRuns>

/** What the backend says about the runs, by its list and by the live channel of one of them. */
export function createLiveRuns() {
  let channel: RunChannel = { status: 'opening', error: null }
  const records = createLiveRecords({
    idOf: runId,
    isActive: isActiveRun,
    load: loadRuns,
    merge: (listed, heard, isListNewer) =>
      mergeLiveRun(listed, runLiveSnapshotForRuns(listed, heard, true, isListNewer)),
    isHeardAhead: () => channel.status === 'live',
  })

  function setChannel(next: RunChannel) {
    channel = next
    records.notify()
  }

  return {
    ...records,
    channel: () => channel,
    openChannel: () => setChannel({ status: 'opening', error: null }),

    /** Takes a message of the live channel. */
    hear(run: JsonObject) {
      setChannel({ status: 'live', error: null })
      records.keep(run)
    },

    /** The last word stays until the list is read. */
    loseChannel(error: ErrorNoticeData | null) {
      setChannel({ status: 'lost', error: error ?? channel.error })
      if (error) records.doubt(error)
    },
  }
}
