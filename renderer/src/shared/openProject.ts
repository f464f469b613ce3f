import { api } from './api'
import { notifyActiveProjectChanged } from './projectEvents'
import { projectRecordId } from './projectList'
import { asRecord } from './records/record'

/** Makes a project the open one. When the answer gets lost, only a look tells whether it is. */
export async function openProject(projectId: string): Promise<void> {
  try {
    await api.openProject(projectId)
  } catch (error) {
    const active = await api.getActiveProject().catch(() => null)
    if (projectRecordId(asRecord(active)) !== projectId) throw error
  }
  notifyActiveProjectChanged(projectId)
}
