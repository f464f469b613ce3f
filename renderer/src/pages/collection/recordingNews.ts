import { createLiveRecords } from '../../shared/arms/liveRecords'
import { isActiveRecording, loadRecordings } from '../../shared/arms/recording'
import { collectionMergeLiveRecording, collectionRecordingId } from '../../shared/collection'
import { firstOptionalNumber } from './collectionRecords'

export type RecordingNews = ReturnType<typeof createRecordingNews>

/** What the backend says about the recordings, and the time that its clock shows. */
export function createRecordingNews() {
  const records = createLiveRecords({
    idOf: collectionRecordingId,
    isActive: isActiveRecording,
    load: loadRecordings,
    merge: collectionMergeLiveRecording,
  })
  let clock = { id: '', ahead: performance.timeOrigin }

  records.subscribe(() => {
    const { active } = records.state()
    const id = collectionRecordingId(active)
    const backendTime = active && firstOptionalNumber(active, 'server_now_ms', 'serverNowMs')
    const ahead = backendTime === null ? null : backendTime - performance.now()
    if (id !== clock.id) clock = { id, ahead: ahead ?? performance.timeOrigin }
    // Time spent on the way makes the backend's clock seem late, so the word that came fastest is the best.
    else if (ahead !== null && ahead > clock.ahead) clock = { id, ahead }
  })

  return {
    ...records,
    /** What makes the backend's time of the page's own. */
    clockAhead: () => clock.ahead,
  }
}
