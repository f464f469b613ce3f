import type { JsonObject } from './apiError'
import { get, patch, path, post, remove } from './requests'

export const getProjects = () => get('/api/projects')
export const getActiveProject = () => get('/api/projects/active')
export const getProjectWorkspace = () => get('/api/projects/workspace')
export const getGlobalWorkflowStatus = () => get('/api/projects/workflow-status')
export const createProject = (project: JsonObject) => post('/api/projects', project)
export const openProject = (projectId: string) => post(path`/api/projects/${projectId}/open`)
export const updateProject = (projectId: string, changes: JsonObject) =>
  patch(path`/api/projects/${projectId}`, changes)
export const deleteProject = (projectId: string) => remove(path`/api/projects/${projectId}`)
