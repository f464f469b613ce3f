import type { Ending } from '../world/tasks'
import type { Model } from '../world/world'
import { zip } from './zip'

/** The size of a virtual model: enough to see the packaging move, little enough for every disk. */
export const WEIGHTS_BYTES = 8 * 1024 * 1024

/** Writes a model's package: its manifest and its last weights. An imported model keeps the package it came in. */
export function buildModelArchive({ world, archives, task, status }: Ending<'modelArchive'>) {
  if (status !== 'completed') return
  const model = world.models.find(({ model_id }) => model_id === task.data.modelId)
  if (!model || model.archive_id) return
  model.archive_id = archives.write(zip({ 'manifest.json': manifest(model), 'weights.safetensors': weights() }))
}

function manifest({ display_name, policy_type, robot_type, task_text, train_steps, created_at }: Model) {
  const described = { display_name, policy_type, robot_type, task_text, train_steps, created_at }
  return JSON.stringify({ kind: 'model', note: 'Made by a simulated backend', ...described }, null, 2)
}

/** A valid file of weights that are all zero: a virtual arm needs no better ones. */
function weights() {
  const tensors = { weights: { dtype: 'F32', shape: [WEIGHTS_BYTES / 4], data_offsets: [0, WEIGHTS_BYTES] } }
  const header = Buffer.from(JSON.stringify(tensors))
  const headerLength = Buffer.alloc(8)
  headerLength.writeBigUInt64LE(BigInt(header.length))
  return Buffer.concat([headerLength, header, Buffer.alloc(WEIGHTS_BYTES)])
}
