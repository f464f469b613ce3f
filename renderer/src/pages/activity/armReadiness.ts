import { collectResourceWarnings } from '../../shared/api/tolerant'
import { asRecord, firstPresent, str } from '../../shared/records/record'

export type ActionReadinessKind = 'connected' | 'disconnected' | 'unknown' | 'unavailable'

const ACTION_READY_FOLLOWER_STATUSES = ['connected', 'ready', 'ok']

/** Whether the follower can move. What the leader does is of no matter here: only the follower records and plays. */
export function actionFollowerReadinessKind(armConnection: unknown): ActionReadinessKind {
  if (collectResourceWarnings('armConnection', armConnection).length > 0) return 'unavailable'
  const { actual, status } = asRecord(armConnection)
  const follower = str(asRecord(actual).follower_status, '').toLowerCase()
  if (follower) return ACTION_READY_FOLLOWER_STATUSES.includes(follower) ? 'connected' : 'disconnected'
  const arms = str(status, '').toLowerCase()
  return arms === 'connected' || arms === 'disconnected' ? arms : 'unknown'
}

export const isSetupDone = (armConnection: unknown) => asRecord(asRecord(armConnection).setup).completed === true

/** The arm that the setup names now; empty when it names none. */
export function currentRobotType(armConnection: unknown): string {
  return str(firstPresent(asRecord(asRecord(armConnection).setup), 'robot_type', 'robotType'), '')
}
