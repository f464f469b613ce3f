/*
 * Reduces what is known of the remote service to one access state, and words that state as a
 * headline. remoteAccess weighs the facts in a fixed order, the first match winning;
 * buildRemoteHeadline then maps such a state to a tone, a title and a detail. Neither keeps
 * anything between calls.
 */
import { ARM_TONES, type ArmTone } from '../../shared/arms/armTones'
import type { Translator } from '../../shared/i18n'
import type { RemoteService } from './useRemoteService'

/** Who can move the arm now. */
export type RemoteAccess =
  'unread' | 'closed' | 'opening' | 'open' | 'joining' | 'connected' | 'controlling' | 'unreachable'

type Known = Pick<RemoteService, 'serviceOn' | 'unreachable' | 'live' | 'pending'>

export function remoteAccess({ serviceOn, unreachable, live, pending }: Known, armMoves: boolean): RemoteAccess {
  // Asked first, so somebody connected still shows while the service is stopping or unreachable.
  if (live) return armMoves ? 'controlling' : 'connected'
  if (unreachable) return 'unreachable'
  if (pending === 'joining') return 'joining'
  // Stands before the opening steps: a service already on with 'starting' still pending is open,
  // not opening.
  if (serviceOn) return 'open'
  if (pending === 'cameras' || pending === 'arm' || pending === 'starting') return 'opening'
  // Refreshing, ending and stopping have no state of their own and end here unless the service is
  // on; null means not yet known, which must not read as closed.
  return serviceOn === null ? 'unread' : 'closed'
}

export interface RemoteHeadline {
  tone: ArmTone
  title: string
  /** Who it is, or what it means. */
  detail: string
}

interface Facts {
  access: RemoteAccess
  pending: RemoteService['pending']
  operator: string
  t: Translator
}

/** The state in a few words, for reading from two metres. */
export function buildRemoteHeadline({ access, pending, operator, t }: Facts): RemoteHeadline {
  // Each RemoteAccess value has its case and there is no default, so a new value needs one here
  // too.
  switch (access) {
    case 'unread':
      return { tone: ARM_TONES.unknown, title: t('common.loading'), detail: '' }
    case 'closed':
      return { tone: ARM_TONES.rest, title: t('remote.status.badge.idle'), detail: t('remote.service.hint') }
    case 'opening':
      return { tone: ARM_TONES.live, title: t('status.preparing'), detail: openingStepText(pending, t) }
    case 'open':
      // From now on the arm may move at any moment.
      return { tone: ARM_TONES.live, title: t('remote.status.badge.ready'), detail: t('remote.session.waitTitle') }
    case 'joining':
      return { tone: ARM_TONES.live, title: t('remote.status.badge.connecting'), detail: '' }
    case 'connected':
      return { tone: ARM_TONES.live, title: t('remote.status.badge.connected'), detail: operator }
    case 'controlling':
      return { tone: ARM_TONES.live, title: t('remote.session.stateControlling'), detail: operator }
    case 'unreachable':
      return { tone: ARM_TONES.unknown, title: t('common.unavailable'), detail: t('remote.service.edgeUnreachable') }
  }
}

function openingStepText(pending: RemoteService['pending'], t: Translator): string {
  if (pending === 'cameras') return t('remote.overview.cameras')
  return pending === 'arm' ? t('remote.sessions.field.device') : t('remote.service.open')
}
