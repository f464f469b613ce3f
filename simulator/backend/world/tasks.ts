import { randomUUID } from 'node:crypto'
import type { Archives } from './archives'
import { BackendError } from './backend-error'
import type { Phase, Task, TaskData, TaskKind, World } from './world'

interface Rule {
  stopMs: number
  /** Only one task at a time has the arms. After a stop they hold themselves until the operator lets them go. */
  ownsArms?: boolean
}

const RULES: Record<TaskKind, Rule> = {
  modelArchive: { stopMs: 200 },
  modelShare: { stopMs: 1500 },
  training: { stopMs: 1500 },
  modelPull: { stopMs: 500 },
  gr00tPreparation: { stopMs: 0 },
  shellUpdate: { stopMs: 0 },
  recording: { stopMs: 800, ownsArms: true },
  run: { stopMs: 800, ownsArms: true },
  actionRecording: { stopMs: 400, ownsArms: true },
  actionPlayback: { stopMs: 400, ownsArms: true },
  calibration: { stopMs: 600, ownsArms: true },
  sessionZero: { stopMs: 300, ownsArms: true },
  verification: { stopMs: 800, ownsArms: true },
  gravity: { stopMs: 500, ownsArms: true },
  replay: { stopMs: 600, ownsArms: true },
  remoteSession: { stopMs: 0, ownsArms: true },
  integrityCheck: { stopMs: 0 },
  hubUpload: { stopMs: 1500 },
  hubDownload: { stopMs: 1500 },
}

/** A saved world may hold tasks of a kind that this simulator does not have. */
export const isKnownTask = ({ kind }: Task) => Object.hasOwn(RULES, kind)

/** For a phase that only a stop ends. */
export const ENDLESS_MS = 10 * 365 * 24 * 3600 * 1000

export type TaskStatus = 'running' | 'stopping' | 'damped_hold' | 'stopped' | 'completed'

export function taskStatus(task: Task, now: number): TaskStatus {
  const { stopMs, ownsArms } = RULES[task.kind]
  if (task.stopRequestedAt === null) return now < endOf(task) ? 'running' : 'completed'
  if (now < task.stopRequestedAt + stopMs) return 'stopping'
  return ownsArms && task.releasedAt === null ? 'damped_hold' : 'stopped'
}

/** Nothing of it goes on: it neither works nor holds an arm. */
export const hasEnded = (task: Task, now: number) => ['completed', 'stopped'].includes(taskStatus(task, now))

/** The phase that the task is in, or was in when it was stopped or came to its end. */
export function phaseIndex({ phases, stopRequestedAt }: Task, now: number) {
  const index = phases.findIndex(({ endsAt }) => (stopRequestedAt ?? now) < endsAt)
  return index < 0 ? phases.length - 1 : index
}

/** How much of the task is done, from 0 to 1. */
export function taskProgress(task: Task, now: number) {
  const until = Math.min(now, task.stopRequestedAt ?? now)
  return Math.min(1, Math.max(0, (until - task.startedAt) / (endOf(task) - task.startedAt)))
}

/** When the task last went from one state to another. */
export function changedAt(task: Task, now: number) {
  const { startedAt, phases, stopRequestedAt, releasedAt, kind } = task
  const stops = stopRequestedAt === null ? [] : [stopRequestedAt, stopRequestedAt + RULES[kind].stopMs]
  const phaseEnds = phases.map(({ endsAt }) => endsAt).filter((time) => time <= (stopRequestedAt ?? now))
  return Math.max(startedAt, ...[...phaseEnds, ...stops, releasedAt ?? 0].filter((time) => time <= now))
}

function endOf(task: Task) {
  return task.phases.at(-1)?.endsAt ?? task.startedAt
}

export function startTask<Kind extends TaskKind>(
  world: World,
  now: number,
  kind: Kind,
  phases: Phase[],
  data: TaskData[Kind],
) {
  const task: Task<Kind> = {
    id: `${kind}_${randomUUID()}`,
    kind,
    startedAt: now,
    phases,
    stopRequestedAt: null,
    releasedAt: null,
    finished: false,
    data,
  }
  world.tasks.unshift(task)
  return task
}

export function stopTask(task: Task, now: number) {
  if (taskStatus(task, now) === 'running') task.stopRequestedAt = now
}

/** The operator lets an arm go that holds itself; where none does, the screen hears of it under the name given. */
export function releaseArm(task: Task | undefined, now: number, conflict: string) {
  if (!task || taskStatus(task, now) !== 'damped_hold') {
    throw new BackendError(conflict, 'The arm is not being held.', { status: 409 })
  }
  task.releasedAt = now
}

/** Newest first. */
export function tasksOf<Kind extends TaskKind>(world: World, kind: Kind) {
  return world.tasks.filter((task): task is Task<Kind> => task.kind === kind)
}

/** Whether anything is still done with this project, dataset or model. */
export function isInUse(world: World, now: number, member: 'projectId' | 'datasetId' | 'modelId', id: string) {
  return world.tasks.some((task) => !hasEnded(task, now) && (task.data as { [member]?: unknown })[member] === id)
}

/** The task that has the arms and the cameras, if there is one. An arm that holds itself still belongs to its task. */
export function armsTask(world: World, now: number) {
  return world.tasks.find((task) => RULES[task.kind].ownsArms && !hasEnded(task, now))
}

export interface Ending<Kind extends TaskKind = TaskKind> {
  world: World
  archives: Archives
  task: Task<Kind>
  status: TaskStatus
}
