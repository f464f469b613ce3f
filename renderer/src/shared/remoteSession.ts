/*
 * Turns the backend's records of remote sessions into complete, typed ones and supplies what a
 * list of them shows: operator, duration, and the translation keys for end reason and control
 * mode. Records go through `remoteSessionList` first, which puts empty text where a field is
 * missing or of the wrong type. The later helpers rely on that and fall back with `||`. Nothing
 * here keeps state.
 */
import { isRecord, type JsonObject, type RemoteTeleopSession } from './api'
import type { Translator } from './i18n'
import { asRecord, str } from './records/record'

/** Why a session ended, in the order in which they are offered. */
const END_REASONS = {
  normal: 'remote.sessions.reason.normal',
  user: 'remote.sessions.reason.user',
  backend_shutdown: 'remote.sessions.reason.backendShutdown',
  camera_lost: 'remote.sessions.reason.cameraLost',
  arm_lost: 'remote.sessions.reason.armLost',
  channel_unreachable: 'remote.sessions.reason.channelUnreachable',
  channel_rejected: 'remote.sessions.reason.channelRejected',
  pairing_conflict: 'remote.sessions.reason.pairingConflict',
  setup_incomplete: 'remote.sessions.reason.setupIncomplete',
  device_join_failed: 'remote.sessions.reason.deviceJoinFailed',
  session_ready_timeout: 'remote.sessions.reason.sessionTimeout',
  signaling_unreachable: 'remote.sessions.reason.signalingUnreachable',
  webrtc_failed: 'remote.sessions.reason.webrtcFailed',
  media_nego_failed: 'remote.sessions.reason.mediaNegoFailed',
} as const
/**
 * Takes its order from the object above, so moving an entry there moves it here too.
 */
export const sessionEndReasonTokens: readonly string[] = Object.keys(END_REASONS)

/** How the other side steers: its control cards carry these names, whatever device is used. */
const CONTROL_MODES = {
  keyboard: 'remote.controlMode.keyboard',
  mouse: 'remote.controlMode.mouse',
  leader: 'remote.controlMode.leader',
  drag: 'remote.controlMode.drag',
} as const

/**
 * `Object.hasOwn` keeps inherited names out: with `in`, a token such as "toString" would pass as a
 * known word.
 */
const isOneOf = <Words extends object>(words: Words, token: unknown): token is keyof Words =>
  typeof token === 'string' && Object.hasOwn(words, token)

/**
 * A reason outside the table still gets a label, the unknown one, while `sessionEndIsError` counts
 * it as a fault.
 */
export const sessionEndReasonKey = (reason: unknown) =>
  isOneOf(END_REASONS, reason) ? END_REASONS[reason] : 'remote.sessions.reason.unknown'

/**
 * Case does not matter here: "Mouse" finds the entry `mouse`. End reasons, in contrast, must match
 * exactly.
 */
export function controlModeLabelKey(value: unknown) {
  const mode = typeof value === 'string' ? value.toLowerCase() : value
  return isOneOf(CONTROL_MODES, mode) ? CONTROL_MODES[mode] : 'remote.controlMode.unknown'
}

/** Whether a fault ended the session, and not a person or a restart. */
export const sessionEndIsError = (reason: unknown) =>
  typeof reason === 'string' && !['', 'normal', 'user', 'backend_shutdown'].includes(reason)

/**
 * An answer without a list gives an empty list, and entries that are no objects are dropped.
 */
export function remoteSessionList(answer: unknown): RemoteTeleopSession[] {
  const { sessions } = asRecord(answer)
  return Array.isArray(sessions) ? sessions.filter(isRecord).map(readSession) : []
}

/** One damaged record must not take the others with it. */
function readSession(session: JsonObject): RemoteTeleopSession {
  // Numbers are not turned into text here: a `device_id` of 7 reads as empty. Events are read more
  // leniently, by `str`.
  const text = (name: keyof RemoteTeleopSession) => {
    const value = session[name]
    return typeof value === 'string' ? value : ''
  }
  return {
    session_id: text('session_id'),
    edge_session_id: text('edge_session_id'),
    device_id: text('device_id'),
    started_at: text('started_at'),
    ended_at: text('ended_at') || null,
    end_reason: text('end_reason'),
    robot_type: text('robot_type'),
    operator_name: text('operator_name'),
    operator_email: text('operator_email'),
    control_mode: text('control_mode'),
    events: Array.isArray(session.events) ? session.events.filter(isRecord).map(readEvent) : [],
  }
}

/**
 * A missing detail becomes empty text and not the dash that `str` would otherwise give.
 */
const readEvent = ({ at, event, detail }: JsonObject) => ({
  at: str(at, ''),
  event: str(event, ''),
  detail: str(detail, ''),
})

/** The room's id, which the remote operator sees too. */
export const sessionDisplayId = (session: RemoteTeleopSession) => session.edge_session_id || session.session_id

/**
 * The name is empty text when it is missing, so `??` would never get as far as the email.
 */
export const sessionOperator = (session: RemoteTeleopSession) => session.operator_name || session.operator_email || ''

/**
 * No mode at all shows nothing; a mode that is filled in but not known shows the label for
 * unknown.
 */
export const controlModeLabel = (mode: unknown, t: Translator) => (str(mode, '') ? t(controlModeLabelKey(mode)) : '')

/** Whole seconds; null while the session is open, and for times that cannot be. */
export function sessionSeconds({ started_at, ended_at }: RemoteTeleopSession): number | null {
  // An open session parses as NaN, which fails the comparison below just as a negative span does.
  // A span of 1999 ms counts as 1 second.
  const milliseconds = Date.parse(ended_at ?? '') - Date.parse(started_at)
  return milliseconds >= 0 ? Math.floor(milliseconds / 1000) : null
}

/** 04:05, and from one hour on 01:04:05. */
export function clockDuration(seconds: number): string {
  // Minutes wrap at 60 because the hours get a part of their own: 3845 seconds give 4 and 5, then
  // 1 in front, hence 01:04:05. Expects whole seconds of at least 0.
  const parts = [Math.floor(seconds / 60) % 60, seconds % 60]
  if (seconds >= 3600) parts.unshift(Math.floor(seconds / 3600))
  return parts.map((part) => String(part).padStart(2, '0')).join(':')
}
