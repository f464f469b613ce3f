/*
 * Plans a recording as a list of phases with absolute end times and reads its state back from that
 * list for a given time. A phase starts where the one before it ends, the first at startedAt, so
 * no start is stored. Advancing and rerecording replace the list while the task runs; the record
 * and the saved dataset derive episode lengths from it, so the order, names and ends of the phases
 * must stay consistent.
 */
import { addRecordedDataset } from '../library/datasets'
import type { Ending } from '../world/tasks'
import { changedAt, phaseIndex } from '../world/tasks'
import type { Phase, Task, TaskData } from '../world/world'
import { workStatus } from './arms-work'

const PREPARING_MS = 1500
const DISCARDING_MS = 1000
const SAVING_MS = 1200
const FINALIZING_MS = 1000

type Plan = Pick<TaskData['recording'], 'episodes' | 'episodeMs' | 'restMs'>

/**
 * Two episodes of 10000 ms with 5000 ms of rest, planned at 0, end their phases at 1500, 11500,
 * 16500, 26500, 27700 and 28700.
 */
export function planRecording(plan: Plan, now: number): Phase[] {
  const preparing = { name: 'preparing', endsAt: now + PREPARING_MS, episode: 1 }
  return [preparing, ...planFrom(plan, 1, preparing.endsAt)]
}

/** From the beginning of an episode on. */
function planFrom({ episodes, episodeMs, restMs }: Plan, episode: number, start: number) {
  const phases: Phase[] = []
  let endsAt = start
  const add = (name: string, lengthMs: number, number: number) => {
    endsAt += lengthMs
    phases.push({ name, endsAt, episode: number })
  }
  add('record', episodeMs, episode)
  for (let next = episode + 1; next <= episodes; next++) {
    // A rest carries the number of the episode before it, which is how a rerecord during the rest
    // knows what to throw away.
    add('rest', restMs, next - 1)
    add('record', episodeMs, next)
  }
  add('saving', SAVING_MS, episodes)
  add('finalizing', FINALIZING_MS, episodes)
  return phases
}

/** Ends the present phase early; what it recorded is kept. False when the phase has no early end. */
export function advance(task: Task<'recording'>, now: number) {
  const { phase, past, later } = cutHere(task, now)
  if (!['record', 'rest', 'rerecord'].includes(phase.name)) return false
  // Later phases keep their lengths and move forward by the time saved: when a phase due to end at
  // 11500 is cut at 8000, a rest ending at 16500 now ends at 13000.
  task.phases = [...past, ...later.map((next) => ({ ...next, endsAt: next.endsAt - phase.endsAt + now }))]
  return true
}

/** Throws the present or just recorded episode away, lets everything be put back, and records it again. */
export function rerecord(task: Task<'recording'>, now: number) {
  const { phase, past } = cutHere(task, now)
  if (phase.name !== 'record' && phase.name !== 'rest') return false
  const episode = phase.episode!
  // The episode is renamed, not removed, because the phase after it takes its start from this end.
  // During a record phase the renamed one is the phase just cut; during a rest it is the record
  // before it.
  const kept = past.map((known) =>
    known.name === 'record' && known.episode === episode ? { ...known, name: 'discarded' } : known,
  )
  const discarding = { name: 'rerecord', endsAt: now + DISCARDING_MS, episode }
  const resting = { name: 'rest', endsAt: discarding.endsAt + task.data.restMs, episode }
  task.phases = [...kept, discarding, resting, ...planFrom(task.data, episode, resting.endsAt)]
  return true
}

/**
 * Leaves the task itself unchanged; the callers assign the new phases once they know that the
 * present one may be cut.
 */
function cutHere(task: Task<'recording'>, now: number) {
  const index = phaseIndex(task, now)
  const phase = task.phases[index]!
  const past = [...task.phases.slice(0, index), { ...phase, endsAt: now }]
  return { phase, past, later: task.phases.slice(index + 1) }
}

/** The recorded episodes, each with its length; a stop throws away the one it interrupts. */
function recordedMs({ phases, startedAt, stopRequestedAt }: Task<'recording'>, now: number) {
  const until = stopRequestedAt ?? now
  return phases.flatMap(({ name, endsAt }, index) =>
    name === 'record' && endsAt <= until ? [endsAt - (phases[index - 1]?.endsAt ?? startedAt)] : [],
  )
}

export function recordingRecord(task: Task<'recording'>, now: number) {
  const { data } = task
  const status = workStatus(task, now)
  const index = phaseIndex(task, now)
  const phase = task.phases[index]!
  const phaseStart = task.phases[index - 1]?.endsAt ?? task.startedAt
  const finishedMs = recordedMs(task, now).reduce((sum, length) => sum + length, 0)
  // The running episode counts towards the frames before it is finished: 10000 ms finished and
  // 2500 ms running at 30 fps give 375 frames.
  const runningMs = status === 'running' && phase.name === 'record' ? now - phaseStart : 0
  return {
    recording_id: task.id,
    project_id: data.projectId,
    dataset_id: data.datasetId,
    dataset_name: data.datasetName,
    task_text: data.taskText,
    status: status === 'running' && phase.name === 'preparing' ? 'preparing' : status,
    phase: status === 'running' ? phase.name : status,
    // A stop, its end and the release are changes of phase too.
    phase_revision: index + ['running', 'stopping', 'damped_hold', 'stopped', 'failed', 'completed'].indexOf(status),
    phase_ends_at_ms: status === 'running' ? phase.endsAt : null,
    server_now_ms: now,
    current_episode: phase.episode,
    total_episodes: data.episodes,
    frame_count: Math.floor(((finishedMs + runningMs) * data.fps) / 1000),
    released: task.releasedAt !== null && !data.failure,
    error: data.failure,
    recording_quality: {
      level: 'good',
      actual_fps: data.fps,
      target_fps: data.fps,
      drop_ratio: 0,
      last_frame_age_ms: now % (1000 / data.fps),
    },
    created_at: new Date(task.startedAt).toISOString(),
    updated_at: new Date(changedAt(task, now)).toISOString(),
  }
}

export function saveDataset({ world, task }: Ending<'recording'>) {
  // Infinity lets every recorded episode count when nobody asked for a stop; otherwise the time of
  // the stop takes its place.
  const dataset = addRecordedDataset(world, task.startedAt, task.data, recordedMs(task, Number.POSITIVE_INFINITY))
  task.data.datasetId = dataset?.dataset_id ?? null
}
