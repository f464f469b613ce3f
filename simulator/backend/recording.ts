/*
 * Runs a recording session as a list of phases with absolute end times: preparing, then episodes
 * with rests between them, then saving. The operator's commands, advance and rerecord, cut the
 * present phase at this moment and plan the rest anew, while the past stays in the list. Episode
 * lengths, frame counts and the final dataset are all read back from that list, so its order and
 * end times must stay intact.
 */
import { addDataset } from './datasets'
import type { Ending } from './task-results'
import { changedAt, type Phase, phaseIndex, type Task, type TaskData, taskStatus } from './tasks'

const PREPARING_MS = 1500
const SAVING_MS = 1200

type Plan = Pick<TaskData['recording'], 'episodes' | 'episodeMs' | 'restMs'>

/**
 * Two episodes of 10 s with 5 s rest, planned at 0, end their phases at 1500 (preparing), 11500
 * (record), 16500 (rest), 26500 (record) and 27700 (saving).
 */
export function planRecording(plan: Plan, now: number): Phase[] {
  const preparing = { name: 'preparing', endsAt: now + PREPARING_MS, episode: 1 }
  return [preparing, ...planFrom(plan, 'record', 1, preparing.endsAt)]
}

/** What is still to come when an episode is recorded, or rested from, from this moment on. */
function planFrom({ episodes, episodeMs, restMs }: Plan, first: 'record' | 'rest', episode: number, start: number) {
  const phases: Phase[] = []
  let endsAt = start
  const add = (name: string, lengthMs: number, number: number) => {
    endsAt += lengthMs
    phases.push({ name, endsAt, episode: number })
  }
  // Starting with a rest means that this episode is already recorded, so the plan goes on with the
  // rest after it.
  if (first === 'record') add('record', episodeMs, episode)
  for (let next = episode + 1; next <= episodes; next++) {
    // A rest carries the number of the episode before it, which is how rerecord knows what to
    // discard during a rest. The last episode has no rest and leads straight to saving.
    add('rest', restMs, next - 1)
    add('record', episodeMs, next)
  }
  add('saving', SAVING_MS, episodes)
  return phases
}

/** Ends the present phase early; what it recorded is kept. False when the phase has no early end. */
export function advance(task: Task<'recording'>, now: number) {
  const { phase, past } = cutHere(task, now)
  // Cutting episode 1 short at 6000 in the example of planRecording gives a rest until 11000 and
  // episode 2 until 21000. After the last episode only saving is left.
  if (phase.name === 'record') task.phases = [...past, ...planFrom(task.data, 'rest', phase.episode!, now)]
  else if (phase.name === 'rest') task.phases = [...past, ...planFrom(task.data, 'record', phase.episode! + 1, now)]
  else return false
  return true
}

/** Throws the present or just recorded episode away and records it again. */
export function rerecord(task: Task<'recording'>, now: number) {
  const { phase, past } = cutHere(task, now)
  if (phase.name !== 'record' && phase.name !== 'rest') return false
  // The phase is renamed, not removed: recordedMs then skips it, while its end time still marks
  // where the next phase began. Earlier discarded takes keep their name.
  const kept = past.map((known) =>
    known.name === 'record' && known.episode === phase.episode ? { ...known, name: 'discarded' } : known,
  )
  task.phases = [...kept, ...planFrom(task.data, 'record', phase.episode!, now)]
  return true
}

/**
 * Works on copies and leaves the task alone, so a caller that returns false has changed nothing.
 */
function cutHere(task: Task<'recording'>, now: number) {
  const index = phaseIndex(task, now)
  const phase = task.phases[index]!
  return { phase, past: [...task.phases.slice(0, index), { ...phase, endsAt: now }] }
}

/** The recorded episodes, each with its length; a stop throws away the one it interrupts. */
function recordedMs({ phases, startedAt, stopRequestedAt }: Task<'recording'>, now: number) {
  const until = stopRequestedAt ?? now
  // A phase stores only its end, so its length is counted from the end of the one before, or from
  // startedAt for the first.
  return phases.flatMap(({ name, endsAt }, index) =>
    name === 'record' && endsAt <= until ? [endsAt - (phases[index - 1]?.endsAt ?? startedAt)] : [],
  )
}

export function recordingRecord(task: Task<'recording'>, now: number) {
  const { data } = task
  const status = taskStatus(task, now)
  const index = phaseIndex(task, now)
  const phase = task.phases[index]!
  const phaseStart = task.phases[index - 1]?.endsAt ?? task.startedAt
  const finishedMs = recordedMs(task, now).reduce((sum, length) => sum + length, 0)
  // The episode in progress counts toward the frames while it runs. At 30 fps, 10 s finished and
  // 2.5 s running make 375 frames.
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
    phase_revision: index + ['running', 'stopping', 'damped_hold', 'stopped', 'completed'].indexOf(status),
    phase_ends_at_ms: status === 'running' ? phase.endsAt : null,
    server_now_ms: now,
    current_episode: phase.episode,
    total_episodes: data.episodes,
    frame_count: Math.floor(((finishedMs + runningMs) * data.fps) / 1000),
    released: task.releasedAt !== null,
    recording_quality: { level: 'good', actual_fps: data.fps, target_fps: data.fps, drop_ratio: 0 },
    created_at: new Date(task.startedAt).toISOString(),
    updated_at: new Date(changedAt(task, now)).toISOString(),
  }
}

export function saveDataset({ world, task }: Ending<'recording'>) {
  const { data } = task
  // With no upper time, each episode still called record counts, unless a stop sets the limit.
  const lengths = recordedMs(task, Number.POSITIVE_INFINITY)
  // Without a finished episode no dataset is made, and datasetId stays as it was.
  if (lengths.length === 0) return
  const { dataset_id } = addDataset(world, task.startedAt, {
    project_id: data.projectId,
    dataset_name: data.datasetName,
    robot_type: data.robotType,
    fps: data.fps,
    episodes: lengths.map((length, motion) => {
      const frame_count = Math.floor((length * data.fps) / 1000)
      return { task_text: data.taskText, frame_count, picture_count: frame_count, review: false, motion }
    }),
    made_by: 'recording',
    source_dataset_ids: [],
  })
  // From here on recordingRecord names the new dataset.
  data.datasetId = dataset_id
}
