/*
 * Sends the backend requests for storage upkeep, compute hardware and training GPU options.
 * Cleanup and migration take two steps: a plan is created first, and `confirmStoragePlan` then
 * executes it by its id and digest. Transactions have their own calls, one to read the current one
 * and one to pause, resume or roll back by id. Work that may touch many files gets the longest
 * limit, while plain overviews get ten seconds.
 */
import type { JsonObject } from './apiError'
import { AS_LONG_AS_IT_TAKES, get, path, post, postWithoutBody, put, SOON } from './requests'
import { downloadUrl } from './transfers'
import { saveOrFind } from './writeOrFind'

export const getComputeHardware = () => get('/api/account/compute-hardware', SOON)
export function getCloudTrainingGpuOptions(moduleId = 'lerobot', policy = '') {
  const query = new URLSearchParams({ moduleId })
  // An empty policy leaves the parameter out. `URLSearchParams` has already escaped the query, so
  // the `path` tag would wrongly escape its `=` and `&` again.
  if (policy) query.set('policy', policy)
  return get(`/api/cloud/training-gpu-options?${query}`)
}

export const getStorageOverview = () => get('/api/storage/overview', SOON)
export const getStoragePolicy = () => get('/api/storage/policy', SOON)
/**
 * The write and the read are handed over unstarted, so `saveOrFind` decides when each runs.
 */
export const updateStoragePolicy = (policy: JsonObject) =>
  saveOrFind(policy, () => put('/api/storage/policy', policy), getStoragePolicy)
export const createStorageScan = () => postWithoutBody('/api/storage/scans', AS_LONG_AS_IT_TAKES)
export const createStorageCleanupPlan = (level: 'quick' | 'recommended' | 'deep', directDeleteConfirmed = false) =>
  post('/api/storage/cleanup-plans', { level, direct_delete_confirmed: directDeleteConfirmed }, AS_LONG_AS_IT_TAKES)
export const createStorageMigrationPlan = (move: { zone: 'data'; source_root: string; destination_root: string }) =>
  post('/api/storage/migration-plans', move, AS_LONG_AS_IT_TAKES)
/** The digest names the plan as the operator saw it. */
export const confirmStoragePlan = (planId: string, digest: string) =>
  post(path`/api/storage/plans/${planId}/execute`, { confirmed: true, digest })
export const getCurrentStorageTransaction = () => get('/api/storage/transactions/current', SOON)
export const commandStorageTransaction = (transactionId: string, command: 'pause' | 'resume' | 'rollback') =>
  postWithoutBody(path`/api/storage/transactions/${transactionId}/${command}`)
export const createStorageExport = (
  kind: 'storage_report' | 'support_bundle' | 'project_backup',
  options: JsonObject = {},
) => post('/api/storage/exports', { kind, options }, AS_LONG_AS_IT_TAKES)

export const rebuildResourceIndex = () => post('/api/storage/resource-index/rebuild', {}, AS_LONG_AS_IT_TAKES)
export const downloadResourceIndexRebuildLog = () => downloadUrl('/api/storage/resource-index/rebuild-log')
