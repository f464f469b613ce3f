import { type DependencyList, useCallback, useRef } from 'react'
import { useCloudAccount } from '../../app/contexts/CloudAccountContext'
import { api } from '../../shared/api'
import { loadOptionalResources } from '../../shared/api/tolerant'
import { useResource } from '../../shared/hooks/useResource'
import type { JsonObject } from '../../shared/records/record'
import { modelListItems } from './modelRecord'
import type { TrainingMode } from './trainingJob'

export type TrainingJobLists = ReturnType<typeof useTrainingJobLists>

/** The trainings of this computer and of the cloud. Neither list waits for the other. */
export function useTrainingJobLists() {
  const { authenticated, sessionStatus, accountRevision } = useCloudAccount()
  const cloudEnabled = sessionStatus === 'ready' && authenticated
  const local = useJobList('localJobs', api.getLocalTrainJobs, [])
  const cloud = useJobList('cloudJobs', async () => (cloudEnabled ? api.getCloudTrainJobs() : []), [
    cloudEnabled,
    accountRevision,
  ])
  const { reload: reloadLocal } = local
  const { reload: reloadCloud } = cloud
  return {
    local,
    cloud,
    reloadSilently: useCallback(
      (mode: TrainingMode) => (mode === 'cloud' ? reloadCloud : reloadLocal)({ silent: true }),
      [reloadLocal, reloadCloud],
    ),
  }
}

/** The jobs of one place. A list that cannot be read again stays as it was: its jobs have not gone. */
function useJobList(name: 'localJobs' | 'cloudJobs', read: () => Promise<unknown>, inputs: DependencyList) {
  const known = useRef<JsonObject[]>([])
  const { data, status, reload } = useResource(async () => {
    const { jobs, warnings } = await loadOptionalResources({ jobs: read }, { jobs: null })
    if (jobs !== null) known.current = modelListItems({ [name]: jobs }, name)
    return { jobs: known.current, error: warnings[0]?.message ?? '' }
  }, inputs)
  return {
    jobs: data?.jobs ?? [],
    /** Why the list may not be whole; else empty. */
    error: data?.error ?? '',
    loading: status === 'loading' || status === 'idle',
    reload,
  }
}
