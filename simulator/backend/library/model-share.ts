import { taskProgress, taskStatus } from '../world/tasks'
import type { Task } from '../world/world'

const STATUS = {
  running: 'uploading',
  stopping: 'uploading',
  stopped: 'cancelled',
  damped_hold: 'cancelled',
  completed: 'succeeded',
} as const

export function shareRecord(task: Task<'modelShare'>, now: number) {
  const status = taskStatus(task, now)
  return {
    share_job_id: task.id,
    status: STATUS[status],
    progress_percent: Math.round(100 * taskProgress(task, now)),
    cancellation_requested: task.stopRequestedAt !== null,
    repo_id: task.data.repoId,
    // Nothing was really sent there, so there is nothing to open before it would be.
    hf_repo_url: status === 'completed' ? `https://huggingface.co/${task.data.repoId}` : '',
    error: null,
  }
}
