/*
 * Maps each operation on a run to one backend request and keeps nothing between calls. Run ids
 * pass through the `path` tag, so an id holding a slash stays one segment. The limit follows what
 * waits on the answer: three seconds for the list and an urgent stop, a minute for starting,
 * reconnecting or releasing.
 */
import type { JsonObject } from './apiError'
import { AT_ONCE, BEFORE_ALL, get, PATIENTLY, patch, path, post, SOON } from './requests'
import { downloadUrl } from './transfers'

export const getRuns = () => get('/api/runs', AT_ONCE)
export const getLocalDeviceOptions = () => get('/api/runs/local-device-options')
export const startRun = (run: JsonObject) => post('/api/runs', run, PATIENTLY)
export const startLocalRun = (evaluation: JsonObject) => post('/api/runs/local', evaluation, PATIENTLY)
/**
 * Shares its route with `stopLeftoverRun`; only this one is sent as urgent.
 */
export const stopRun = (runId: string) => post(path`/api/runs/${runId}/stop`, {}, BEFORE_ALL)
/** What is left of a run moves no arm, and a cloud takes its time to clear up. */
export const stopLeftoverRun = (runId: string) => post(path`/api/runs/${runId}/stop`, {}, PATIENTLY)
export const updateRunTask = (runId: string, taskText: string) =>
  patch(path`/api/runs/${runId}/task`, { task_text: taskText }, SOON)
export const reconnectRun = (runId: string) => post(path`/api/runs/${runId}/reconnect`, {}, PATIENTLY)
export const confirmReleaseRun = (runId: string) => post(path`/api/runs/${runId}/confirm-release`, {}, PATIENTLY)
export const downloadRunLogs = (runId: string) => downloadUrl(path`/api/runs/${runId}/logs`)
