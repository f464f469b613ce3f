import {
  type DeviceConnectionCandidate,
  deviceListItems,
  devicePortBindingCandidateProjections,
} from '../../../shared/device/bindingCandidates'
import {
  type DevicePortBindingRole,
  devicePortBindingTransport,
  nextDevicePortBindingRole,
} from '../../../shared/device/deviceGuide'
import { setupLeaderPort, setupRobotPort, setupRobotType } from '../../../shared/device/setup'
import type { Translator } from '../../../shared/i18n'
import type { JsonObject } from '../../../shared/records/record'

/** What the last scan found; null where nobody has looked yet. */
export interface ConnectionScan {
  serialPorts: readonly unknown[] | null
  canInterfaces: unknown
}

export interface ConnectionRow extends DeviceConnectionCandidate {
  /** The arm it is bound to, whether one is waiting for it, or neither. */
  state: DevicePortBindingRole | 'bindable' | 'other'
  /** Whether the last scan found it; a bound port is listed without that as well. */
  found: boolean
}

export interface ArmConnection {
  role: DevicePortBindingRole
  port: string
  /** Whether it is plugged in; "unseen" as long as nobody has looked, or while not all of it answers. */
  state: 'unbound' | 'unseen' | 'found' | 'missing'
}

export interface PortsStepViewModel {
  arms: ArmConnection[]
  /** The arm that the next port is bound to. */
  bindingRole: DevicePortBindingRole | null
  /** Every arm has its port. */
  complete: boolean
  /** An arm has lost its cable. */
  missing: boolean
  hint: ReturnType<typeof hintKey> | 'device.ports.boundMissing' | 'device.model.selectPrompt'
  canTransport: boolean
  rows: ConnectionRow[]
  /** What the last scan did not find for the arm whose turn it is. */
  nothingFound: 'device.can.adapterError' | 'device.ports.empty.title' | null
}

export function armRoles(followerOnly: boolean): DevicePortBindingRole[] {
  return followerOnly ? ['follower'] : ['leader', 'follower']
}

/** Which kinds of connection this project's arms have. */
export function armTransports(setup: JsonObject, followerOnly: boolean) {
  return new Set(armRoles(followerOnly).map((role) => devicePortBindingTransport(setupRobotType(setup), role)))
}

export function boundPort(setup: JsonObject, role: DevicePortBindingRole): string {
  return role === 'leader' ? setupLeaderPort(setup) : setupRobotPort(setup)
}

export function buildPortsStep(
  setup: JsonObject,
  followerOnly: boolean,
  scan: ConnectionScan,
  t: Translator,
): PortsStepViewModel {
  const transportOf = (role: DevicePortBindingRole) => devicePortBindingTransport(setupRobotType(setup), role)
  const transports = armTransports(setup, followerOnly)
  const bindingRole = nextDevicePortBindingRole(setup, { followerOnly })
  const canTransport = bindingRole ? transportOf(bindingRole) === 'can' : !transports.has('serial')
  const found = [...transports].flatMap((transport) => {
    const items = transport === 'can' ? deviceListItems(scan.canInterfaces, 'interfaces') : (scan.serialPorts ?? [])
    return devicePortBindingCandidateProjections(items, transport, t).map((row) => ({ ...row, found: true, transport }))
  })
  const arms = armRoles(followerOnly).map((role): ArmConnection => {
    const port = boundPort(setup, role)
    const transport = transportOf(role)
    if (!port) return { role, port, state: 'unbound' }
    if ((transport === 'can' ? scan.canInterfaces : scan.serialPorts) === null) return { role, port, state: 'unseen' }
    const row = found.find((candidate) => candidate.value === port && candidate.transport === transport)
    // A channel can be open while the arm behind it has no power.
    return { role, port, state: !row ? 'missing' : row.canBind && !row.statusHint ? 'found' : 'unseen' }
  })
  const rows = found
    .map(({ transport, ...row }): ConnectionRow | null => {
      const owner = arms.find(({ role, port }) => port === row.value && transportOf(role) === transport)
      if (owner) return { ...row, state: owner.role }
      if (!bindingRole) return { ...row, state: 'other' }
      // The leader's cable never fits the follower's CAN adapter, and the other way round.
      return transport === transportOf(bindingRole) ? { ...row, state: 'bindable' } : null
    })
    .filter((row) => row !== null)
  const boundElsewhere = arms
    .filter(({ port }) => port !== '' && !rows.some(({ value }) => value === port))
    .map(
      ({ role, port }): ConnectionRow => ({
        key: port,
        value: port,
        label: port,
        description: '',
        statusHint: '',
        detail: '',
        canBind: false,
        state: role,
        found: false,
      }),
    )

  const missing = arms.some(({ state }) => state === 'missing')
  const complete = arms.every(({ port }) => port !== '')
  // Before the first scan nobody knows whether there is one.
  const scanned = (canTransport ? scan.canInterfaces : scan.serialPorts) !== null
  const nothingToBind = bindingRole !== null && scanned && !rows.some(({ state }) => state === 'bindable')
  return {
    arms,
    bindingRole,
    complete,
    missing,
    hint: missing
      ? 'device.ports.boundMissing'
      : bindingRole || complete
        ? hintKey(bindingRole, followerOnly, canTransport)
        : 'device.model.selectPrompt',
    canTransport,
    rows: [...boundElsewhere, ...rows],
    nothingFound: nothingToBind ? (canTransport ? 'device.can.adapterError' : 'device.ports.empty.title') : null,
  }
}

function hintKey(role: DevicePortBindingRole | null, followerOnly: boolean, overCan: boolean) {
  if (!role) return 'device.ports.hint.complete'
  if (overCan) return 'device.ports.hint.canFollower'
  if (followerOnly) return 'device.ports.hint.followerOnly'
  return role === 'leader' ? 'device.ports.hint.leader' : 'device.ports.hint.follower'
}
