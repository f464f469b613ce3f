import type { Call } from '../http/operation'
import { BackendError } from '../world/backend-error'
import { armsTask } from '../world/tasks'
import type { World } from '../world/world'

interface Arm {
  name: string
  /** The identifiers of its servos. */
  servos: number[]
}

const servos = (first: number, last: number) => Array.from({ length: last - first + 1 }, (_, index) => first + index)

/** The virtual arms, by where they are plugged in. */
const ARMS = new Map<string, Arm>([
  ['/dev/ttyACM0', { name: 'Simulated SO follower', servos: servos(1, 6) }],
  ['/dev/ttyACM1', { name: 'Simulated SO leader', servos: servos(1, 6) }],
  ['/dev/ttyUSB0', { name: 'Simulated Q57 leader', servos: servos(0, 6) }],
  ['/dev/ttyUSB1', { name: 'Simulated K330 DM follower', servos: servos(1, 7) }],
  ['can0', { name: 'Simulated K330 RS follower', servos: servos(1, 7) }],
])

/** The system whose device names and rules the virtual hardware has, wherever this runs. */
export const BENCH_PLATFORM = 'linux'

export const isCanChannel = (path: string) => path.startsWith('can')

export const armName = (path: string) => ARMS.get(path)?.name ?? path

export function connectedPorts({ ports }: World) {
  return ports.filter(({ connected }) => connected)
}

/** The servos that answer at this port now. */
export function answeringServos(world: World, path: string) {
  const port = connectedPorts(world).find((candidate) => candidate.path === path)
  return port ? servosOf(path).filter((id) => !port.silent_servos?.includes(id)) : []
}

export const servosOf = (path: string) => ARMS.get(path)?.servos ?? []

/** Nothing about the arms may change under a task that moves or holds them. */
export function refuseWhileArmsAreBusy({ world, now }: Pick<Call, 'world' | 'now'>) {
  if (armsTask(world, now))
    throw new BackendError('setup.bridge_busy', 'Another task is using the arms.', { status: 409 })
}
