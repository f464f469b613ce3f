import { isRecord } from './api'
import { asRecord, firstPresent, type JsonObject, str } from './records/record'
import { wrappedRecords } from './records/wrappedList'

/** Empty when the recording has no identity. */
export function collectionRecordingId(recording: unknown): string {
  return str(firstPresent(asRecord(recording), 'recording_id', 'recordingId', 'id'), '')
}

/** The backend raises it with every change of phase. */
export function collectionPhaseRevision(recording: unknown): number {
  const revision = Number(firstPresent(asRecord(recording), 'phase_revision', 'phaseRevision'))
  return Number.isFinite(revision) ? revision : 0
}

/** Milliseconds from one look at the recordings to the next. */
export function collectionObservationInterval(recordingActive: boolean): number {
  return recordingActive ? 300 : 1500
}

/** A command that was sent for a recording in this phase. */
export interface CollectionControlPending {
  recordingId: string
  phaseRevision: number
}

export function collectionControlPendingFromRecording(recording: unknown): CollectionControlPending | null {
  const recordingId = collectionRecordingId(recording)
  return recordingId ? { recordingId, phaseRevision: collectionPhaseRevision(recording) } : null
}

/** Whether the command has had no effect yet: the recording is still in the phase for which it was sent. */
export function collectionControlPendingActive(pending: CollectionControlPending | null, current: unknown): boolean {
  return (
    pending !== null &&
    collectionRecordingId(current) === pending.recordingId &&
    collectionPhaseRevision(current) <= pending.phaseRevision
  )
}

/** Puts a newer record in the place of the older one, or first. */
export function collectionMergeLiveRecording(
  recordings: readonly JsonObject[],
  live: JsonObject | null,
): readonly JsonObject[] {
  const id = collectionRecordingId(live)
  if (!live || !id) return recordings
  const isKnown = recordings.some((recording) => collectionRecordingId(recording) === id)
  if (!isKnown) return [live, ...recordings]
  return recordings.map((recording) => (collectionRecordingId(recording) === id ? live : recording))
}

/** The record in a message of the live channel; null when the message brings none. */
export function collectionRecordingFromWebSocketPayload(message: unknown): JsonObject | null {
  const { type, recording } = asRecord(message)
  return type === 'recording_state' && isRecord(recording) ? recording : null
}

/** The recording that the live channel says is gone; empty for every other message. */
export function collectionMissingRecordingIdFromWebSocketPayload(message: unknown): string {
  return asRecord(message).type === 'recording_missing' ? collectionRecordingId(message) : ''
}

/** Whether a recording has ended by itself, and its dataset is there. */
export function collectionShouldAutoOpenDataset(recording: unknown): boolean {
  const record = asRecord(recording)
  const states = [record.status, record.phase].map((state) => str(state, '').toLowerCase()).filter(Boolean)
  const isCompleted = states.length > 0 && states.every((state) => state === 'completed')
  return isCompleted && collectionDatasetId(record) !== ''
}

export function collectionDatasetName(recording: unknown): string {
  return str(firstPresent(asRecord(recording), 'dataset_name', 'datasetName'), '')
}

export function collectionDatasetId(recording: unknown): string {
  return str(firstPresent(asRecord(recording), 'dataset_id', 'datasetId'), '')
}

interface ListAnswer {
  recordings?: unknown
  datasets?: unknown
  items?: unknown
}

export const collectionListItems = (payload: ListAnswer, key: 'recordings' | 'datasets') => wrappedRecords(payload, key)
