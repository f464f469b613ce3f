import type { ProjectRecord } from './project'
import { asRecord, firstPresent, type JsonObject, str } from './records/record'

/** The projects of a reply, which may wrap its list. */
export function projectList(value: unknown): ProjectRecord[] {
  const { items, projects } = asRecord(value)
  const list = [value, items, projects, asRecord(projects).items].find(Array.isArray) ?? []
  return list.map(asRecord)
}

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
