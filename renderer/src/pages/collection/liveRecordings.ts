import { createLiveRecords } from '../../shared/arms/liveRecords'
import { isActiveRecording, loadRecordings } from '../../shared/arms/recording'
import { collectionMergeLiveRecording, collectionPhaseRevision, collectionRecordingId } from '../../shared/collection'
import { READING_MS } from '../../shared/kit/Button'
import { backendTime, collectionRecordingCanRerecord } from './activeRecordingViewModel'

export type LiveRecordings = ReturnType<typeof createLiveRecordings>

/** What the backend says about the recordings, and the time that its clock shows. */
export function createLiveRecordings() {
  const records = createLiveRecords({
    idOf: collectionRecordingId,
    isActive: isActiveRecording,
    load: loadRecordings,
    merge: collectionMergeLiveRecording,
  })
  let clock = { id: '', ahead: performance.timeOrigin }
  /** `begunAt` only after an episode or a rest that has ended by itself, while the operator may have been about to end it. */
  let phase = { id: '', revision: 0, isPlanned: false, begunAt: Number.NEGATIVE_INFINITY }

  records.subscribe(() => {
    const { active } = records.state()
    const id = collectionRecordingId(active)
    const time = active && backendTime(active)
    const ahead = time === null ? null : time - performance.now()
    if (id !== clock.id) clock = { id, ahead: ahead ?? performance.timeOrigin }
    // Time spent on the way makes the backend's clock seem late, so the word that came fastest is the best.
    else if (ahead !== null && ahead > clock.ahead) clock = { id, ahead }

    const revision = collectionPhaseRevision(active)
    if (id === phase.id && revision === phase.revision) return
    const isPlanned = active !== null && collectionRecordingCanRerecord(active)
    const endedByItself = id === phase.id && phase.isPlanned
    phase = { id, revision, isPlanned, begunAt: endedByItself ? performance.now() : Number.NEGATIVE_INFINITY }
  })

  return {
    ...records,
    /** What makes the backend's time of the page's own. */
    clockAhead: () => clock.ahead,
    /** Whether the operator can still mean the phase before. */
    phaseHasJustBegun: () => performance.now() - phase.begunAt < READING_MS,
    /** The operator himself has ended the phase before. */
    expectPhase: () => {
      phase.begunAt = Number.NEGATIVE_INFINITY
    },
  }
}
