/*
 * Brings the world up to a given time and turns ended tasks into their lasting results. Checks
 * across the whole world come first, then each task is looked at once and, if it has ended, handed
 * to the function for its kind. The caller supplies the time and stores the changes.
 */
import { settleBilling } from './account/billing'
import { saveRecordedMotion } from './arms/action-job'
import { failWithoutHardware } from './arms/arms-work'
import { saveCalibration } from './arms/calibration'
import { saveDataset } from './arms/recording'
import { endLostSessions } from './arms/remote-session'
import { finishRun, followNetwork } from './arms/run'
import { finishDownload, finishUpload } from './library/hub'
import { buildModelArchive } from './library/model-archive'
import { finishPull, finishTraining } from './library/training'
import type { Archives } from './world/archives'
import { type Ending, taskStatus } from './world/tasks'
import type { TaskKind, World } from './world/world'

/** What a task leaves behind when it has ended, by itself or by a stop. */
const RESULTS: { [Kind in TaskKind]?: (ending: Ending<Kind>) => void } = {
  modelArchive: buildModelArchive,
  training: finishTraining,
  modelPull: finishPull,
  calibration: saveCalibration,
  recording: saveDataset,
  run: finishRun,
  actionRecording: saveRecordedMotion,
  hubUpload: finishUpload,
  hubDownload: finishDownload,
}

/** Gives every task that has ended since the last request its result. */
export function settleTasks(world: World, now: number, archives: Archives) {
  // These run before the loop, so a task that one of them ends gets its result in the same pass.
  failWithoutHardware(world, now)
  endLostSessions(world, now)
  followNetwork(world, now)
  settleBilling(world, now)
  for (const task of world.tasks) {
    const status = taskStatus(task, now)
    if (task.finished || status === 'running' || status === 'stopping') continue
    // Keeps later passes from making the result twice. Kinds without an entry in RESULTS are
    // marked too and leave nothing more.
    task.finished = true
    const makeResult = RESULTS[task.kind] as ((ending: Ending) => void) | undefined
    makeResult?.({ world, archives, task, status })
  }
}
