/*
 * Turns the last known arm status, the control record and a few flags into the badge, rows and
 * joint list that the arm section shows. The work is pure: the clock and the translator come in
 * with the facts, and nothing is fetched or kept. First it settles whether the arm is connected
 * and faulted, then armBadge picks the badge, whose label can also serve as the state text.
 * Without any status, the fault and link rows show a dash.
 */
import { formatRobotTypeLabel } from '../../shared/device/profiles'
import type { Translator } from '../../shared/i18n'
import { asRecord, type JsonObject, num, str } from '../../shared/records/record'
import { controlModeLabel } from '../../shared/remoteSession'
import { isArmFaulted } from './openingObstacle'
import { commandAgeText } from './remoteSessionViewModel'

export interface RemoteArmSectionViewModel {
  badgeLabel: string
  badgeTone: 'connected' | 'ready' | 'muted'
  faulted: boolean
  rows: { key: string; label: string; value: string }[]
  joints: { key: string; name: string; angle: string }[]
}

interface Facts {
  armStatus: JsonObject | null
  control: JsonObject | null
  serviceOn: boolean
  live: boolean
  /** Nobody has answered for the arm for a while. */
  stale: boolean
  now: number
  t: Translator
}

export function buildRemoteArmSectionViewModel(facts: Facts): RemoteArmSectionViewModel {
  const { armStatus, control, serviceOn, live, stale, now, t } = facts
  const status = armStatus ?? {}
  // Only a literal true counts; a missing or oddly typed field reads as not connected.
  const connected = status.connected === true
  const faulted = isArmFaulted(status)
  // Nobody may read "Normal" of an arm that nobody has heard of.
  const ifHeard = (value: string) => (armStatus ? value : '—')
  const badge = armBadge(serviceOn, live && connected, t)
  // A disconnected arm has no mode worth showing, so the badge label stands in; stale replaces
  // either one in the row below.
  const state = connected ? str(status.mode, 'idle') : badge.badgeLabel
  // Joints of a disconnected arm are dropped, since their angles would be old.
  const joints = connected && Array.isArray(status.joints) ? status.joints.map(asRecord) : []
  return {
    ...badge,
    faulted,
    rows: [
      { key: 'type', label: t('remote.arm.type'), value: formatRobotTypeLabel(status.robot_type) },
      { key: 'state', label: t('remote.arm.state'), value: stale ? t('remote.arm.stale') : state },
      {
        key: 'estop',
        label: t('remote.arm.estop'),
        value: ifHeard(t(faulted ? 'remote.arm.fault' : 'remote.arm.normal')),
      },
      {
        key: 'source',
        label: t('remote.arm.controlSource'),
        value: t(live ? 'remote.session.webId' : 'remote.arm.none'),
      },
      {
        key: 'controlMode',
        label: t('remote.arm.controlMode'),
        value: controlModeLabel(control?.controlMode, t) || t('remote.arm.none'),
      },
      {
        key: 'link',
        label: t('remote.arm.link'),
        value: ifHeard(t(connected ? 'remote.arm.linkStable' : 'remote.arm.linkDown')),
      },
      { key: 'lastCommand', label: t('remote.arm.lastCommand'), value: lastCommandText(status.last_command, now, t) },
    ],
    joints: joints.map(({ name, position }, index) => ({
      key: str(name, `j${index}`),
      name: str(name, `J${index + 1}`).toUpperCase(),
      angle: `${num(position).toFixed(1)}°`,
    })),
  }
}

function armBadge(serviceOn: boolean, driven: boolean, t: Translator) {
  // Being driven outweighs a service that is off: false and true pass this test by and get the
  // online badge.
  if (!serviceOn && !driven) return { badgeLabel: t('remote.arm.notReady'), badgeTone: 'muted' } as const
  if (driven) return { badgeLabel: t('remote.arm.online'), badgeTone: 'connected' } as const
  return { badgeLabel: t('remote.arm.ready'), badgeTone: 'ready' } as const
}

function lastCommandText(command: unknown, now: number, t: Translator): string {
  const { type, at } = asRecord(command)
  // The age depends on the type: without one, a bare time still ends as a dash.
  return [str(type, ''), str(type, '') && commandAgeText(at, now, t)].filter(Boolean).join(' · ') || '—'
}
