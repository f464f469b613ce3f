import { api } from '../api'
import { setupChangesSettled } from '../api/setupChanges'
import { writeOrSee } from '../api/writeOrFind'
import { asRecord } from '../records/record'
import { notifyActiveProjectChanged } from './projectEvents'
import { projectRecordId } from './projectList'

let lastWanted = ''

/** Makes a project the open one, and tells every part of the page. */
export async function openProject(projectId: string): Promise<void> {
  lastWanted = projectId
  try {
    await open(projectId)
  } finally {
    // Another one was opened meanwhile, from another screen, and the backend may have met the two in the other order.
    if (lastWanted !== projectId && !(await isOpen(lastWanted).catch(() => true))) await open(lastWanted)
  }
}

async function open(projectId: string): Promise<void> {
  await setupChangesSettled()
  await writeOrSee(
    () => api.openProject(projectId),
    () => isOpen(projectId),
  )
  // Whoever works in the other one is not disturbed.
  if (lastWanted === projectId) notifyActiveProjectChanged(projectId)
}

export const openProjectId = async () => projectRecordId(asRecord(await api.getActiveProject()))

const isOpen = async (projectId: string) => (await openProjectId()) === projectId
