/*
 * Words remote sessions and the state of the remote service for the workspace cards. The badge
 * function reduces four flags to one label; the row function joins the start, the duration and the
 * way a session ended. Both take the translator from the caller, but date order and the Chinese
 * duration depend on the global language, so the two must agree.
 */
import type { RemoteTeleopSession } from '../../shared/api'
import { ARM_TONES } from '../../shared/arms/armTones'
import { getLanguage, type Translator } from '../../shared/i18n'
import {
  clockDuration,
  sessionDisplayId,
  sessionEndIsError,
  sessionEndReasonKey,
  sessionSeconds,
} from '../../shared/remoteSession'
import type { RemoteOverview } from './useRemoteOverview'

type ServiceState = Pick<RemoteOverview, 'serviceOn' | 'connected' | 'controlling' | 'stopped'>

/** Whether anybody from afar can move the arm, in one word. */
export function remoteServiceBadge({ serviceOn, connected, controlling, stopped }: ServiceState, t: Translator) {
  // Has to come first: once the overview has stopped, the other flags can't be vouched for. With
  // the service off, `stopped` is passed over.
  if (stopped && serviceOn) return { label: t('common.unavailable'), tone: ARM_TONES.unknown } as const
  if (controlling) return { label: t('remote.session.stateControlling'), tone: ARM_TONES.live } as const
  if (connected) return { label: t('remote.status.badge.connected'), tone: ARM_TONES.live } as const
  if (serviceOn) return { label: t('remote.status.badge.ready'), tone: ARM_TONES.live } as const
  return { label: t('remote.status.badge.idle'), tone: ARM_TONES.rest } as const
}

/**
 * `now` decides what counts as today and can be fixed by a caller. A session without an end is
 * shown as active, whatever its `end_reason` says.
 */
export function buildRecentSessionRow(session: RemoteTeleopSession, t: Translator, now = new Date()) {
  const { session_id, started_at, ended_at, end_reason } = session
  return {
    key: session_id,
    sessionId: sessionDisplayId(session),
    operator: t('remote.session.operatorMasked'),
    when: `${startText(started_at, t, now)} · ${durationText(session)}`,
    statusLabel: t(ended_at ? sessionEndReasonKey(end_reason) : 'remote.sessions.status.active'),
    tone: !ended_at ? 'warn' : sessionEndIsError(end_reason) ? 'bad' : 'neutral',
  }
}

export type RecentSessionRow = ReturnType<typeof buildRecentSessionRow>

function startText(value: string, t: Translator, now: Date): string {
  const time = new Date(value)
  // An unreadable start is shown as it came: `once` stays `once`, and an empty one becomes a dash.
  if (Number.isNaN(time.getTime())) return value || '—'
  // `h23` keeps five past midnight at `00:05`.
  const clock = time.toLocaleTimeString('zh-CN', { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' })
  if (time.toDateString() === now.toDateString()) return `${t('remote.time.today')} ${clock}`
  // Only in French the day comes first.
  const locale = getLanguage() === 'fr' ? 'fr' : 'zh-CN'
  return `${time.toLocaleDateString(locale, { month: 'numeric', day: 'numeric' })} ${clock}`
}

function durationText(session: RemoteTeleopSession): string {
  const seconds = sessionSeconds(session)
  if (seconds === null) return '—'
  const duration = clockDuration(seconds)
  // 245 seconds turn from `04:05` into `04 分 05 秒`. `replace` changes just the first colon, which
  // suffices below an hour; 3723 seconds stay `01:02:03`.
  return getLanguage() === 'zh' && seconds < 3600 ? `${duration.replace(':', ' 分 ')} 秒` : duration
}
