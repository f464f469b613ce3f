/*
 * Loads the list of recordings and tells which of them have the arms. The same test of activity
 * decides which entries loadRecordings may drop: only active ones remembered as gone, while ended
 * ones stay.
 */
import { api } from '../api'
import { unconfirmedError } from '../api/requests'
import { collectResourceWarnings } from '../api/tolerant'
import { collectionRecordingId } from '../collection'
import { asRecord, type JsonObject, str } from '../records/record'
import { wrappedList } from '../records/wrappedList'
import { isGoneWork } from './goneWork'
import { isDampedHoldRuntime } from './hardwareSafety'

const ACTIVE_STATUSES = ['recording', 'running', 'starting', 'preparing', 'stopping']

export function collectionRecordingStatus(recording: JsonObject | null): string {
  return str(recording?.status, '').toLowerCase()
}

/** Whether the recording has the arms. */
export function isActiveRecording(recording: JsonObject): boolean {
  // The hold is asked for separately because a status outside the list, such as failed, can come
  // with the phase damped_hold.
  return ACTIVE_STATUSES.includes(collectionRecordingStatus(recording)) || isDampedHoldRuntime(recording)
}

/** Fails when the list may be incomplete: a recording that is not seen must never look like arms at rest. */
export async function loadRecordings(): Promise<JsonObject[]> {
  const path = '/api/recordings'
  const answer = await api.getRecordings()
  const recordings = wrappedList({ recordings: answer }, 'recordings')
  // A readable list with warnings is refused too, so callers get an error and not a partial list.
  if (recordings && collectResourceWarnings('recordings', answer).length === 0) {
    return recordings
      .map(asRecord)
      .filter((recording) => !isActiveRecording(recording) || !isGoneWork(collectionRecordingId(recording), recording))
  }
  throw unconfirmedError(path, 'Backend recording truth is unavailable.', null, {
    path,
    asset_key: 'recordings',
    read_chain: [`GET ${path}`],
    reason: 'recording_truth_unavailable',
  })
}
