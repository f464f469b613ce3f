/*
 * Simulates a handheld terminal at one fixed serial port. The whole connection is the port and
 * mode in world.terminal: connecting sets the port, disconnecting empties it, and each change
 * answers with the status worked out from both.
 */
import { armName, connectedPorts } from '../arms/bench'
import type { Call, Route } from '../http/operation'
import { oneOf, requiredText } from '../http/request-body'
import { BackendError } from '../world/backend-error'
import type { World } from '../world/world'

export const terminalRoutes: Route[] = [
  ['GET', '/api/fenn/ports', ({ world }) => ({ ports: terminalPorts(world) })],
  ['GET', '/api/fenn/status', terminalStatus],
  ['POST', '/api/fenn/connect', connectTerminal],
  ['POST', '/api/fenn/disconnect', disconnectTerminal],
  ['POST', '/api/fenn/mode', changeMode],
]

const TERMINAL_PORT = '/dev/ttyUSB9'

function terminalPorts(world: World) {
  // Leaves out ports such as can0, which are no device paths. The arms' ports are listed but
  // reserved, and connectTerminal refuses them.
  const arms = connectedPorts(world).filter(({ path }) => path.startsWith('/dev/'))
  return [
    ...arms.map(({ path }) => ({ path, display_name: armName(path), reserved: true })),
    { path: TERMINAL_PORT, display_name: 'Simulated Fenn Terminal', reserved: false },
  ]
}

function terminalStatus({ world }: Pick<Call, 'world'>) {
  const { port, mode } = world.terminal
  // The empty port is the only sign of being disconnected, so the screen and status follow from it
  // and cannot disagree with it.
  const connected = port !== ''
  const screen = connected ? { primary: 'Simulated', status: mode, footer: 'A: start · B: stop' } : null
  return { connected, port, mode, status: connected ? 'connected' : '', screen, error: null }
}

function connectTerminal(call: Call) {
  const path = requiredText(call.body, 'port')
  if (path !== TERMINAL_PORT) {
    throw new BackendError('setup.serial.connect_failed', 'There is no terminal at this port.')
  }
  call.world.terminal.port = path
  return terminalStatus(call)
}

function disconnectTerminal(call: Call) {
  // The mode is left alone, so a terminal that is connected again comes back in the mode it had.
  call.world.terminal.port = ''
  return terminalStatus(call)
}

function changeMode(call: Call) {
  if (!call.world.terminal.port) throw new BackendError('setup.serial.connect_failed', 'The terminal is not connected.')
  // An unknown mode throws before the assignment, and the old one stays.
  call.world.terminal.mode = oneOf(call.body, 'mode', ['model', 'dataset', 'jog'])
  return terminalStatus(call)
}
