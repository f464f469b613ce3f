/*
 * Builds the four cells that describe a remote session, along with the time wording they need. Two
 * units meet here: connectedAt and now are milliseconds, while the arm's last command carries
 * seconds, which commandAgeText reconciles. The arm section uses that same function, so both
 * places word an age alike.
 */
import type { Translator } from '../../shared/i18n'
import { asRecord, type JsonObject, str } from '../../shared/records/record'
import { dateAndTimeText } from '../../shared/records/recordTime'
import { clockDuration, controlModeLabel } from '../../shared/remoteSession'

export interface RemoteSessionCell {
  label: string
  main: string
  sub?: string
}

interface Facts {
  sessionId: string
  control: JsonObject | null
  armStatus: JsonObject | null
  controlling: boolean
  /** Milliseconds since the epoch. */
  connectedAt: number | null
  now: number
  t: Translator
}

export function remoteOperatorName(control: JsonObject | null, t: Translator): string {
  // An empty name falls through to the user id; the masked label is the fallback for the id.
  return str(control?.operatorName, '') || str(control?.operatorUserId, t('remote.session.operatorMasked'))
}

export function buildRemoteSessionCells(facts: Facts): RemoteSessionCell[] {
  const { sessionId, control, armStatus, controlling, connectedAt, now, t } = facts
  const age = commandAgeText(asRecord(armStatus?.last_command).at, now, t)
  // A connection time ahead of now counts as zero instead of negative. From 1000 to 66500 is 65.5
  // seconds, passed on as 65.
  const duration = clockDuration(connectedAt === null ? 0 : Math.max(0, Math.floor((now - connectedAt) / 1000)))
  return [
    {
      label: t('remote.session.operator'),
      main: remoteOperatorName(control, t),
      sub: sessionId.slice(0, 8) || '—',
    },
    {
      label: t('remote.session.controlMethod'),
      main: controlModeLabel(control?.controlMode, t) || '—',
      sub: controlling && age ? `${t('remote.arm.lastCommand')} ${age}` : undefined,
    },
    {
      label: t('remote.session.connectedAt'),
      main: connectedAt === null ? '—' : clockTimeText(connectedAt, now, t),
      sub: t('remote.session.durationShort', { duration }),
    },
    {
      label: t('remote.session.controlState'),
      main: t(controlling ? 'remote.session.stateControlling' : 'remote.status.badge.connected'),
      // An agent that keeps silent names no session, and nobody knows how its link is.
      sub: sessionId ? t('remote.session.linkOk') : undefined,
    },
  ]
}

function clockTimeText(time: number, now: number, t: Translator): string {
  const date = new Date(time)
  // Compares local calendar days, not elapsed time: at 00:01, a session begun at 23:59 already
  // shows its date.
  if (date.toDateString() !== new Date(now).toDateString()) return dateAndTimeText(date)
  const clock = [date.getHours(), date.getMinutes()].map((part) => String(part).padStart(2, '0')).join(':')
  return `${t('remote.time.today')} ${clock}`
}

/** How long ago the arm was last told to move, in seconds since the epoch; empty when nobody knows. */
export function commandAgeText(at: unknown, now: number, t: Translator): string {
  // Also turns away NaN, zero and negative numbers, so callers can test the result for emptiness.
  if (typeof at !== 'number' || !(at > 0 && at < Number.POSITIVE_INFINITY)) return ''
  // A command stamped slightly in the future becomes 0 and reads as just now.
  const seconds = Math.max(0, Math.floor(now / 1000 - at))
  if (seconds < 10) return t('remote.time.justNow')
  if (seconds < 3600) return t('remote.time.minutesAgo', { n: Math.floor(seconds / 60) })
  // Units round down: 7199 seconds is still 1 hour, and 200000 seconds is 2 days.
  if (seconds < 86_400) return t('remote.time.hoursAgo', { n: Math.floor(seconds / 3600) })
  return t('remote.time.daysAgo', { n: Math.floor(seconds / 86_400) })
}
