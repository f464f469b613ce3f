/*
 * Pins down how loosely shaped recording records and live-channel messages are read: which name
 * supplies the id, when a sent command still waits, how a live record joins a list, and when a
 * dataset may be opened. The cases are plain objects passed straight to the helpers, with no state
 * shared between tests.
 */
import { expect, test } from 'vitest'
import {
  collectionControlPendingActive,
  collectionMergeLiveRecording,
  collectionMissingRecordingIdFromWebSocketPayload,
  collectionPhaseRevision,
  collectionRecordingFromWebSocketPayload,
  collectionRecordingId,
  collectionShouldAutoOpenDataset,
} from './collection'

test('a blank first name of the identity leaves a recording without one', () => {
  // A present but blank recording_id wins over id, because the first present name decides.
  expect(collectionRecordingId({ recording_id: '', id: 'r1' })).toBe('')
  expect(collectionPhaseRevision({ phase_revision: 'soon' })).toBe(0)
})

// Waiting needs the same id and a revision no higher than the pending 4. The text "5" is converted
// to a number first, so it ends the wait.
test.each([
  ['the same phase', { id: 'r1', phase_revision: 4 }, true],
  ['an older answer', { id: 'r1', phase_revision: 3 }, true],
  ['the next phase', { id: 'r1', phase_revision: '5' }, false],
  ['another recording', { id: 'r2' }, false],
  ['no recording', null, false],
])('a command sent in phase 4 against %s still waits: %s', (_, current, waits) => {
  expect(collectionControlPendingActive({ recordingId: 'r1', phaseRevision: 4 }, current)).toBe(waits)
})

test('a newer record takes the place of the older one, else the first place', () => {
  const known = [{ id: 'r2' }, { id: 'r1' }]
  expect(collectionMergeLiveRecording(known, { id: 'r1', phase: 'rest' })).toEqual([
    { id: 'r2' },
    { id: 'r1', phase: 'rest' },
  ])
  expect(collectionMergeLiveRecording(known, { id: 'r3' })).toEqual([{ id: 'r3' }, ...known])
  // Without an id the same array comes back, not a copy, hence toBe.
  expect(collectionMergeLiveRecording(known, { phase: 'rest' })).toBe(known)
})

test('only the two kinds of messages with what they promise are understood', () => {
  expect(collectionRecordingFromWebSocketPayload({ type: 'recording_state', recording: [] })).toBeNull()
  expect(collectionRecordingFromWebSocketPayload({ type: 'run_state', recording: { id: 'r1' } })).toBeNull()
  expect(collectionMissingRecordingIdFromWebSocketPayload({ type: 'recording_missing', id: ' r9 ' })).toBe('r9')
  expect(collectionMissingRecordingIdFromWebSocketPayload({ type: 'recording_state', id: 'r9' })).toBe('')
})

// Status and phase must both say "completed" if given; a missing one is ignored, but at least one
// is needed.
test.each([
  [{ status: 'Completed', phase: 'completed', dataset_id: 'd1' }, true],
  [{ phase: 'completed', datasetId: 'd1' }, true],
  [{ status: 'completed', phase: 'finalizing', dataset_id: 'd1' }, false],
  [{ status: 'stopped', phase: 'completed', dataset_id: 'd1' }, false],
  [{ status: 'completed', dataset_id: ' ' }, false],
  [{ dataset_id: 'd1' }, false],
])('%o has a dataset to open: %s', (recording, opens) => {
  expect(collectionShouldAutoOpenDataset(recording)).toBe(opens)
})
