import { api } from '../../shared/api'
import { usePart } from '../../shared/hooks/usePart'
import { type Resource, useResource } from '../../shared/hooks/useResource'
import { useReturnToWindow } from '../../shared/hooks/useReturnToWindow'
import { asRecord } from '../../shared/records/record'

/** Each thing shows when it is there. */
export function useOverviewResources() {
  const projects = usePart('projects', api.getProjects, asAnswered)
  const activeProject = usePart('activeProject', api.getActiveProject, asRecord)
  const setup = useResource(api.getSetup, [])
  const account = useResource(api.getAccount, [])
  useReturnToWindow(() => void account.reload({ silent: true }))
  const workflowStatus = useResource(api.getGlobalWorkflowStatus, [])
  return {
    projects,
    activeProject,
    resources: {
      projects: projects.value,
      activeProject: activeProject.value,
      setup: setup.data,
      account: settledValue(account),
      workflowStatus: settledValue(workflowStatus),
    },
  }
}

const asAnswered = (answer: unknown) => answer

/** Undefined while it is being read, null when it could not be. */
const settledValue = ({ status, data }: Resource<unknown>) =>
  status === 'idle' || status === 'loading' ? undefined : data
