/*
 * Turns one session record into the rows of its timeline: the connection, the control method if
 * known, each noted event, and the end. The rows are put together in that fixed order and are not
 * sorted by time.
 */
import type { RemoteTeleopSession } from '../../shared/api'
import type { Translator } from '../../shared/i18n'
import { controlModeLabel, sessionEndIsError, sessionEndReasonKey, sessionOperator } from '../../shared/remoteSession'
import { sessionTimeText } from './sessionRecords'

/**
 * The texts are already translated and the time formatted, so a row can be shown as it is.
 */
export interface TimelineRow {
  key: string
  time: string
  title: string
  description: string
  isError: boolean
}

const SESSION_EVENT_TITLE_KEYS: Readonly<
  Record<string, 'remote.sessions.event.cameraLost' | 'remote.sessions.event.armLost'>
> = {
  camera_lost: 'remote.sessions.event.cameraLost',
  arm_lost: 'remote.sessions.event.armLost',
}

/** From the first connection to the end, if there was one yet, with whatever the backend noted in between. */
export function buildTimeline(session: RemoteTeleopSession, t: Translator): TimelineRow[] {
  const { started_at, ended_at, end_reason, events } = session
  const operator = sessionOperator(session)
  const method = controlModeLabel(session.control_mode, t)
  const row = (key: string, at: string, title: string, description = '', isError = false): TimelineRow => ({
    key,
    time: sessionTimeText(at),
    title,
    description,
    isError,
  })

  const connected = row(
    'connected',
    events[0]?.at || started_at,
    t('remote.sessions.event.connected'),
    operator && t('remote.sessions.event.operatorConnected', { operator }),
  )
  const steered = row(
    'control',
    events.find(({ event }) => event !== 'connected')?.at || ended_at || started_at,
    t('remote.sessions.event.control'),
    t('remote.sessions.event.controlWith', { method }),
  )
  // 'connected' and 'disconnected' are left out, since the first and last rows tell of them. Any
  // other event counts as an error, and one without a title of its own shows its raw name.
  const losses = events.flatMap(({ at, event, detail }, index) => {
    if (event === 'connected' || event === 'disconnected') return []
    const title = Object.hasOwn(SESSION_EVENT_TITLE_KEYS, event) ? t(SESSION_EVENT_TITLE_KEYS[event]!) : event
    // The index keeps the keys apart when two events share a time.
    return row(`${at}-${index}`, at, title, detail, true)
  })
  const ended = row(
    'ended',
    ended_at ?? '',
    t('remote.sessions.event.ended'),
    t(sessionEndReasonKey(end_reason)),
    sessionEndIsError(end_reason),
  )
  return [connected, ...(method ? [steered] : []), ...losses, ...(ended_at ? [ended] : [])]
}
