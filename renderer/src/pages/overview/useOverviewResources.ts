import { api } from '../../shared/api'
import { loadOptionalResources } from '../../shared/api/tolerant'
import { type Resource, useResource } from '../../shared/hooks/useResource'
import { useReturnToWindow } from '../../shared/hooks/useReturnToWindow'

/**
 * What the screen is about: the way back into the last project. Fails without the list of projects: "no projects" must
 * never stand for "not read".
 */
async function loadOverviewProjects() {
  const [projects, { activeProject }] = await Promise.all([
    api.getProjects(),
    loadOptionalResources({ activeProject: api.getActiveProject }, { activeProject: {} }),
  ])
  return { projects, activeProject }
}

/** Nothing waits for the account, the cloud or the arms: each shows when it is there. */
export function useOverviewResources() {
  const projects = useResource(loadOverviewProjects, [])
  const setup = useResource(api.getSetup, [])
  const account = useResource(api.getAccount, [])
  useReturnToWindow(() => void account.reload({ silent: true }))
  const workflowStatus = useResource(api.getGlobalWorkflowStatus, [])
  return {
    projects,
    others: { setup: setup.data, account: settledValue(account), workflowStatus: settledValue(workflowStatus) },
  }
}

/** Undefined while it is being read, null when it could not be. */
const settledValue = ({ status, data }: Resource<unknown>) =>
  status === 'idle' || status === 'loading' ? undefined : data
