import { useCallback } from 'react'
import { useCloudAccount } from '../../app/contexts/CloudAccountContext'
import { api } from '../../shared/api'
import { type Part, usePart } from '../../shared/hooks/usePart'
import type { JsonObject } from '../../shared/records/record'
import { modelListItems } from './modelRecord'
import type { TrainingMode } from './trainingJob'

export type TrainingJobLists = ReturnType<typeof useTrainingJobLists>

/** The trainings of this computer and of the cloud. Neither list waits for the other. */
export function useTrainingJobLists() {
  const { authenticated, sessionStatus, accountRevision } = useCloudAccount()
  const cloudEnabled = sessionStatus === 'ready' && authenticated
  const local = usePart('localJobs', api.getLocalTrainJobs, readLocalJobs)
  const cloud = usePart('cloudJobs', async () => (cloudEnabled ? api.getCloudTrainJobs() : []), readCloudJobs, [
    cloudEnabled,
    accountRevision,
  ])
  const { reload: reloadLocal } = local
  const { reload: reloadCloud } = cloud
  return {
    local: jobList(local),
    cloud: jobList(cloud),
    reloadSilently: useCallback(
      (mode: TrainingMode) => (mode === 'cloud' ? reloadCloud : reloadLocal)(),
      [reloadLocal, reloadCloud],
    ),
  }
}

/** How the list is at this moment, for who may have left the screen meanwhile. */
export const readTrainingJobs = {
  local: async () => readLocalJobs(await api.getLocalTrainJobs()),
  cloud: async () => readCloudJobs(await api.getCloudTrainJobs()),
}

const readLocalJobs = (localJobs: unknown) => modelListItems({ localJobs }, 'localJobs')
const readCloudJobs = (cloudJobs: unknown) => modelListItems({ cloudJobs }, 'cloudJobs')

const jobList = ({ value, warning, loading }: Part<JsonObject[]>) => ({
  jobs: value,
  /** Why the list may not be whole; else empty. */
  error: warning,
  loading,
})
