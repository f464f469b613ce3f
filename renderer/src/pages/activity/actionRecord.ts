import { formatRobotTypeLabel } from '../../shared/device/profiles'
import { asRecord, firstPresent, str } from '../../shared/records/record'
import { dayAndTimeText } from '../../shared/records/recordTime'
import { wrappedRecords } from '../../shared/records/wrappedList'

export interface RecordedAction {
  /** Empty when the backend gave none; nothing can be done with the action then. */
  id: string
  name: string
  /** The arm that it was recorded with; empty when unknown. */
  robotType: string
  frameCount: number | null
  durationS: number | null
  createdAt: string
}

/** A finite number, also one written as text; null for anything else. */
function optionalNumber(value: unknown): number | null {
  if (value === undefined || value === null || typeof value === 'object' || value === '') return null
  const number = Number(value)
  return Number.isFinite(number) ? number : null
}

const ROBOT_TYPE_FIELDS = [
  ...['recorded_robot_model', 'recordedRobotModel', 'robot_model', 'robotModel'],
  ...['recorded_robot_type', 'recordedRobotType', 'robot_type', 'robotType'],
]

export function readAction(value: unknown): RecordedAction {
  const action = asRecord(value)
  return {
    // The first field present decides, even when blank: a blank action_id means "no id".
    id: str(firstPresent(action, 'action_id', 'actionId', 'id'), ''),
    name: str(action.name, ''),
    robotType: ROBOT_TYPE_FIELDS.map((field) => str(action[field], '')).find(Boolean) ?? '',
    frameCount: optionalNumber(firstPresent(action, 'frame_count', 'frameCount')),
    durationS: optionalNumber(firstPresent(action, 'duration_s', 'durationS')),
    createdAt: str(firstPresent(action, 'created_at', 'createdAt')),
  }
}

/** The actions of an answer, however it wraps them. */
export function actionListItems(answer: unknown): RecordedAction[] {
  return wrappedRecords({ actions: answer }, 'actions').map(readAction)
}

export function actionsNewestFirst(actions: readonly RecordedAction[]): RecordedAction[] {
  const time = ({ createdAt }: RecordedAction) => Date.parse(createdAt) || 0
  return [...actions].sort(
    (one, other) => time(other) - time(one) || (one.id < other.id ? 1 : one.id > other.id ? -1 : 0),
  )
}

/** Whether an action can be played on the present arm. What is not known forbids nothing. */
export function actionRobotTypesCompatible(recorded: string, current: string): boolean {
  const types = [recorded, current].map((type) => type.trim().toLowerCase())
  const isSoArm = (type: string) => ['so_follower', 'so100_follower', 'so101_follower'].includes(type)
  return types.includes('') || types[0] === types[1] || (types.includes('so_follower') && types.every(isSoArm))
}

const SO_ARMS = [
  ...['sofollower', 'so100', 'so100follower', 'so101', 'so101follower'],
  ...['vantorelvirtualso100follower', 'vantorelvirtualso101follower'],
]

export function actionListRobotLabel(robotType: string): string {
  const letters = robotType.toLowerCase().replace(/[^a-z0-9]/g, '')
  return SO_ARMS.includes(letters) ? 'SOARM' : formatRobotTypeLabel(robotType, '')
}

export function actionDateTimeText(createdAt: string): string {
  const time = new Date(createdAt)
  if (Number.isNaN(time.getTime())) return createdAt
  return dayAndTimeText(time)
}

/** Whether another action already has this name, whatever the case of its letters. */
export function isActionNameTaken(actions: readonly RecordedAction[], name: string, exceptId = ''): boolean {
  const wanted = name.trim().toLowerCase()
  return actions.some((action) => !(exceptId && action.id === exceptId) && action.name.trim().toLowerCase() === wanted)
}
