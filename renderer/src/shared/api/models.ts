/*
 * Maps each model request to a backend route and returns the promise of the shared request helper,
 * so replies and errors are left to the caller. Sharing and archive building are started by one
 * call, followed by polling another and stopped by a cancel call. Identifiers pass through the
 * `path` tag, which escapes them, while the import builds its own query.
 */
import type { JsonObject } from './apiError'
import { AS_LONG_AS_IT_TAKES, get, patch, path, post, postWithoutBody, remove, SOON } from './requests'
import { requestBinaryJsonWithProgress } from './transfers'

export const getModels = () => get('/api/models', SOON)
export const getModel = (modelId: string) => get(path`/api/models/${modelId}`, SOON)
export const updateModel = (modelId: string, changes: { name: string }) => patch(path`/api/models/${modelId}`, changes)
export const deleteModel = (modelId: string) => remove(path`/api/models/${modelId}`, AS_LONG_AS_IT_TAKES)

export const shareModel = (modelId: string, request: JsonObject) => post(path`/api/models/${modelId}/share`, request)
/**
 * Takes the id of the share job, not of the model; an archive build, by contrast, is followed and
 * cancelled by the model's id.
 */
export const getModelShareJob = (shareJobId: string) => get(path`/api/models/share-jobs/${shareJobId}`)
export const cancelModelShareJob = (shareJobId: string) =>
  postWithoutBody(path`/api/models/share-jobs/${shareJobId}/cancel`)

export const getActiveModelArchiveBuild = () => get('/api/models/export-build/active')
export const startModelArchiveBuild = (modelId: string) => postWithoutBody(path`/api/models/${modelId}/export-build`)
export const getModelArchiveBuildProgress = (modelId: string) => get(path`/api/models/${modelId}/export-progress`)
export const cancelModelArchiveBuild = (modelId: string) =>
  postWithoutBody(path`/api/models/${modelId}/export-build/cancel`)
/** Reads the address of the finished archive; `downloadUrl` then fetches it. */
export const exportModel = (modelId: string) => get(path`/api/models/${modelId}/export`)

export interface ModelArchiveImport {
  name: string
  projectId?: string
  /** Gets the fraction sent so far. */
  onProgress?: (fraction: number) => void
  signal?: AbortSignal
}

export function importModelArchive(archive: Blob, { name, projectId, onProgress, signal }: ModelArchiveImport) {
  // Escapes the name for a query: `My Model&` becomes `name=My+Model%26`, so the ampersand cannot
  // begin another parameter.
  const query = new URLSearchParams({ name })
  // An empty project id is left out just like a missing one.
  if (projectId) query.set('project_id', projectId)
  return requestBinaryJsonWithProgress(`/api/models/import-file?${query}`, archive, onProgress ?? (() => {}), signal)
}

export const getCloudInferenceDeployment = (deploymentId: string) => get(path`/api/inference/${deploymentId}`)
export const getCloudInferenceDeploymentLogs = (deploymentId: string) => get(path`/api/inference/${deploymentId}/logs`)
