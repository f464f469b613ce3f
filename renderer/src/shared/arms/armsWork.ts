/*
 * Brings the records of different kinds of work into one shape, so that callers can compare, judge
 * and stop them alike. Id and state are read once, so the result is a snapshot: whoever wants to
 * know whether the work has ended has to ask again. Nothing is sent until `stop` is called.
 */
import { api } from '../api'
import { collectionRecordingId } from '../collection'
import { normalizedDeviceState } from '../device/workflowRecords'
import { asRecord, type JsonObject } from '../records/record'
import { runId } from '../run'
import type { ActionRuntime } from './actionRuntime'
import { type DeviceTask, taskIsEnding } from './deviceTasks'
import { isDampedHoldRuntime } from './hardwareSafety'
import { replayHasArm, replayId } from './replay'

/** Something that has the arms, and its stop. */
export interface ArmsWork {
  /** Empty when only the backend knows which one is meant. */
  id: string
  /** It ends, or holds an arm: another stop would be one too many. */
  isEnding: boolean
  stop: () => Promise<unknown>
}

export function deviceTaskWork(task: DeviceTask, record: JsonObject): ArmsWork {
  const id = task.idOf(record)
  // Without an id only a stop for whatever is active can reach the work.
  const stop = async () => (id ? task.stop(id) : task.stopActive?.())
  return { id, isEnding: taskIsEnding(task, record), stop }
}

const isEnding = (record: JsonObject) =>
  normalizedDeviceState(record.status) === 'stopping' || isDampedHoldRuntime(record)

export function recordingWork(recording: JsonObject): ArmsWork {
  const id = collectionRecordingId(recording)
  return { id, isEnding: isEnding(recording), stop: () => api.stopRecording(id) }
}

export function runWork(run: JsonObject): ArmsWork {
  const id = runId(run)
  return { id, isEnding: isEnding(run), stop: () => api.stopRun(id) }
}

export function replayWork(answer: unknown): ArmsWork | null {
  const replay = asRecord(answer)
  if (!replayHasArm(replay)) return null
  // Whatever has the arm and is not plainly running counts as ending, so 'stopping' gets no
  // further stop. Recordings and runs are judged the other way round, by the states that end.
  const isRunning = normalizedDeviceState(replay.status) === 'running' && !isDampedHoldRuntime(replay)
  return { id: replayId(replay), isEnding: !isRunning, stop: api.stopDatasetReplay }
}

export const ENDING_ACTION_STATES = ['stopping', 'homing', 'damped_hold']

export function actionWork({ hasArm, machineState, job }: ActionRuntime): ArmsWork | null {
  if (!hasArm) return null
  // The state of the machine decides here, not the status of the job, so an arm that is homing is
  // left to get there.
  return { id: job.id, isEnding: ENDING_ACTION_STATES.includes(machineState), stop: api.stopActiveAction }
}
