/*
 * Answers questions about the workbench itself: whether it is up, its version, who uses it and
 * which tasks are still at work. The answers come from the environment and the world at the time
 * of the call, and the code here keeps nothing in between.
 */
import type { Call, Route } from '../http/operation'
import { hasEnded } from '../world/tasks'
import type { Task, TaskKind, TrainingData } from '../world/world'
import { hasSession } from './cloud'

export const systemRoutes: Route[] = [
  ['GET', '/api/health', () => ({ status: 'ok' })],
  ['GET', '/api/version', getVersion],
  // The list of CAN adapters is read anew each time, so there is nothing to forget.
  ['POST', '/api/setup/can-interfaces/cache/invalidate', () => ({})],
  ['GET', '/api/remote-teleop/identity', getIdentity],
  ['GET', '/api/storage/active-tasks', getActiveTasks],
]

function getVersion() {
  // With || an empty variable counts as unset, where ?? would pass the empty text on as the
  // version.
  const version = process.env.WEBUI_PRODUCT_VERSION || '0.0.0'
  return { version, app_version: version, platform: process.platform, build_tag: 'simulated' }
}

function getIdentity({ world, now }: Call) {
  // Both fields stay strings when there is no session or no active project.
  return { user_id: hasSession(world, now) ? 'user_simulated' : '', project_id: world.activeProjectId ?? '' }
}

function getActiveTasks({ world, now }: Call) {
  const active = world.tasks.filter((task) => !hasEnded(task, now))
  return { tasks: active.map((task) => ({ id: task.id, kind: activeKind(task) })) }
}

/**
 * A kind may be absent here and is then listed as other. Recording and playing back an action
 * share one name, so the list does not tell them apart.
 */
const ACTIVE_KINDS: { [Kind in TaskKind]?: string } = {
  modelArchive: 'model_export',
  modelPull: 'cloud_model_pull',
  shellUpdate: 'desktop_update_download',
  recording: 'recording',
  run: 'run',
  actionRecording: 'action',
  actionPlayback: 'action',
  calibration: 'calibration',
  sessionZero: 'session_zero',
  verification: 'motion_verification',
  gravity: 'gravity_compensation',
  replay: 'dataset_replay',
  integrityCheck: 'dataset_integrity_check',
  hubUpload: 'huggingface_upload',
  hubDownload: 'huggingface_download',
}

/** Stands in the list under the name that the workbench has a text for. */
function activeKind({ kind, data }: Task) {
  // The name depends on the place, so the table cannot hold it: a job in the cloud becomes
  // cloud_training.
  if (kind === 'training') return `${(data as TrainingData).place}_training`
  return ACTIVE_KINDS[kind] ?? 'other'
}
