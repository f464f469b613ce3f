import type { RemoteTeleopSession } from '../../shared/api'
import type { Translator } from '../../shared/i18n'
import { sessionEndIsError, sessionEndReasonKey } from '../../shared/remoteSession'
import type { ArmRole } from './armPresence'

export type EndedSession = Pick<RemoteTeleopSession, 'session_id' | 'ended_at' | 'end_reason'>

export const sessionWasInterrupted = ({ ended_at, end_reason }: EndedSession) =>
  Boolean(ended_at) && sessionEndIsError(end_reason)

/** The sessions that were open when last looked at and have been ended by a fault since. History is no news. */
export function newlyInterruptedSessions<Session extends EndedSession>(
  previous: readonly EndedSession[],
  current: readonly Session[],
  announced: ReadonlySet<string>,
): Session[] {
  const wereOpen = new Set(previous.filter(({ ended_at }) => !ended_at).map(({ session_id }) => session_id))
  return current.filter(
    (session) =>
      sessionWasInterrupted(session) && wereOpen.has(session.session_id) && !announced.has(session.session_id),
  )
}

/** The whole service ends with its hardware. After any other fault it may stay open for the next operator. */
export const isHardwareLoss = (endReason: unknown) => endReason === 'camera_lost' || endReason === 'arm_lost'

export function interruptionText(endReason: unknown, serviceIsOpen: boolean, t: Translator): string {
  if (endReason === 'camera_lost') return t('remote.session.interrupted.cameraLost')
  if (endReason === 'arm_lost') return t('remote.session.interrupted.armLost')
  if (serviceIsOpen) return `${t('remote.sessions.event.ended')} (${t(sessionEndReasonKey(endReason))})`
  return t('remote.session.interrupted.generic', { reason: t(sessionEndReasonKey(endReason)) })
}

export const idleWatchLostKey = (missing: readonly ArmRole[]) =>
  missing.includes('follower') ? 'remote.session.idleWatch.armLost' : 'remote.session.idleWatch.leaderLost'
