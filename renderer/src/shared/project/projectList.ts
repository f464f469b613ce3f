import { firstPresent, type JsonObject, str } from '../records/record'
import { wrappedRecords } from '../records/wrappedList'
import type { ProjectRecord } from './project'

/** The projects of a reply, which may wrap its list. */
export const projectList = (projects: unknown): ProjectRecord[] => wrappedRecords({ projects }, 'projects')

export function projectRecordId(project: ProjectRecord): string {
  return str(firstPresent(project, 'project_id', 'projectId', 'id'), '')
}

export const findProject = (list: unknown, id: string) =>
  projectList(list).find((project) => projectRecordId(project) === id)

/** The backend has one setup: the project's own, or else nothing is known of its device. */
export function projectSetupForRow(
  project: ProjectRecord,
  setup: JsonObject,
  activeProject: ProjectRecord,
): JsonObject {
  const id = projectRecordId(project)
  const owner = str(firstPresent(setup, 'project_id', 'projectId'), '') || projectRecordId(activeProject)
  return id && id === owner ? setup : {}
}
