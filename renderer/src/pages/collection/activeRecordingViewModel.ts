import { collectionRecordingStatus } from '../../shared/arms/recording'
import type { TranslationKey, Translator } from '../../shared/i18n'
import { asRecord, firstPresent, type JsonObject, str } from '../../shared/records/record'
import { firstOptionalNumber } from './collectionRecords'

const PHASE_ALIASES = new Map([
  ['recording', 'record'],
  ['resting', 'rest'],
  ['rerecording', 'rerecord'],
])

export function collectionRecordingPhase(recording: JsonObject): string {
  const phase = str(recording.phase, '').toLowerCase()
  return PHASE_ALIASES.get(phase) ?? phase
}

export function collectionRecordingCanAdvance(recording: JsonObject): boolean {
  return ['record', 'rest', 'rerecord'].includes(currentStage(recording))
}

export function collectionRecordingCanRerecord(recording: JsonObject): boolean {
  return ['record', 'rest'].includes(currentStage(recording))
}

/** The phase, as long as it means anything: a recording that is being stopped may keep the one it was in. */
function currentStage(recording: JsonObject): string {
  return collectionRecordingStatus(recording) === 'stopping' ? 'stopping' : collectionRecordingPhase(recording)
}

/** Whether the phase ended before its time, as only a command makes it. Null when the backend tells no times. */
export function collectionPhaseWasCut(before: JsonObject, after: JsonObject | null): boolean | null {
  const end = phaseEnd(before)
  const now = after && backendTime(after)
  return end && now ? now < end : null
}

export type RecordingControl = 'advance' | 'rerecord'

/**
 * What to say when a control has hit another phase than the one for which it was sent: that had just ended by itself, the
 * recorder took its time, or the browser sent it again because its connection broke.
 */
export function collectionControlAstray(name: RecordingControl, before: JsonObject, after: JsonObject | null) {
  if (!after || episodeNumber(before) === episodeNumber(after)) return null
  if (name === 'rerecord') return collectionPhaseWasCut(before, after) === false ? 'collection.control.missed' : null
  // An episode has begun before all was put back, or was saved with nothing in it.
  const isSkipped = collectionRecordingCanRerecord(before) && currentStage(before) === currentStage(after)
  return isSkipped ? 'collection.control.skipped' : null
}

const phaseEnd = (recording: JsonObject) => firstOptionalNumber(recording, 'phase_ends_at_ms', 'phaseEndsAtMs')

/** The backend's time when it wrote the record. */
export const backendTime = (recording: JsonObject) => firstOptionalNumber(recording, 'server_now_ms', 'serverNowMs')

const episodeNumber = (recording: JsonObject) => firstOptionalNumber(recording, 'current_episode', 'currentEpisode')

export function collectionRecordingFrameCount(recording: JsonObject): number | null {
  return firstOptionalNumber(recording, 'frame_count', 'frameCount')
}

type StatusKey = Extract<TranslationKey, `collection.status.${string}` | 'status.dampedHold'>

const ENDED = new Map<string, StatusKey>([
  ['failed', 'collection.status.failed'],
  ['error', 'collection.status.failed'],
  ['completed', 'collection.status.completed'],
  ['stopped', 'collection.status.stopped'],
])
const HELD = new Map<string, StatusKey>([['damped_hold', 'status.dampedHold']])
const CHANGING = new Map<string, StatusKey>([
  ['starting', 'collection.status.preparing'],
  ['preparing', 'collection.status.preparing'],
  ['stopping', 'collection.status.stopping'],
])
const PHASES = new Map<string, StatusKey>([
  ['preparing', 'collection.status.preparing'],
  ['record', 'collection.status.recording'],
  ['rest', 'collection.status.rest'],
  ['rerecord', 'collection.status.rerecording'],
  ['transitioning', 'collection.status.transitioning'],
  ['saving', 'collection.status.saving'],
  ['finalizing', 'collection.status.finalizing'],
])

/** How a recording ends outranks its phase, and every phase outranks a plain "running". */
export function collectionRecordingStatusKey(status: string, phase: string): StatusKey {
  return (
    ENDED.get(status) ??
    HELD.get(status) ??
    HELD.get(phase) ??
    CHANGING.get(status) ??
    PHASES.get(phase) ??
    (status === 'running' ? 'collection.status.running' : 'collection.status.idle')
  )
}

type StageKey = Extract<TranslationKey, `collection.stage.${string}` | 'collection.finalizing.description'>

