import type { ActionJob } from '../../shared/arms/actionJob'
import type { ActionRuntime } from '../../shared/arms/actionRuntime'
import { ARM_TONES, type ArmTone } from '../../shared/arms/armTones'
import type { Translator } from '../../shared/i18n'
import type { ActionReadinessKind } from './armReadiness'

interface StatusInput {
  /** Null until the backend has told it once. */
  runtime: ActionRuntime | null
  /** Whether the runtime was read just now. */
  confirmed: boolean
  loading: boolean
  /** An arm was at work before the page was loaded. */
  wasAtWork: boolean
  readiness: ActionReadinessKind
  setupDone: boolean
  startKind: 'recording' | 'playback' | null
  /** The arm records, or comes to rest after it. */
  recording: boolean
  job: ActionJob | null
  actionName: string
  t: Translator
}

export interface ActivityRuntimeStatusViewModel {
  tone: ArmTone
  title: string
  body: string
  /** What is played, and how far. */
  details: string[]
  starting: boolean
  /** Null when there is nothing to stop. */
  stopLabel: string | null
  offersRecheck: boolean
  offersSetup: boolean
  /** With a finished setup, a look at the arm solves more than another setup. */
  recheckFirst: boolean
}

const STATE_LABELS = {
  idle: 'activity.actions.state.idle',
  preparing: 'activity.actions.state.preparing',
  recording: 'activity.actions.state.recording',
  playing_back: 'activity.actions.state.playingBack',
  homing: 'activity.actions.state.homing',
  busy: 'status.running',
  stopping: 'activity.actions.state.stopping',
  damped_hold: 'activity.actions.state.dampedHold',
} as const

export function actionRuntimeStatusLabel(machineState: string, t: Translator): string {
  return machineState in STATE_LABELS ? t(STATE_LABELS[machineState as keyof typeof STATE_LABELS]) : machineState
}

/** What the operator is told of the arm, and what he can do about it. */
export function buildActivityRuntimeStatusViewModel(input: StatusInput): ActivityRuntimeStatusViewModel {
  const { runtime, confirmed, loading, wasAtWork, readiness, setupDone, startKind, t } = input
  const state = runtime?.machineState ?? 'idle'
  if (runtime?.dampedHold) {
    // Nothing is left to stop: a dialog asks for the release.
    const body = t('activity.actions.dampedHold.body')
    return { ...MOVING, tone: confirmed ? ARM_TONES.live : ARM_TONES.unknown, title: t('status.dampedHold'), body }
  }
  if (startKind) {
    return {
      ...MOVING,
      starting: true,
      title: t(`activity.actions.startup.${startKind}.title`),
      body: t(`activity.actions.startup.${startKind}.body`),
      stopLabel: t('activity.actions.stopCurrent'),
    }
  }
  if (runtime && state !== 'idle') {
    const title = actionRuntimeStatusLabel(state, t)
    if (!confirmed) {
      // What was seen last may not be true any more, so the stop stays within reach.
      const body = t('activity.actions.readiness.unavailable.body')
      return { ...MOVING, tone: ARM_TONES.unknown, title, body, stopLabel: t('activity.actions.stopCurrent') }
    }
    return { ...MOVING, title, ...workText(input, state), stopLabel: stopLabel(input, state) }
  }
  if (loading) {
    const stopLabel = !runtime && wasAtWork ? t('activity.actions.stopCurrent') : null
    return { ...RESTING, tone: ARM_TONES.unknown, title: t('common.loading'), stopLabel }
  }
  if (!runtime || !confirmed) {
    // Nobody knows whether the arm moves.
    return {
      ...MOVING,
      ...readinessText('unavailable', t),
      tone: ARM_TONES.unknown,
      stopLabel: t('activity.actions.stopPlayback'),
      offersRecheck: true,
    }
  }
  return {
    ...RESTING,
    ...readinessText(readiness, t),
    tone: READINESS_TONES[readiness],
    offersRecheck: true,
    offersSetup: readiness !== 'connected',
    recheckFirst: readiness !== 'connected' && setupDone,
  }
}

const readinessText = (kind: ActionReadinessKind, t: Translator) => ({
  title: t(`activity.actions.readiness.${kind}.title`),
  body: t(`activity.actions.readiness.${kind}.body`),
})

const READINESS_TONES = {
  connected: ARM_TONES.ready,
  disconnected: ARM_TONES.failed,
  unavailable: ARM_TONES.unknown,
  unknown: ARM_TONES.unknown,
} as const

const RESTING = {
  body: '',
  details: [] as string[],
  starting: false,
  stopLabel: null,
  offersRecheck: false,
  offersSetup: false,
  recheckFirst: false,
}
const MOVING = { ...RESTING, tone: ARM_TONES.live } as const

function stopLabel({ recording, t }: StatusInput, state: string) {
  // The button keeps its words and its width while its press takes effect.
  if (state === 'recording' || (recording && state === 'stopping')) return t('activity.actions.stopRecording')
  return t(state === 'playing_back' ? 'activity.actions.stopPlayback' : 'activity.actions.stopCurrent')
}

function workText({ job, actionName, recording, t }: StatusInput, state: string) {
  if (state === 'recording') return { body: t('activity.actions.recordingActiveHint') }
  if (recording && state === 'stopping') return { body: t('activity.actions.alert.recordStopSent') }
  if (state === 'homing') return { body: t('activity.actions.homingHint') }
  if (state !== 'playing_back') return { body: t('activity.actions.runtimeBusy') }
  const { mode = 'once' } = job ?? {}
  const name = `${t('activity.playback.statusPlaying')}「${actionName}」`
  return {
    body: t(`activity.playback.statusBody.${mode}`),
    details: [name, job ? playbackProgress(job, t) : ''].filter(Boolean),
  }
}

export function playbackProgress({ mode, remainingS, limitS, rounds }: ActionJob, t: Translator): string {
  const roundsText = `${t('activity.playback.rounds')} ${rounds}`
  if (mode === 'continuous') return roundsText
  if (mode !== 'timed' || remainingS === null) return ''
  const remaining = `${t('activity.playback.remaining')} ${Math.ceil(remainingS)}s`
  return `${remaining} / ${t('activity.playback.timeLimit')} ${limitS}s · ${roundsText}`
}
