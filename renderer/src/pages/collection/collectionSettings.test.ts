/*
 * Checks that a save counts only when the backend's answer repeats what was sent, and that stored
 * encoder settings fall back to automatic. The API call is replaced with a fixed answer, so each
 * row tests just the comparison. The expected value is the field named in the error, or null when
 * the save goes through.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { api } from '../../shared/api'
import {
  collectionRecordingEncoderSettings,
  saveCollectionDatasetFpsSetup,
  saveCollectionPreviewPreference,
  saveCollectionRecordingEncoderSettings,
} from './collectionSettings'

afterEach(() => {
  vi.restoreAllMocks()
})

const AUTOMATIC = { vcodec: 'auto', queueMaxsize: null, threads: null } as const
const ECHO = {
  recording_encoder_vcodec: 'auto',
  recording_encoder_queue_maxsize: null,
  recording_encoder_threads: null,
}
/**
 * Removes the key entirely. Left at null it would read as a confirmed automatic setting.
 */
const { recording_encoder_threads: _, ...withoutThreads } = ECHO

test.each([
  ['a rate', () => saveCollectionDatasetFpsSetup(30), { datasetFps: '30' }, null],
  ['another rate', () => saveCollectionDatasetFpsSetup(30), { fps: 60 }, 'fps'],
  [
    'a text for a switch',
    () => saveCollectionPreviewPreference(true),
    { previews_enabled: 'true' },
    'previews_enabled',
  ],
  ['nothing for a switch', () => saveCollectionPreviewPreference(false), {}, 'previews_enabled'],
  ['all of the encoder', () => saveCollectionRecordingEncoderSettings(AUTOMATIC), ECHO, null],
  [
    'a part of the encoder',
    () => saveCollectionRecordingEncoderSettings(AUTOMATIC),
    withoutThreads,
    'recording_encoder_threads',
  ],
])('an answer with %s', async (_, save, answer, unconfirmed) => {
  vi.spyOn(api, 'saveRunSettings').mockResolvedValue(answer)
  // An error with another code gives false, which equals neither null nor a field name, so an
  // unrelated failure cannot pass as the expected one.
  const field = await save().then(
    () => null,
    ({ code, context }) => code === 1046 && context.field,
  )
  expect(field).toBe(unconfirmed)
})

// Case and numeric text are tolerated, but 3 threads are not on offer and read as null, as vp9
// reads as auto.
test('what this version does not offer counts as automatic', () => {
  const stored = {
    recordingEncoderVcodec: 'HEVC',
    recording_encoder_queue_maxsize: '120',
    recording_encoder_threads: 3,
  }
  expect(collectionRecordingEncoderSettings(stored)).toEqual({ vcodec: 'hevc', queueMaxsize: 120, threads: null })
  expect(collectionRecordingEncoderSettings({ recording_encoder_vcodec: 'vp9' }).vcodec).toBe('auto')
})
