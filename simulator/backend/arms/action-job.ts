import type { Ending } from '../world/tasks'
import { armsTask, phaseIndex, stopTask, taskStatus, tasksOf } from '../world/tasks'
import type { Task, World } from '../world/world'
import { isOver, workStatus } from './arms-work'
import { guidedMotion, type Motion } from './motion'

const PREPARING_MS = 1500
const STOPPING_MS = 400
const HOMING_MS = 2500
/** The virtual arm's memory; a recording that is never stopped ends with it. */
const LONGEST_RECORDING_MS = 10 * 60_000

export type ActionTask = Task<'actionRecording'> | Task<'actionPlayback'>

function plan(work: string, workMs: number, now: number) {
  const preparing = { name: 'preparing', endsAt: now + PREPARING_MS }
  const working = { name: work, endsAt: preparing.endsAt + workMs }
  return [preparing, working, { name: 'homing', endsAt: working.endsAt + HOMING_MS }]
}

export const planRecording = (now: number) => plan('recording', LONGEST_RECORDING_MS, now)
export const planPlayback = (workMs: number, now: number) => plan('playing_back', workMs, now)

/**
 * Most arms go home by themselves after a stop. One that does not, or that is stopped on this way too, holds itself
 * until the operator lets it go.
 */
export function stopActionTask(task: ActionTask, now: number) {
  const index = phaseIndex(task, now)
  const phase = task.phases[index]!
  if (taskStatus(task, now) !== 'running' || phase.name === 'stopping') return
  if (phase.name === 'homing' || !task.data.homesAfterStop) {
    stopTask(task, now)
    return
  }
  const stopping = { name: 'stopping', endsAt: now + STOPPING_MS }
  // Before the work has begun, the arm still is where it was.
  const homing = phase.name === 'preparing' ? [] : [{ name: 'homing', endsAt: stopping.endsAt + HOMING_MS }]
  task.phases = [...task.phases.slice(0, index), { ...phase, endsAt: now }, stopping, ...homing]
}

/** Newest first. */
export function actionTasks(world: World): ActionTask[] {
  return [...tasksOf(world, 'actionRecording'), ...tasksOf(world, 'actionPlayback')].sort(
    (one, other) => other.startedAt - one.startedAt,
  )
}

/** The job that moves or holds the arm, if there is one. */
export const activeActionTask = (world: World, now: number) => actionTasks(world).find((task) => !isOver(task, now))

/** How long the arm has been recorded or has played, until now or until it was stopped. */
function workedMs({ phases, stopRequestedAt }: ActionTask, now: number) {
  const start = phases[0]!.endsAt
  const end = phases[1]!.name === 'stopping' ? start : phases[1]!.endsAt
  return Math.max(0, Math.min(now, stopRequestedAt ?? now, end) - start)
}

export function actionJobRecord(task: ActionTask, now: number) {
  const status = workStatus(task, now)
  const phase = status === 'running' ? task.phases[phaseIndex(task, now)]!.name : status
  const wasStopped = task.phases.some(({ name }) => name === 'stopping')
  return {
    job_id: task.id,
    action_id: task.data.actionId,
    name: task.data.name,
    status: status === 'completed' && wasStopped ? 'stopped' : status,
    phase,
    released: task.releasedAt !== null && !task.data.failure,
    error: task.data.failure,
    created_at: new Date(task.startedAt).toISOString(),
    ...(task.kind === 'actionPlayback' && playbackProgress(task, now)),
  }
}

function playbackProgress(task: Task<'actionPlayback'>, now: number) {
  const { mode, limitMs, roundMs } = task.data
  const ms = workedMs(task, now)
  return {
    mode,
    rounds_completed: Math.floor(ms / roundMs),
    duration_limit_s: limitMs === null ? null : limitMs / 1000,
    remaining_s: limitMs === null ? null : Math.max(0, limitMs - ms) / 1000,
  }
}

export function runtimeRecord(world: World, now: number) {
  const task = activeActionTask(world, now)
  const job = task ? actionJobRecord(task, now) : null
  const busy = armsTask(world, now) !== undefined
  return { machine_state: job?.phase ?? (busy ? 'busy' : 'idle'), busy, active_job: job }
}

/** The curve up to this moment: of what is being recorded, or of the present round. */
export function liveMotion(task: ActionTask, recorded: Motion, now: number): Motion {
  const seconds = workedMs(task, now) / 1000
  if (task.kind === 'actionRecording') return guidedMotion(task.id, seconds)
  const inRound = seconds % (task.data.roundMs / 1000)
  const count = recorded.timestamps_s.filter((time) => time <= inRound).length
  return {
    timestamps_s: recorded.timestamps_s.slice(0, count),
    series: recorded.series.map(({ name, values }) => ({ name, values: values.slice(0, count) })),
  }
}

export function saveRecordedMotion({ world, task }: Ending<'actionRecording'>) {
  const motion = guidedMotion(task.id, workedMs(task, Number.POSITIVE_INFINITY) / 1000)
  const action = world.actions.find(({ action_id }) => action_id === task.data.actionId)
  if (action && motion.timestamps_s.length > 0) Object.assign(action, motion)
  else world.actions = world.actions.filter((other) => other !== action)
}
