import { api } from '../../shared/api'
import {
  boundSerialPortMissingAfterScan,
  type DevicePortBindingRole,
  devicePortBindingTransport,
} from '../../shared/device/deviceGuide'
import { type SetupRecord, setupLeaderPort, setupRobotPort, setupRobotType } from '../../shared/device/setup'
import { asRecord } from '../../shared/records/record'

export type ArmRole = DevicePortBindingRole

export interface ArmPresence {
  /** The arms that were looked for and are not there. */
  missing: ArmRole[]
  /** At least one could not be looked for: that says nothing about it. */
  unknown: boolean
}

const NOTHING_MISSING: ArmPresence = { missing: [], unknown: false }
const UNKNOWN: ArmPresence = { missing: [], unknown: true }

/** The arms that have a place where they should be plugged in. */
export function armRolesForSetup(setup: SetupRecord): ArmRole[] {
  const roles: ArmRole[] = []
  if (setupRobotPort(setup)) roles.push('follower')
  if (setupLeaderPort(setup)) roles.push('leader')
  return roles
}

const transport = (setup: SetupRecord, role: ArmRole) => devicePortBindingTransport(setupRobotType(setup), role)

/** The scan lists real devices, so an empty one is an answer; null stands for a scan that failed. */
export function serialArmPresence(
  setup: SetupRecord,
  roles: readonly ArmRole[],
  ports: readonly unknown[] | null,
): ArmPresence {
  const serial = roles.filter((role) => transport(setup, role) === 'serial')
  if (!ports) return serial.some((role) => armRolesForSetup(setup).includes(role)) ? UNKNOWN : NOTHING_MISSING
  return { missing: serial.filter((role) => boundSerialPortMissingAfterScan(ports, setup, role)), unknown: false }
}

/** The backend guesses at the channels' names: one that is not listed, or was not asked, says nothing. */
export function canArmPresence(setup: SetupRecord, interfaces: readonly unknown[] | null): ArmPresence {
  const channel = setupRobotPort(setup)
  if (!channel) return NOTHING_MISSING
  const { responsive, verified } = asRecord(interfaces?.find((candidate) => asRecord(candidate).channel === channel))
  if (responsive === false || verified === false) return { missing: ['follower'], unknown: false }
  return responsive === true || verified === true ? NOTHING_MISSING : UNKNOWN
}

export function combineArmPresence(verdicts: readonly ArmPresence[]): ArmPresence {
  return {
    missing: [...new Set(verdicts.flatMap(({ missing }) => missing))],
    unknown: verdicts.some(({ unknown }) => unknown),
  }
}

/** Looks whether the arms are plugged in, without touching them. Never fails. */
export async function checkArmPresence(setup: SetupRecord): Promise<ArmPresence> {
  const roles = armRolesForSetup(setup)
  const uses = (wanted: 'serial' | 'can') => roles.some((role) => transport(setup, role) === wanted)
  return combineArmPresence(
    await Promise.all([
      uses('serial')
        ? scan(api.getSerialPorts).then((ports) => serialArmPresence(setup, roles, ports))
        : NOTHING_MISSING,
      uses('can') ? scan(scanCanInterfaces).then((found) => canArmPresence(setup, found)) : NOTHING_MISSING,
    ]),
  )
}

const scanCanInterfaces = async () => asRecord(await api.getCanInterfaces({ force: true })).interfaces

const scan = (read: () => Promise<unknown>): Promise<unknown[] | null> =>
  read().then(
    (found) => (Array.isArray(found) ? found : []),
    () => null,
  )
