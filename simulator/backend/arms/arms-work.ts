import type { Call } from '../http/operation'
import { BackendError } from '../world/backend-error'
import type { ErrorName } from '../world/error-codes'
import { armsTask, stopTask, taskStatus } from '../world/tasks'
import type { ArmsWork, Setup, Task, World } from '../world/world'
import { answeringServos, connectedPorts, isCanChannel, refuseWhileArmsAreBusy } from './bench'
import { activeSetup, boundCameras, setupProgress } from './setup'

type SetupWork = 'calibration' | 'sessionZero' | 'verification' | 'gravity'
type FinishedSetupWork = 'recording' | 'run' | 'replay' | 'actionRecording' | 'actionPlayback'
export type ArmsWorkTask = Task<SetupWork | FinishedSetupWork>

type Obstacle = 'unfinished' | 'busy' | 'denied' | 'follower' | 'leader' | 'camera'

const FOR_RECORDING: Record<Obstacle, ErrorName> = {
  unfinished: 'recording.calibration.required',
  busy: 'recording.bridge.busy',
  denied: 'recording.hardware.authorization_required',
  follower: 'recording.hardware.follower_not_connected',
  leader: 'recording.hardware.leader_not_connected',
  camera: 'recording.camera.unavailable',
}

/** Each screen knows the same obstacles by names of its own. */
const OBSTACLES: Record<FinishedSetupWork, Record<Obstacle, ErrorName>> = {
  recording: FOR_RECORDING,
  actionRecording: FOR_RECORDING,
  actionPlayback: FOR_RECORDING,
  run: {
    unfinished: 'run.hardware.follower_not_ready',
    busy: 'run.already_active',
    denied: 'run.hardware.authorization_required',
    follower: 'run.hardware.follower_not_ready',
    leader: 'run.hardware.follower_not_ready',
    camera: 'run.hardware.camera_not_ready',
  },
  replay: {
    unfinished: 'setup.calibration.required',
    busy: 'setup.bridge_busy',
    denied: 'setup.serial.permission',
    follower: 'setup.serial.connect_failed',
    leader: 'setup.serial.connect_failed',
    camera: 'device.camera.open_failed',
  },
}

/** The finished setup whose arms, and cameras if wanted, are there and free. */
export function readyArms(
  { world, now }: Call,
  kind: FinishedSetupWork,
  needed: { leader?: boolean; cameras?: boolean } = {},
): { setup: Setup; work: ArmsWork } {
  const names = OBSTACLES[kind]
  const setup = activeSetup(world)
  if (!setup || !setupProgress(world, setup).completed) {
    throw new BackendError(names.unfinished, 'Finish the device setup first.')
  }
  if (armsTask(world, now)) throw new BackendError(names.busy, 'Another task is using the arms.')
  const ports = armPorts(world, setup)
  if (ports.length > 0 && world.deviceAccess === 'denied') {
    throw new BackendError(names.denied, 'The system does not allow the use of the arms.')
  }
  const bound = needed.cameras ? boundCameras(world) : []
  const work = {
    projectId: setup.project_id,
    ports: needed.leader ? ports : ports.slice(-1),
    cameras: bound.map(({ camera, stableId, source }) => camera?.stable_id ?? stableId ?? source!),
    failure: null,
  }
  const loss = missingHardware(world, kind, work)
  if (loss) throw loss
  lookForArms(world, setup, now)
  return { setup, work }
}

function missingHardware(world: World, kind: FinishedSetupWork, { ports, cameras = [] }: ArmsWork) {
  const names = OBSTACLES[kind]
  const silent = ports.find((path) => answeringServos(world, path).length === 0)
  if (silent !== undefined) {
    const arm = silent === ports.at(-1) ? 'follower' : 'leader'
    return new BackendError(names[arm], `The ${arm} arm does not answer.`)
  }
  const isConnected = (id: string) => world.cameras.some(({ stable_id, connected }) => connected && stable_id === id)
  return cameras.every(isConnected) ? null : new BackendError(names.camera, 'A camera is not connected.')
}

