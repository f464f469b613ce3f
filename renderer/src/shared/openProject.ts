import { api } from './api'
import { writeOrSee } from './api/writeOrFind'
import { notifyActiveProjectChanged } from './projectEvents'
import { projectRecordId } from './projectList'
import { asRecord } from './records/record'

/** Makes a project the open one, and tells every part of the page. */
export async function openProject(projectId: string): Promise<void> {
  await writeOrSee(
    () => api.openProject(projectId),
    async () => projectRecordId(asRecord(await api.getActiveProject())) === projectId,
  )
  notifyActiveProjectChanged(projectId)
}
