import { api } from '../../shared/api'
import { usePart } from '../../shared/hooks/usePart'
import { useResource } from '../../shared/hooks/useResource'
import { useReturnToWindow } from '../../shared/hooks/useReturnToWindow'
import { asRecord } from '../../shared/records/record'

/** Each thing shows when it is there. */
export function useOverviewResources() {
  const projects = usePart('projects', api.getProjects, asAnswered)
  const activeProject = usePart('activeProject', api.getActiveProject, asRecord)
  const setup = usePart('setup', api.getSetup, asRecord)
  // Refused to whoever is not signed in, and then not asked for again and again.
  const account = useResource(api.getAccount, [])
  useReturnToWindow(() => void account.reload({ silent: true }))
  const workflowStatus = usePart('workflowStatus', api.getGlobalWorkflowStatus, asAnswered)
  return {
    projects,
    activeProject,
    resources: {
      projects: projects.value,
      activeProject: activeProject.value,
      setup: setup.value,
      account: settledValue(account.status === 'idle' || account.status === 'loading', account.data),
      workflowStatus: settledValue(workflowStatus.loading, workflowStatus.value),
    },
  }
}

const asAnswered = (answer: unknown) => answer

/** Undefined while it is being read, null when it could not be. */
const settledValue = (loading: boolean, value: unknown) => (loading ? undefined : (value ?? null))