/** For work on the setup itself: its arms, if they are free, may be used and answer. */
export function armsToWorkWith(call: Call): { setup: Setup; work: ArmsWork } {
  const { world, now } = call
  const setup = activeSetup(world)
  if (!setup) throw new BackendError('setup.profile.missing', 'Choose the arms first.', { status: 409 })
  refuseWhileArmsAreBusy(call)
  const ports = armPorts(world, setup)
  if (ports.length > 0 && world.deviceAccess === 'denied') {
    throw new BackendError('setup.serial.permission', 'The system does not allow the use of the arms.')
  }
  for (const path of ports) {
    if (path === '') throw new BackendError('setup.serial.connect_failed', 'An arm is not bound to a port yet.')
  }
  const failure = silentArm(world, ports)
  if (failure) throw failure
  lookForArms(world, setup, now)
  return { setup, work: { projectId: setup.project_id, ports, failure: null } }
}

/** With remote control the leader stands elsewhere; virtual arms are connected to nothing. */
export function armPorts(world: World, { project_id, robot_type, robot_port, leader_port }: Setup) {
  if (robot_type.startsWith('vantorel_virtual_')) return []
  const project = world.projects.find((candidate) => candidate.project_id === project_id)
  return project?.project_type === 'remote_teleop' ? [robot_port] : [leader_port, robot_port]
}

/** One that was unplugged, or whose servos have no power. */
function silentArm(world: World, ports: string[]) {
  const path = ports.find((port) => answeringServos(world, port).length === 0)
  if (path === undefined) return null
  const isPluggedIn = connectedPorts(world).some((port) => port.path === path)
  const arm = path === ports.at(-1) ? 'follower' : 'leader'
  const lost = isCanChannel(path) ? 'setup.can.connection_failed' : 'setup.serial.connect_failed'
  const silent = isCanChannel(path) ? 'device.rs.communication_failed' : `setup.${arm}.servo_not_found`
  return new BackendError(isPluggedIn ? silent : lost, `The arm at ${path} does not answer.`)
}

/** What is learned of the arms when work with them begins, or ends without them, counts as a check. */
export function lookForArms(world: World, setup: Setup, now: number) {
  const bound = [setup.robot_port, setup.leader_port].filter(Boolean)
  setup.arm_check = {
    checked_at: new Date(now).toISOString(),
    answered: Object.fromEntries(bound.map((path) => [path, answeringServos(world, path).length > 0])),
  }
}

/** Ends work that leaves nothing to hold. */
export function endWork(task: Task, now: number) {
  stopTask(task, now)
  task.releasedAt ??= now
}

/** Work whose arm or camera was unplugged fails there and then. */
export function failWithoutHardware(world: World, now: number) {
  for (const task of world.tasks) {
    // Tasks of the past may have been saved before they remembered what they need.
    if (!isArmsWork(task) || taskStatus(task, now) !== 'running' || !task.data.ports) continue
    const { kind, data } = task
    const failure = isFinishedSetupWork(kind) ? missingHardware(world, kind, data) : silentArm(world, data.ports)
    if (!failure) continue
    const setup = world.setups.find(({ project_id }) => project_id === data.projectId)
    if (setup) lookForArms(world, setup, now)
    data.failure = { name: failure.errorName, code: failure.code, user_message: failure.message }
    endWork(task, now)
  }
}

const isFinishedSetupWork = (kind: string): kind is FinishedSetupWork => Object.hasOwn(OBSTACLES, kind)

export function isArmsWork(task: Task): task is ArmsWorkTask {
  return isFinishedSetupWork(task.kind) || ['calibration', 'sessionZero', 'verification', 'gravity'].includes(task.kind)
}

/** How the work stands, in the backend's words. A broken connection has nothing left to stop. */
export function workStatus(task: ArmsWorkTask, now: number) {
  return task.data.failure ? 'failed' : taskStatus(task, now)
}

export function isOver(task: ArmsWorkTask, now: number) {
  return ['completed', 'stopped', 'failed'].includes(workStatus(task, now))
}

/** The virtual arms' family decides how they are calibrated, brought to zero and moved by hand. */
export const isK330 = ({ robot_type }: Setup) => robot_type.includes('k330')
