/*
 * Replays a recorded episode on the arm as a task with two timed phases, the approach and the
 * replay itself. Progress is computed from the clock at each request. Starting needs a dataset, an
 * episode, ready arms and no other active replay; afterwards a replay can be followed by its id,
 * stopped, and have its release confirmed.
 */
import { isOver, readyArms, workStatus } from '../arms/arms-work'
import type { Call, Route } from '../http/operation'
import { findEpisode } from '../library/datasets'
import { BackendError } from '../world/backend-error'
import { phaseIndex, releaseArm, startTask, stopTask, tasksOf } from '../world/tasks'
import type { Task } from '../world/world'
import { datasetOf } from './datasets'

/**
 * The pattern with {replayId} would also match the word "active", so the fixed path is listed
 * ahead of it.
 */
export const datasetReplayRoutes: Route[] = [
  ['POST', '/api/datasets/{datasetId}/replay/{episodeIndex}', startReplay],
  ['GET', '/api/datasets/replay/active', getActiveReplay],
  ['GET', '/api/datasets/replay/{replayId}', (call) => replayRecord(findReplay(call), call.now)],
  ['POST', '/api/datasets/replay/stop-active', stopReplay],
  ['POST', '/api/datasets/replay/{replayId}/confirm-release', confirmRelease],
]

/** First the arm goes to where the episode begins. */
const APPROACH_MS = 1500

function startReplay(call: Call) {
  const { world, now, path } = call
  const dataset = datasetOf(call)
  const { frame_count: frames } = findEpisode(dataset, path.episodeIndex)
  if (activeReplay(call)) {
    throw new BackendError('dataset.replay.already_active', 'Another episode is being replayed.')
  }
  const { setup, work } = readyArms(call, 'replay')
  // Compared before startTask, so a dataset from another kind of arm leaves no task behind.
  if (setup.robot_type !== dataset.robot_type) {
    throw new BackendError('dataset.replay.robot_mismatch', 'The dataset was recorded with another arm.')
  }
  const starts = now + APPROACH_MS
  // Phase ends are absolute times. An episode of 300 frames at 30 fps ends 11.5 s after the start:
  // 1.5 s of approach and 10 s of replay.
  const phases = [
    { name: 'approach', endsAt: starts },
    { name: 'replay', endsAt: starts + (frames * 1000) / dataset.fps },
  ]
  // Frames and fps are copied into the task, so replayRecord never has to look up the dataset.
  const data = {
    ...work,
    datasetId: dataset.dataset_id,
    episodeIndex: Number(path.episodeIndex),
    frames,
    fps: dataset.fps,
  }
  return replayRecord(startTask(world, now, 'replay', phases, data), now)
}

function replayRecord(task: Task<'replay'>, now: number) {
  const { datasetId, episodeIndex, frames, fps, failure } = task.data
  const status = workStatus(task, now)
  // A requested stop freezes the count at that moment. During the approach the difference is
  // negative, and the lower bound below turns it into 0 frames. Two seconds into the replay at 30
  // fps it gives 60.
  const replayedMs = (task.stopRequestedAt ?? now) - task.phases[0]!.endsAt
  const completed = Math.min(frames, Math.max(0, Math.floor((replayedMs * fps) / 1000)))
  // The current frame is an index and the completed frames are a count: at the end of 300 frames
  // they read 299 and 300. A replay that failed is not reported as released, even if a release
  // time is set.
  return {
    replay_id: task.id,
    status,
    phase: status === 'running' ? task.phases[phaseIndex(task, now)]!.name : status,
    dataset_id: datasetId,
    episode_index: episodeIndex,
    current_frame: Math.min(completed, frames - 1),
    completed_frames: completed,
    total_frames: frames,
    fps,
    released: task.releasedAt !== null && !failure,
    error: failure,
  }
}

function activeReplay({ world, now }: Call) {
  return tasksOf(world, 'replay').find((task) => !isOver(task, now))
}

function getActiveReplay(call: Call) {
  const task = activeReplay(call)
  return task ? replayRecord(task, call.now) : null
}

/**
 * Also finds replays that are over, unlike activeReplay, so their final state can still be read.
 */
function findReplay({ world, path }: Call) {
  const task = tasksOf(world, 'replay').find(({ id }) => id === path.replayId)
  if (!task) throw new BackendError('dataset.replay.not_active', 'The replay no longer exists.')
  return task
}

function stopReplay(call: Call) {
  const task = activeReplay(call)
  if (!task) throw new BackendError('dataset.replay.not_active', 'No replay is running.')
  stopTask(task, call.now)
  return replayRecord(task, call.now)
}

function confirmRelease(call: Call) {
  const task = findReplay(call)
  releaseArm(task, call.now, 'dataset.replay.release_conflict')
  return replayRecord(task, call.now)
}
