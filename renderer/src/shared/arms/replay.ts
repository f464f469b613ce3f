import { firstPresent, type JsonObject, str } from '../records/record'
import { isGoneWork } from './goneWork'
import { isDampedHoldRuntime } from './hardwareSafety'

const MOVING_STATUSES = ['running', 'stopping', 'stop_pending', 'damped_hold', 'releasing']

export const replayId = (replay: JsonObject | null) => str(firstPresent(replay ?? {}, 'replay_id', 'replayId'), '')

export const replayStatus = (replay: JsonObject | null) => str(replay?.status, '').toLowerCase()

/** Whether the replay of an episode has the arm, as far as its record can tell. */
export function replayHasArm(replay: JsonObject | null): boolean {
  const id = replayId(replay)
  const moves = id !== '' && MOVING_STATUSES.includes(replayStatus(replay))
  return (moves && !isGoneWork(id, replay)) || isDampedHoldRuntime(replay)
}
