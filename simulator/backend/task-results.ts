import { saveRecordedMotion } from './action-job'
import type { Archives } from './archives'
import { failWithoutHardware } from './arms-work'
import { settleBilling } from './billing'
import { saveCalibration } from './calibration'
import { finishDownload, finishUpload } from './hub'
import { buildModelArchive } from './model-archive'
import { saveDataset } from './recording'
import { endLostSessions } from './remote-session'
import { finishRun } from './run'
import { type Task, type TaskKind, type TaskStatus, taskStatus } from './tasks'
import { finishPull, finishTraining } from './training'
import type { World } from './world'

export interface Ending<Kind extends TaskKind = TaskKind> {
  world: World
  archives: Archives
  task: Task<Kind>
  status: TaskStatus
}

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
  failWithoutHardware(world, now)
  endLostSessions(world, now)
  settleBilling(world, now)
  for (const task of world.tasks) {
    const status = taskStatus(task, now)
    if (task.finished || status === 'running' || status === 'stopping') continue
    task.finished = true
    const makeResult = RESULTS[task.kind] as ((ending: Ending) => void) | undefined
    makeResult?.({ world, archives, task, status })
  }
}
