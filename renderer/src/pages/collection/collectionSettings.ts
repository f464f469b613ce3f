/*
 * Reads the encoder settings out of a setup and saves run settings with a check of the answer.
 * Each save sends its fields, reads the returned setup with the same tolerant readers the page
 * uses, and compares the result with what was sent. A mismatch becomes an error naming the first
 * unconfirmed field, so a caller may take the returned setup as the new state.
 */
import { type ApiError, api } from '../../shared/api'
import { unconfirmedError } from '../../shared/api/requests'
import { asRecord, firstPresent, type JsonObject, str } from '../../shared/records/record'
import { collectionPreviewsEnabled, firstOptionalNumber } from './collectionRecords'
import { collectionCurrentDatasetFps } from './collectionSampling'

/**
 * The reader accepts only what these three lists hold, so a value removed here makes stored setups
 * fall back to automatic.
 */
export const ENCODER_CODECS = ['auto', 'h264', 'h264_videotoolbox', 'hevc'] as const
export const ENCODER_BUFFERS: readonly number[] = [60, 120, 240, 480]
export const ENCODER_THREADS: readonly number[] = [1, 2, 4]

export interface CollectionRecordingEncoderSettings {
  vcodec: (typeof ENCODER_CODECS)[number]
  /** Null lets the recorder choose, here and below. */
  queueMaxsize: number | null
  threads: number | null
}

/** Whatever this version does not offer counts as automatic. */
export function collectionRecordingEncoderSettings(setup: JsonObject): CollectionRecordingEncoderSettings {
  const codec = str(firstPresent(setup, 'recording_encoder_vcodec', 'recordingEncoderVcodec'), '').toLowerCase()
  const buffer = firstOptionalNumber(setup, 'recording_encoder_queue_maxsize', 'recordingEncoderQueueMaxsize')
  const threads = firstOptionalNumber(setup, 'recording_encoder_threads', 'recordingEncoderThreads')
  return {
    vcodec: ENCODER_CODECS.find((offered) => offered === codec) ?? 'auto',
    queueMaxsize: ENCODER_BUFFERS.find((offered) => offered === buffer) ?? null,
    threads: ENCODER_THREADS.find((offered) => offered === threads) ?? null,
  }
}

// Each save gives the setup as the backend then holds it, and fails when that is not what was sent.

export async function saveCollectionDatasetFpsSetup(fps: number): Promise<JsonObject> {
  const saved = asRecord(await api.saveRunSettings({ fps }))
  // The answer may use the other field name or a text: { datasetFps: '30' } confirms 30. A rate
  // that is no positive whole number can never be confirmed, as it reads back as null.
  if (collectionCurrentDatasetFps(saved) === fps) return saved
  throw unconfirmed('sampling update', 'fps', 'sampling_update_not_confirmed')
}

export async function saveCollectionPreviewPreference(enabled: boolean): Promise<JsonObject> {
  const saved = asRecord(await api.saveRunSettings({ previews_enabled: enabled }))
  // A missing switch reads as off, so without this check an empty answer would confirm switching
  // previews off. The text 'true' is rejected too.
  const isKnown = typeof firstPresent(saved, 'previews_enabled', 'previewsEnabled') === 'boolean'
  if (isKnown && collectionPreviewsEnabled(saved) === enabled) return saved
  throw unconfirmed('preview preference', 'previews_enabled', 'preview_preference_not_confirmed')
}

export async function saveCollectionRecordingEncoderSettings(
  settings: CollectionRecordingEncoderSettings,
): Promise<JsonObject> {
  const saved = asRecord(
    await api.saveRunSettings({
      recording_encoder_vcodec: settings.vcodec,
      recording_encoder_queue_maxsize: settings.queueMaxsize,
      recording_encoder_threads: settings.threads,
    }),
  )
  // Reading the answer through the same function makes equivalent forms compare equal, such as
  // "HEVC" with hevc or '120' with 120.
  const echo = collectionRecordingEncoderSettings(saved)
  const fields = [
    ['recording_encoder_vcodec', 'recordingEncoderVcodec', 'vcodec'],
    ['recording_encoder_queue_maxsize', 'recordingEncoderQueueMaxsize', 'queueMaxsize'],
    ['recording_encoder_threads', 'recordingEncoderThreads', 'threads'],
  ] as const
  // Automatic is also how a setting reads that the answer does not mention.
  const lost = fields.find(([name, alias]) => saved[name] === undefined && saved[alias] === undefined)
  const changed = fields.find(([, , setting]) => echo[setting] !== settings[setting])
  // A missing field is reported before a changed one, and both undefined means that all three
  // settings were confirmed.
  const [field] = lost ?? changed ?? []
  if (field) throw unconfirmed('encoder update', field, 'recording_encoder_update_not_confirmed')
  return saved
}

/**
 * Builds the error without throwing it, so that the throw stays visible to the type checker in
 * each save. The context carries the field and reason by which callers can tell the cases apart.
 */
function unconfirmed(subject: string, field: string, reason: string): ApiError {
  const path = '/api/setup'
  const message = `Backend did not confirm the collection ${subject}.`
  return unconfirmedError(path, message, null, { path, field, reason })
}
