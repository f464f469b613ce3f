/*
 * Maps each project request to a backend route through the shared request helpers, which return a
 * promise. Identifiers are escaped by the `path` tag.
 */
import type { JsonObject } from './apiError'
import { AS_LONG_AS_IT_TAKES, get, patch, path, post, remove, SOON } from './requests'

export const getProjects = () => get('/api/projects', SOON)
export const getActiveProject = () => get('/api/projects/active', SOON)
export const getProjectWorkspace = () => get('/api/projects/workspace', SOON)
export const getGlobalWorkflowStatus = () => get('/api/projects/workflow-status', SOON)
export const createProject = (project: JsonObject) => post('/api/projects', project)
/**
 * No body is handed over here, and `post` then sends an empty JSON object, unlike
 * `postWithoutBody`.
 */
export const openProject = (projectId: string) => post(path`/api/projects/${projectId}/open`)
export const updateProject = (projectId: string, changes: JsonObject) =>
  patch(path`/api/projects/${projectId}`, changes)
export const deleteProject = (projectId: string) => remove(path`/api/projects/${projectId}`, AS_LONG_AS_IT_TAKES)
