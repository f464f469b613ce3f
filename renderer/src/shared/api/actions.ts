/*
 * Calls the backend's routes for arm actions: recording, playback, the stored actions and their
 * archives. Reads and stops of one job take its jobId, while the stop-active calls take none and
 * so also serve a screen that does not know the job. Stops go out with BEFORE_ALL, starts with
 * PATIENTLY and reads of a running job with AT_ONCE. Only getActionRuntime checks the form of its
 * answer here.
 */
import { isRecord, type JsonObject, stringValue } from './apiError'
import { AT_ONCE, BEFORE_ALL, get, PATIENTLY, patch, path, post, remove, SOON, unconfirmedError } from './requests'
import { downloadUrl, requestBinaryJson } from './transfers'

/**
 * Kept in lower case, because the answer is lowered before it is compared. A state that the
 * backend gains has to be added here, or getActionRuntime fails for as long as it lasts.
 */
const MACHINE_STATES = ['idle', 'preparing', 'recording', 'homing', 'busy', 'playing_back', 'stopping', 'damped_hold']

export const getActions = () => get('/api/actions', SOON)

/** Fails unless the answer tells what the arm is doing: a screen must never take an unclear answer for "idle". */
export async function getActionRuntime(): Promise<JsonObject> {
  const answer = await get('/api/actions/runtime', AT_ONCE)
  if (isRecord(answer)) {
    // "Recording " passes as recording; a value that is no text is not in the list and so fails.
    const state = stringValue(answer.machine_state ?? answer.machineState).toLowerCase()
    // A missing job counts as null and leaves the answer complete; a job that is a text or an
    // array does not.
    const job = answer.active_job ?? answer.activeJob ?? null
    if (MACHINE_STATES.includes(state) && typeof answer.busy === 'boolean' && (job === null || isRecord(job))) {
      // Handed on as it came, so callers still meet either spelling of the keys and the state in
      // its own case.
      return answer
    }
  }
  throw unconfirmedError('/api/actions/runtime', 'Action runtime response is incomplete.', answer)
}

export const confirmReleaseActionRuntime = () => post('/api/actions/runtime/confirm-release', {}, PATIENTLY)
export const stopActiveAction = () => post('/api/actions/stop-active', {}, BEFORE_ALL)

export const startActionRecording = (name: string) => post('/api/actions/recordings/start', { name }, PATIENTLY)
export const getActionRecording = (jobId: string) => get(path`/api/actions/recordings/${jobId}`, AT_ONCE)
export const stopActionRecording = (jobId: string) => post(path`/api/actions/recordings/${jobId}/stop`, {}, BEFORE_ALL)
export const stopActiveActionRecording = () => post('/api/actions/recordings/stop-active', {}, BEFORE_ALL)

export interface ActionPlayback {
  mode: 'once' | 'continuous' | 'timed'
  /** For "timed" only. */
  duration_limit_s?: number
}

export const startActionPlayback = (actionId: string, playback: ActionPlayback) =>
  post(path`/api/actions/${actionId}/playback/start`, playback, PATIENTLY)
export const getActionPlayback = (jobId: string) => get(path`/api/actions/playbacks/${jobId}`, AT_ONCE)
export const stopActionPlayback = (jobId: string) => post(path`/api/actions/playbacks/${jobId}/stop`, {}, BEFORE_ALL)
export const stopActiveActionPlayback = () => post('/api/actions/playbacks/stop-active', {}, BEFORE_ALL)

export const updateAction = (actionId: string, changes: { name: string }) =>
  patch(path`/api/actions/${actionId}`, changes, SOON)
export const deleteAction = (actionId: string) => remove(path`/api/actions/${actionId}`, SOON)
/** `live` reads the curve of an action that is being recorded or played. */
export const getActionTrajectory = (actionId: string, { live = false } = {}) =>
  get(path`/api/actions/${actionId}/trajectory` + (live ? '?live=true' : ''), live ? AT_ONCE : undefined)

/** Their archives are small. */
const ARCHIVE_MS = 60_000
export const exportActionArchive = (actionId: string) => downloadUrl(path`/api/actions/${actionId}/export`, ARCHIVE_MS)
export const importActionArchive = (archive: Blob) => requestBinaryJson('/api/actions/import', archive, ARCHIVE_MS)