/** What the operator does now, and what comes next. */
const STAGE_TEXTS = new Map<string, { guidance?: StageKey; next?: StageKey }>([
  ['preparing', {}],
  ['record', { next: 'collection.stage.next.rest' }],
  ['rerecord', { next: 'collection.stage.next.rest' }],
  ['rest', { guidance: 'collection.stage.guidance.rest', next: 'collection.stage.next.record' }],
  ['transitioning', { guidance: 'collection.stage.guidance.transitioning', next: 'collection.stage.next.record' }],
  ['saving', { guidance: 'collection.stage.guidance.saving' }],
  ['finalizing', { guidance: 'collection.stage.guidance.finalizing' }],
  ['stopping', { next: 'collection.finalizing.description' }],
  ['damped_hold', {}],
])

function collectionRecordingQuality(level: unknown) {
  switch (str(level, '').toLowerCase()) {
    case 'green':
    case 'good':
    case 'ok':
      return { tone: 'good', key: 'collection.quality.good' } as const
    case 'orange':
      return { tone: 'warn', key: 'collection.quality.orange' } as const
    case 'yellow':
    case 'warning':
    case 'warn':
      return { tone: 'warn', key: 'collection.quality.warn' } as const
    case 'red':
    case 'bad':
    case 'error':
      return { tone: 'bad', key: 'collection.quality.bad' } as const
    default:
      return { tone: 'neutral', key: 'collection.quality.pending' } as const
  }
}

/** Seconds, or null in a phase without an end that is known. `now` is the backend's time. */
function recordingPhaseRemainingSeconds(recording: JsonObject, now: number): number | null {
  if (!['record', 'rest'].includes(currentStage(recording))) return null
  const end = phaseEnd(recording)
  // The record can be newer than the last tick of the clock, and the clock be late by the way from the backend.
  if (end !== null && end > 0) return Math.max(0, (end - Math.max(now, backendTime(recording) ?? 0)) / 1000)
  return firstOptionalNumber(
    recording,
    ...['phase_remaining_s', 'phaseRemainingS', 'remaining_s', 'remainingS', 'remaining_seconds'],
  )
}

/** A recording under way, as its stage shows it. `now` is the backend's time in milliseconds. */
export function buildActiveCollectionRecordingView(recording: JsonObject, now: number, t: Translator) {
  const stage = currentStage(recording)
  const { guidance, next } = STAGE_TEXTS.get(stage) ?? { guidance: 'collection.stage.guidance.preparing' }
  const remainingSeconds = recordingPhaseRemainingSeconds(recording, now)
  const unknown = t('common.unknown')
  const quality = asRecord(firstPresent(recording, 'recording_quality', 'recordingQuality'))
  const { tone, key } = collectionRecordingQuality(quality.level)
  const measured = (write: (value: number) => string, ...names: string[]) => {
    const value = firstPresent(quality, ...names)
    const number = value === undefined || value === '' || typeof value === 'object' ? Number.NaN : Number(value)
    return Number.isFinite(number) ? write(number) : unknown
  }
  const oneDecimal = (value: number) => (Math.round(value * 10) / 10).toFixed(1)
  return {
    stage,
    statusLabel: t(
      collectionRecordingStatusKey(collectionRecordingStatus(recording), collectionRecordingPhase(recording)),
    ),
    guidance: guidance ? t(guidance) : '',
    nextStep: next ? t(next) : '',
    episode: episodeNumber(recording) ?? unknown,
    episodes:
      firstOptionalNumber(
        recording,
        ...['total_episodes', 'totalEpisodes', 'num_episodes', 'numEpisodes', 'episode_count', 'episodeCount'],
      ) ?? unknown,
    countdownVisible: stage === 'record' || stage === 'rest',
    remaining: remainingSeconds === null ? unknown : `${Math.ceil(remainingSeconds)}s`,
    nearEnd: stage === 'record' && remainingSeconds !== null && remainingSeconds <= 3,
    canAdvance: collectionRecordingCanAdvance(recording),
    canRerecord: collectionRecordingCanRerecord(recording),
    quality: {
      tone,
      label: t('collection.quality.label', { quality: t(key) }),
      frames: collectionRecordingFrameCount(recording) ?? unknown,
      actualFps: measured(oneDecimal, 'actual_fps', 'actualFps'),
      targetFps: measured(oneDecimal, 'target_fps', 'targetFps'),
      drop: measured((ratio) => `${Math.round(ratio * 100)}%`, 'drop_ratio', 'dropRatio'),
      latency: measured((age) => `${Math.round(age)}ms`, 'last_frame_age_ms', 'lastFrameAgeMs'),
    },
  }
}
