import { BackendError } from './backend-error'
import { connectedPorts, isCanChannel, refuseWhileArmsAreBusy } from './bench'
import type { Call } from './operation'
import { activeSetup } from './setup'
import { stopTask, type Task, taskStatus } from './tasks'
import type { Setup, World } from './world'

/** What every kind of work with the arms during their setup remembers. */
export interface ArmsWork {
  projectId: string
  /** Where the arms are connected that it needs; virtual arms need nothing. */
  ports: string[]
  failure: { name: string; code: number; user_message: string } | null
}

export type ArmsWorkTask = Task<'calibration' | 'sessionZero' | 'verification' | 'gravity'>

/** The setup whose arms are free, may be used and answer. */
export function armsToWorkWith(call: Call): { setup: Setup; work: ArmsWork } {
  const { world } = call
  const setup = activeSetup(world)
  if (!setup) throw new BackendError('setup.profile.missing', 'Choose the arms first.', { status: 409 })
  refuseWhileArmsAreBusy(call)
  const ports = armPorts(world, setup)
  if (ports.length > 0 && world.deviceAccess === 'denied') {
    throw new BackendError('setup.serial.permission', 'The system does not allow the use of the arms.')
  }
  for (const path of ports) {
    if (path === '') throw new BackendError('setup.serial.connect_failed', 'An arm is not bound to a port yet.')
    const failure = connectionFailure(world, path)
    if (failure) throw failure
  }
  return { setup, work: { projectId: setup.project_id, ports, failure: null } }
}

/** With remote control the leader stands elsewhere; virtual arms are connected to nothing. */
export function armPorts(world: World, { project_id, robot_type, robot_port, leader_port }: Setup) {
  if (robot_type.startsWith('vantorel_virtual_')) return []
  const project = world.projects.find((candidate) => candidate.project_id === project_id)
  return project?.project_type === 'remote_teleop' ? [robot_port] : [leader_port, robot_port]
}

function connectionFailure(world: World, path: string) {
  if (connectedPorts(world).some((port) => port.path === path)) return null
  return isCanChannel(path)
    ? new BackendError('setup.can.connection_failed', `The arm at ${path} does not answer.`)
    : new BackendError('setup.serial.connect_failed', `The arm at ${path} does not answer.`)
}

/** Ends work that leaves nothing to hold. */
export function endWork(task: Task, now: number) {
  stopTask(task, now)
  task.releasedAt ??= now
}

/** Work whose arm was unplugged fails there and then. */
export function failWithoutArms(world: World, now: number) {
  for (const task of world.tasks) {
    if (!isArmsWork(task) || taskStatus(task, now) !== 'running') continue
    const failure = task.data.ports.map((path) => connectionFailure(world, path)).find(Boolean)
    if (!failure) continue
    task.data.failure = { name: failure.errorName, code: failure.code, user_message: failure.message }
    endWork(task, now)
  }
}

function isArmsWork(task: Task): task is ArmsWorkTask {
  return ['calibration', 'sessionZero', 'verification', 'gravity'].includes(task.kind)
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
