import { randomUUID } from 'node:crypto'
import { answerArchive } from '../answers'
import { BackendError } from '../backend-error'
import type { Call, Route } from '../operation'
import type { Action, World } from '../world'
import { zip } from '../zip'
import { readDescription } from './archive-description'
import { fromIndex } from './resource-index'

export const actionRoutes: Route[] = [
  ['GET', '/api/actions', fromIndex(({ world }) => world.actions.map(actionRecord))],
  ['GET', '/api/actions/{actionId}/export', exportAction],
  ['POST', '/api/actions/import', importAction, 'upload'],
]

function actionRecord({ timestamps_s, series, ...record }: Action) {
  return { ...record, frame_count: timestamps_s.length, duration_s: timestamps_s.at(-1) ?? 0 }
}

function exportAction({ world, path }: Call) {
  const action = world.actions.find(({ action_id }) => action_id === path.actionId)
  if (!action) throw new BackendError('action.not_found', 'The action no longer exists.', { status: 404 })
  const { name, recorded_robot_type, timestamps_s, series } = action
  const description = JSON.stringify({ kind: 'action', name, recorded_robot_type, timestamps_s, series })
  return answerArchive(`${name}.zip`, zip({ 'action.json': description }))
}

function importAction({ world, archives, uploadId, now }: Call) {
  const { name, recorded_robot_type, timestamps_s, series } = readDescription(
    archives.pathOf(uploadId),
    'action.json',
    'action',
  )
  if (typeof name !== 'string' || !isNumbers(timestamps_s) || !isSeries(series, timestamps_s.length)) {
    throw new BackendError('action.archive.invalid', 'The archive holds no complete motion.', { status: 422 })
  }
  const action: Action = {
    action_id: `action_${randomUUID()}`,
    project_id: world.activeProjectId,
    name: freeName(world, name),
    recorded_robot_type: String(recorded_robot_type ?? ''),
    created_at: new Date(now).toISOString(),
    timestamps_s,
    series: series.map((joint) => ({ name: joint.name, values: joint.values })),
  }
  world.actions.unshift(action)
  return actionRecord(action)
}

function isNumbers(value: unknown): value is number[] {
  return Array.isArray(value) && value.length > 0 && value.every(Number.isFinite)
}

function isSeries(value: unknown, samples: number): value is Action['series'] {
  return (
    Array.isArray(value) &&
    value.every(
      (joint) => typeof joint?.name === 'string' && isNumbers(joint.values) && joint.values.length === samples,
    )
  )
}

/** An archive that is imported twice gives two actions that can be told apart. */
function freeName(world: World, name: string) {
  const taken = (candidate: string) => world.actions.some((action) => action.name === candidate)
  let free = name
  for (let copy = 2; taken(free); copy++) free = `${name} (${copy})`
  return free
}
