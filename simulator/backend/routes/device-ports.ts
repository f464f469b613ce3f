/*
 * Lists the serial ports and CAN channels of the simulated bench and checks the servos behind
 * them. The listing handlers work out their answers from the world at each call and keep nothing.
 * isCanChannel splits the connected paths in two, so a path shows up either as a serial port or as
 * a CAN channel, and the channels are listed under the condition that the driver is loaded.
 * checkServos is the one handler here that writes: it stores a finished check in the active setup,
 * under the role of the arm.
 */
import {
  answeringServos,
  armName,
  BENCH_PLATFORM,
  connectedPorts,
  isCanChannel,
  refuseWhileArmsAreBusy,
  servosOf,
} from '../arms/bench'
import { activeSetup } from '../arms/setup'
import type { Call, Route } from '../http/operation'
import { oneOf, requiredText } from '../http/request-body'
import { BackendError, invalidRequest } from '../world/backend-error'
import type { World } from '../world/world'

export const devicePortRoutes: Route[] = [
  ['GET', '/api/setup/serial-ports', getSerialPorts],
  ['GET', '/api/setup/can-runtime', getCanRuntime],
  ['GET', '/api/setup/can-interfaces', getCanInterfaces],
  ['POST', '/api/setup/can-interfaces/ensure', ensureCanInterface],
  ['POST', '/api/setup/servo-check', checkServos],
]

function getSerialPorts({ world }: Call) {
  return connectedPorts(world)
    .filter(({ path }) => !isCanChannel(path))
    .map(({ path }) => ({ path, display_name: armName(path), description: path }))
}

function getCanRuntime({ world }: Call) {
  return { platform: BENCH_PLATFORM, pcan_basic_loadable: world.canDriver === 'loaded' }
}

function getCanInterfaces({ world }: Call) {
  // Without the driver the list is empty even if an adapter is connected, and the reason tells the
  // page why.
  const isLoaded = world.canDriver === 'loaded'
  return {
    platform: BENCH_PLATFORM,
    diagnostics: { reason: isLoaded ? '' : 'pcan_runtime_missing' },
    interfaces: isLoaded ? canChannels(world).map((channel) => canInterface(world, channel)) : [],
  }
}

const canChannels = (world: World) =>
  connectedPorts(world)
    .map(({ path }) => path)
    .filter(isCanChannel)

function canInterface(world: World, channel: string) {
  // With 5 of 6 expected servos answering, the status is "partial" and verified is false; with 6
  // of 6 it is "ok" and true.
  const motors = answeringServos(world, channel).length
  const expected = servosOf(channel).length
  return {
    channel,
    display_name: armName(channel),
    status: motors < expected ? 'partial' : 'ok',
    // The channel is open whether or not the servos have power.
    responsive: true,
    verified: motors === expected,
    motor_count: motors,
    expected_motor_count: expected,
    operstate: 'up',
    detail: `${motors} of ${expected} servos answer`,
  }
}

/**
 * Opens nothing: it confirms that the driver is loaded and the channel is connected. The driver is
 * looked at first, so a missing driver is reported as such and not as a missing channel.
 */
function ensureCanInterface({ world, body }: Call) {
  const channel = requiredText(body, 'channel')
  if (world.canDriver === 'missing') {
    throw new BackendError('device.can.runtime_missing', 'The driver of the CAN adapter is missing.')
  }
  if (!canChannels(world).includes(channel)) {
    throw new BackendError('device.can.connection_failed', 'The CAN channel is not there.')
  }
  return { channel, platform: BENCH_PLATFORM, reason: '', operstate: 'up', can_state: 'ERROR-ACTIVE' }
}

/** Asks one servo, or keeps what the page found out about all of an arm's. */
function checkServos(call: Call) {
  const { world, body, now } = call
  const role = oneOf(body, 'role', ['leader', 'follower'])
  const setup = activeSetup(world)
  // An unbound port is an empty text, so the check below refuses it just like a missing setup.
  const path = role === 'leader' ? setup?.leader_port : setup?.robot_port
  if (!setup || !path) throw new BackendError('device.serial.not_found', 'No port is bound to this arm.')

  // A list sent along is stored without asking a servo, so this branch returns before the arms'
  // other work, the access and the connection matter.
  if (body.servos !== undefined) {
    const check = { checked_at: new Date(now).toISOString(), servos: readServos(body.servos) }
    setup[`${role}_servo_check`] = check
    return check
  }
  refuseWhileArmsAreBusy(call)
  if (world.deviceAccess === 'denied') {
    throw new BackendError('setup.serial.permission', 'The system does not allow the use of this port.')
  }
  if (!connectedPorts(world).some((port) => port.path === path)) {
    throw new BackendError('setup.serial.connect_failed', 'Nothing is connected to this port.')
  }
  if (!Number.isInteger(body.motor_id)) throw invalidRequest('"motor_id" must be a whole number.')
  // The comparison is strict, which is why a motor_id such as "3" is refused above instead of
  // being reported as silent.
  return { responded: answeringServos(world, path).includes(body.motor_id as number) }
}

function readServos(value: unknown) {
  if (!Array.isArray(value)) throw invalidRequest('"servos" must be a list.')
  return value.map((servo: unknown) => {
    // Object() turns null into an empty object, so a null entry fails the field check below
    // instead of breaking the destructuring. Fields besides these three are dropped.
    const { id, name, responded } = Object(servo)
    if (!Number.isInteger(id) || typeof name !== 'string' || typeof responded !== 'boolean') {
      throw invalidRequest('Each servo needs "id", "name" and "responded".')
    }
    return { id, name, responded }
  })
}
