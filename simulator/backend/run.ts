/*
 * Turns a local run's task into the record a client reads. Nothing is stored: status and stage are
 * worked out from the task's phases and the given time.
 */
import { changedAt, phaseIndex, type Task, taskStatus } from './tasks'

export function runRecord(task: Task<'run'>, now: number) {
  const status = taskStatus(task, now)
  // The name is read whatever the status, so a run must have at least one phase.
  const phase = task.phases[phaseIndex(task, now)]!.name
  // A run that is still stopping counts as holding the arms.
  const holdsArms = status !== 'stopped' && status !== 'completed'
  return {
    run_id: task.id,
    run_backend: 'local_inference',
    model_id: task.data.modelId,
    policy_type: task.data.policyType,
    task_text: task.data.taskText,
    status: status === 'running' ? phase : status,
    phase: status === 'running' ? phase : status,
    run_stage: phase === 'starting' ? 'model_loading' : 'robot_client_running',
    robot_client_status: status === 'running' ? phase : status,
    stop_pending: status === 'stopping',
    hardware_ownership_active: holdsArms,
    released: task.releasedAt !== null,
    created_at: new Date(task.startedAt).toISOString(),
    updated_at: new Date(changedAt(task, now)).toISOString(),
  }
}
