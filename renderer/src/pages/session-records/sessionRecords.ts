/*
 * Filters remote sessions, counts why they ended and words their fields for display. The list uses
 * all three, while the timeline shares the time format. Reason tokens link the first two: the
 * value of an option is the exact end_reason that filterSessions later compares with.
 */
import type { RemoteTeleopSession } from '../../shared/api'
import type { Translator } from '../../shared/i18n'
import { dateAndTimeText } from '../../shared/records/recordTime'
import {
  clockDuration,
  controlModeLabel,
  sessionDisplayId,
  sessionEndIsError,
  sessionEndReasonKey,
  sessionEndReasonTokens,
  sessionOperator,
  sessionSeconds,
} from '../../shared/remoteSession'

/** "all", "error" for every fault, or the token of one reason. */
export type ReasonFilter = string

/**
 * A session must match the search by its display id or operator, and then the reason as well. A
 * search of nothing but spaces matches every session.
 */
export function filterSessions(
  sessions: readonly RemoteTeleopSession[],
  search: string,
  reason: ReasonFilter,
): RemoteTeleopSession[] {
  const wanted = search.trim().toLowerCase()
  return sessions.filter((session) => {
    const isFound = [sessionDisplayId(session), sessionOperator(session)].some((text) =>
      text.toLowerCase().includes(wanted),
    )
    if (!isFound || reason === 'all') return isFound
    return reason === 'error' ? sessionEndIsError(session.end_reason) : session.end_reason === reason
  })
}

export interface SessionReasonOption {
  value: string
  label: string
  count: number
}

/** Why sessions have ended here so far, in the usual order; reasons that nobody knows come last. */
export function sessionReasonOptions(
  sessions: readonly RemoteTeleopSession[],
  canonicalOrder: readonly string[],
  labelOf: (reason: string) => string,
): SessionReasonOption[] {
  // Keyed by the untrimmed token, because the filter compares the raw end_reason; trimming here
  // only detects blank ones. Open sessions are not counted.
  const counts = new Map<string, number>()
  for (const { ended_at, end_reason } of sessions) {
    if (ended_at && end_reason?.trim()) counts.set(end_reason, (counts.get(end_reason) ?? 0) + 1)
  }
  const known = canonicalOrder.filter((reason) => counts.has(reason))
  // A Map keeps insertion order, so unknown reasons follow in the order in which they first occur.
  const unknown = [...counts.keys()].filter((reason) => !canonicalOrder.includes(reason))
  return [...known, ...unknown].map((value) => ({ value, label: labelOf(value), count: counts.get(value) ?? 0 }))
}

export const reasonFilterOptions = (sessions: readonly RemoteTeleopSession[], t: Translator) =>
  sessionReasonOptions(sessions, sessionEndReasonTokens, (reason) => t(sessionEndReasonKey(reason)))

/**
 * A missing time becomes '—', while a text that is no date, such as 'long ago', is shown as it
 * stands.
 */
export function sessionTimeText(value: string | null | undefined): string {
  if (!value) return '—'
  const time = new Date(value)
  return Number.isNaN(time.getTime()) ? value : dateAndTimeText(time)
}

/** What the list and the details tell of a session alike. */
export function sessionTexts(session: RemoteTeleopSession, t: Translator) {
  const seconds = sessionSeconds(session)
  // Only an ended session can be an error. Without ended_at it reads as active with the tone
  // 'warn', whatever its end_reason says.
  const isError = Boolean(session.ended_at) && sessionEndIsError(session.end_reason)
  const ended = isError ? 'remote.sessions.reason.error' : 'remote.sessions.status.ended'
  return {
    id: sessionDisplayId(session),
    operator: sessionOperator(session) || '—',
    method: controlModeLabel(session.control_mode, t) || '—',
    started: sessionTimeText(session.started_at),
    ended: sessionTimeText(session.ended_at),
    duration: seconds === null ? '—' : clockDuration(seconds),
    reason: session.end_reason ? t(sessionEndReasonKey(session.end_reason)) : '—',
    status: t(session.ended_at ? ended : 'remote.sessions.status.active'),
    tone: isError ? 'bad' : session.ended_at ? 'neutral' : 'warn',
  } as const
}
